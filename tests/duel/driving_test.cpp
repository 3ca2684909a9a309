// Driving, and two tanks that meet, on the open western shore of the packaged map.
#include "duel_fixture.h"

namespace kelbrin {
namespace {

constexpr double SOUTH = PI / 2;  // along the shore

class DrivingTest : public DuelTest {
 protected:
  // Steps both tanks for some seconds.
  static void run(DuelSim& sim, double seconds, const DuelInput& first,
                  const DuelInput& second = {}) {
    for (int i = 0; i < seconds / STEP; ++i) sim.step(STEP, {first, second});
  }
  static DuelInput ahead() { return DuelInput::keys(0, 1, {}, false); }
};

TEST_F(DrivingTest, a_tank_never_passes_nor_enters_another) {
  struct Case {
    const char* name;
    double foe_heading, seconds;
  };
  for (const Case& c : {Case{"in line", SOUTH, 6}, Case{"broadside", 0, 3}}) {
    DuelSim sim = fight("heavy", "heavy");
    place(sim, 0, {8, 22}, SOUTH);
    place(sim, 1, {8, 25}, c.foe_heading);
    run(sim, c.seconds, ahead());
    EXPECT_LT(sim.tanks[0].pos.y, sim.tanks[1].pos.y) << c.name;
    EXPECT_GT(sim.tanks[1].pos.y, 25.3) << c.name;
    EXPECT_LT(overlap(sim), 0.02) << c.name;
  }
  DuelSim turning = fight("heavy", "heavy");
  place(turning, 0, {7, 22}, SOUTH);
  place(turning, 1, {8.5, 22}, SOUTH);
  run(turning, 2, DuelInput::keys(1, 0, {}, false));
  EXPECT_LT(overlap(turning), 0.02);

  DuelSim steered = fight("heavy", "laser");
  place(steered, 0, {6, 22}, SOUTH);
  place(steered, 1, {9, 30}, 0);
  for (int i = 0; i < 200; ++i) {
    const Vec2 way = steered.tanks[1].pos - steered.tanks[0].pos;
    steered.step(STEP, {DuelInput::stick(way, {}, false), DuelInput{}});
    ASSERT_LT(overlap(steered), 0.02);
  }
}

TEST_F(DrivingTest, the_heavier_tank_wins_a_shoving_match) {
  const auto pushed = [&](const char* pusher, const char* victim) {
    DuelSim sim = fight(pusher, victim);
    place(sim, 0, {8, 22}, SOUTH);
    place(sim, 1, {8, 24.3}, SOUTH);
    run(sim, 2, ahead());
    return sim.tanks[1].pos.y - 24.3;
  };
  EXPECT_GT(pushed("heavy", "laser"), pushed("laser", "heavy"));
  EXPECT_GT(pushed("laser", "heavy"), 0.3);

  DuelSim head_on = fight("heavy", "laser");
  place(head_on, 0, {8, 22}, SOUTH);
  place(head_on, 1, {8, 27}, -SOUTH);
  run(head_on, 3, ahead(), ahead());
  EXPECT_GT((head_on.tanks[0].pos.y + head_on.tanks[1].pos.y) / 2, 24.8);
  EXPECT_LT(overlap(head_on), 0.02);
}

TEST_F(DrivingTest, walls_stop_pushes) {
  DuelSim sim = fight("heavy", "laser");
  place(sim, 0, {9, 24}, PI);
  place(sim, 1, {6.5, 24}, SOUTH);
  run(sim, 4, ahead());
  for (const DuelTankState& tank : sim.tanks) {
    EXPECT_TRUE(sim.grid().fits(tank.pos, tank.heading, sim.kind_of(tank)));
  }
  EXPECT_LT(overlap(sim), 0.1);
}

TEST_F(DrivingTest, a_wreck_blocks_nobody) {
  DuelSim sim = fight("heavy", "heavy");
  place(sim, 0, {8, 22}, SOUTH);
  place(sim, 1, {8, 26}, SOUTH);
  sim.tanks[1].hp = 0;
  run(sim, 3, ahead());
  EXPECT_GT(sim.tanks[0].pos.y, 29);
}

TEST_F(DrivingTest, the_stick_turns_drives_and_reverses) {
  DuelSim sim = fight("laser", "heavy");
  place(sim, 0, {8, 24}, SOUTH);
  const auto stick = [&](double angle, double length) {
    return DuelInput::stick(Vec2::from_angle(angle) * length, {}, false);
  };
  run(sim, 0.5, stick(SOUTH, 0.15));
  EXPECT_EQ(sim.tanks[0].pos, Vec2(8, 24)) << "a stick that hardly moves does nothing";
  run(sim, STEP, stick(SOUTH + 2.1, 1));
  EXPECT_TRUE(sim.tanks[0].back);
  run(sim, STEP, stick(sim.tanks[0].heading + 1.7, 1));
  EXPECT_TRUE(sim.tanks[0].back) << "goes on reversing for a while";
  run(sim, STEP, stick(sim.tanks[0].heading + 1.5, 1));
  EXPECT_FALSE(sim.tanks[0].back);
  place(sim, 0, {8, 24}, 0);
  run(sim, 2, stick(SOUTH, 1));
  EXPECT_NEAR(sim.tanks[0].heading, SOUTH, 0.01);
  EXPECT_GT(sim.tanks[0].pos.y, 30);
}

TEST_F(DrivingTest, frozen_fights_only_turn_turrets) {
  DuelSim sim = fight("heavy", "laser");
  const Vec2 start = sim.tanks[0].pos;
  const DuelInput all = {.move = {1, 0}, .aim = Vec2::from_angle(SOUTH), .fire = true};
  sim.start_in = DuelSim::WAITING;
  run(sim, 5, all);
  EXPECT_EQ(sim.start_in, DuelSim::WAITING);
  EXPECT_NEAR(sim.tanks[0].turret, SOUTH, 0.01);
  sim.start_in = DuelSim::COUNTDOWN;
  run(sim, DuelSim::COUNTDOWN, all);
  EXPECT_EQ(sim.start_in, 0) << "sixty steps of 0.05 leave no rest";
  EXPECT_EQ(sim.tanks[0].pos, start);
  EXPECT_TRUE(sim.shells.empty());
  sim.step(STEP, {all, DuelInput{}});
  EXPECT_NE(sim.tanks[0].pos, start);
  EXPECT_EQ(sim.shells.size(), 1u);
}

}  // namespace
}  // namespace kelbrin
