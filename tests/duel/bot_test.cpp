// How bots decide. Whether the better ones win more often is in balance_test.cpp.
#include "duel_fixture.h"

namespace kelbrin {
namespace {

class BotTest : public DuelTest {
 protected:
  // Lets a bot think and act against a tank that stands still; answers its shots.
  int64_t run(DuelSim& sim, DuelBot& bot, double seconds) const {
    for (int i = 0; i < seconds / STEP; ++i) {
      const DuelInput input = bot.think(sim, 0, STEP);
      sim.step(STEP, {input, {}});
    }
    return sim.stats[0].shots;
  }
};

TEST_F(BotTest, ratings_mix_the_tiers) {
  const auto level = [&](double rating) { return DuelBot::level_for(*tables, rating); };
  for (const double rating : {-1.0, 1000.0, 5000.0}) EXPECT_EQ(level(rating).miss, 1.3);
  EXPECT_EQ(level(0).miss, 7);
  const DuelBotTier low = level(150), high = level(800);
  EXPECT_NEAR(low.miss, 5.2, 1e-9);
  EXPECT_NEAR(low.beam, 0.425, 1e-9);
  EXPECT_NEAR(low.seek, 15, 1e-9);
  EXPECT_NEAR(high.hide, 0.225, 1e-9);
  EXPECT_NEAR(high.dodge, 0.45, 1e-9);
  EXPECT_EQ(level(450).skirt, 0.5);
}

TEST_F(BotTest, fires_only_at_what_it_sees) {
  DuelBot bot(*tables, -1, 5);
  DuelSim sim = fight("heavy", "heavy");
  place(sim, 0, {8, 24}, PI / 2);
  place(sim, 1, {8, 31}, 0);
  EXPECT_GT(run(sim, bot, 3), 0);

  DuelBot patient(*tables, 0, 5);  // a beginner stands still while it has a target
  DuelSim hidden = fight("heavy", "heavy");
  place(hidden, 0, {14.5, 29.5}, PI / 2);
  place(hidden, 1, {14.5, 35.5}, 0);  // behind a house
  for (int i = 0; i < 10; ++i) EXPECT_FALSE(patient.think(hidden, 0, STEP).fire);
}

TEST_F(BotTest, a_house_behind_its_target_does_not_hold_it_back) {
  for (const DuelTank& kind : tables->tanks) {
    DuelSim sim = fight(kind.id, "heavy");
    place(sim, 0, {14.5, 39.5}, -PI / 2);
    place(sim, 1, {14.5, 34.8}, 0);  // its back to the wall
    DuelBot bot(*tables, -1, 5);
    for (int i = 0; i < 20; ++i) {
      run(sim, bot, 1);
      sim.items.clear();  // it shall have nothing else to do
    }
    EXPECT_GT(sim.stats[0].shots, 4) << kind.id;
  }
}

// Where it means to miss there may be a wall, and then it could wait for ever.
TEST_F(BotTest, hurts_a_foe_in_a_narrow_place) {
  for (const DuelTank& kind : tables->tanks) {
    for (const double rating : {400, 1000}) {
      for (const uint64_t seed : {1, 2, 3, 4}) {
        DuelSim sim = fight(kind.id, "heavy", seed);
        DuelBot bot(*tables, rating, seed);
        sim.tanks[1].pos = {30.9, 35.6};
        const int whole = sim.tanks[1].hp;
        while (sim.time < 60 && sim.tanks[1].hp == whole) {
          run(sim, bot, 1);
          sim.items.clear();
        }
        EXPECT_LT(sim.tanks[1].hp, whole) << kind.id << ", rated " << rating << ", seed " << seed;
      }
    }
  }
}

// Four changes between forward and backward within 0.7 seconds look like a fault.
TEST_F(BotTest, does_not_tremble) {
  double trembling = 0, all = 0;
  for (uint64_t seed = 1; seed <= 8; ++seed) {
    DuelSim sim = fight("heavy", "laser", seed);
    DuelBot first(*tables, 400, 2 * seed), second(*tables, 600, 2 * seed + 1);
    std::vector<double> changes;
    int last = 0;
    while (sim.winner < 0 && sim.time < 120) {
      const Vec2 before = sim.tanks[0].pos;
      const DuelInput a = first.think(sim, 0, STEP), b = second.think(sim, 1, STEP);
      sim.step(STEP, {a, b});
      const double driven = (sim.tanks[0].pos - before).dot(Vec2::from_angle(sim.tanks[0].heading));
      const int way = driven > 0.02 ? 1 : driven < -0.02 ? -1 : 0;
      if (way != 0 && way == -last) changes.push_back(sim.time);
      if (way != 0) last = way;
      std::erase_if(changes, [&](double at) { return at < sim.time - 0.7; });
      if (changes.size() >= 4) trembling += STEP;
    }
    all += sim.time;
  }
  EXPECT_LT(trembling / all, 0.02);
}

TEST_F(BotTest, leaves_burning_ground_and_fetches_what_it_needs) {
  DuelSim sim = fight("laser", "heavy");
  place(sim, 0, {8, 24}, 0);
  place(sim, 1, {50, 40}, 0);
  sim.burn.paint({8, 24}, {8, 24}, 2.5, 0, 1, 1, 1e9);
  DuelBot bot(*tables, -1, 5);
  run(sim, bot, 0.15);
  EXPECT_EQ(bot.mode(), DuelBot::Mode::OUT);
  run(sim, bot, 2);
  EXPECT_EQ(sim.burn.at(sim.tanks[0].pos, sim.zone_clock), -1);

  DuelSim items = fight("laser", "heavy");
  place(items, 0, {8, 24}, 0);
  place(items, 1, {50, 40}, 0);
  items.items.push_back({0, {8, 40}});
  DuelBot collector(*tables, -1, 5), beginner(*tables, 0, 5);
  beginner.think(items, 0, STEP);
  EXPECT_NE(beginner.mode(), DuelBot::Mode::ITEM);
  run(items, collector, 5);
  EXPECT_EQ(items.tanks[0].star, 2);
}

TEST_F(BotTest, drives_as_near_as_it_can_to_a_foe_it_cannot_reach) {
  // The foe stands at the foot of another plateau's cliff: straight ahead there is only water.
  DuelSim sim = fight("heavy", "heavy");
  place(sim, 0, {28, 30}, 0);
  place(sim, 1, {10, 2}, 0);
  ASSERT_FALSE(sim.grid().fits(sim.tanks[1].pos, 0.7));
  DuelBot bot(*tables, -1, 5);
  double nearest = 100;
  for (int i = 0; i < 30 / STEP; ++i) {
    sim.step(STEP, {bot.think(sim, 0, STEP), {}});
    sim.tanks[1].hp = 100;
    sim.items.clear();
    nearest = std::min(nearest, sim.tanks[0].pos.distance(sim.tanks[1].pos));
  }
  EXPECT_LT(nearest, 10);
}

TEST_F(BotTest, the_same_seed_plays_the_same_fight) {
  const auto end = [&] {
    DuelSim sim = fight("acid", "flame", 9);
    DuelBot a(*tables, 700, 1), b(*tables, 700, 2);
    while (sim.winner < 0 && sim.time < 300) {
      const DuelInput first = a.think(sim, 0, STEP), second = b.think(sim, 1, STEP);
      sim.step(STEP, {first, second});
    }
    return std::pair(sim.time, to_json(sim.snapshot()));
  };
  EXPECT_EQ(end(), end());
}

}  // namespace
}  // namespace kelbrin
