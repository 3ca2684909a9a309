// Weapons, what they do to tanks and buildings, effects and items.
#include <algorithm>

#include "duel/duel_table.h"
#include "duel_fixture.h"

namespace kelbrin {
namespace {

constexpr double SOUTH = PI / 2;
const DuelInput FIRE = {.fire = true};

class WeaponsTest : public DuelTest {
 protected:
  // Two tanks six cells apart on open ground, the first one aiming at the other.
  DuelSim range(const std::string& kind, int star, Vec2 foe = {8, 30}) {
    DuelSim sim = fight(kind, "heavy");
    place(sim, 0, {8, 24}, SOUTH);
    place(sim, 1, foe, 0);
    sim.tanks[0].star = star;
    return sim;
  }
  static int count(const DuelSim& sim, DuelEventName kind) {
    return static_cast<int>(std::ranges::count(sim.events, kind, &DuelEvent::kind));
  }
  // Where a shot from some free spot 3 to 9 cells away reaches a building, if anywhere.
  static bool aim_at(DuelSim& sim, int object, double reach) {
    const Vec2 target = sim.box_of(object).real().centre();
    for (double distance = 3; distance < reach; distance += 0.5) {
      for (double angle = 0; angle < TAU; angle += 0.1) {
        const Vec2 dir = Vec2::from_angle(angle), at = target - dir * distance;
        if (!sim.grid().fits(at, angle, sim.kind_of(sim.tanks[0]))) continue;
        const auto path = sim.beam_path(at + dir * 1.4, dir, distance, false);
        if (path.stop_object != object) continue;
        place(sim, 0, at, angle);
        return true;
      }
    }
    return false;
  }
};

TEST_F(WeaponsTest, charges_fill_one_after_the_other) {
  DuelSim sim = range("laser", 2, {30, 30});
  const DuelWeapon& weapon = sim.weapon_of(sim.tanks[0]);
  ASSERT_EQ(weapon.charges, 2);
  sim.step(STEP, {FIRE, {}});
  sim.step(STEP, {FIRE, {}});
  EXPECT_EQ(sim.stats[0].shots, 2);
  double waited = 0;
  for (; !sim.can_fire(sim.tanks[0]); waited += STEP) sim.step(STEP, {});
  EXPECT_NEAR(waited, weapon.reload, 2 * STEP);
  EXPECT_NEAR(std::ranges::max(sim.tanks[0].loads), weapon.reload, 2 * STEP)
      << "the second one has waited";
}

TEST_F(WeaponsTest, volleys_leave_in_their_rhythm_and_add_up) {
  DuelSim sim = range("heavy", 3, {30, 30});
  const DuelWeapon& weapon = sim.weapon_of(sim.tanks[0]);
  std::string rhythm;
  for (int i = 0; i < 3 * weapon.volley + 1; ++i) {
    sim.tanks[0].reload = i == 4 ? 0 : sim.tanks[0].reload;
    sim.step(STEP, {i == 0 || i == 4 ? FIRE : DuelInput{}, {}});
    rhythm += count(sim, "shot") ? '*' : '.';
  }
  EXPECT_EQ(rhythm.substr(0, 13), "*..*..*..*..*") << "every 0.15 s";
  EXPECT_EQ(sim.stats[0].shots, 2);
}

TEST_F(WeaponsTest, every_weapon_hurts_and_is_booked) {
  for (const DuelTank& kind : tables->tanks) {
    for (int star = 1; star <= 5; ++star) {
      DuelSim sim = range(kind.id, star);
      const int before = sim.tanks[1].hp;
      for (int i = 0; i < 60; ++i) sim.step(STEP, {i == 0 ? FIRE : DuelInput{}, {}});
      const DuelFightStats& stats = sim.stats[0];
      EXPECT_GT(stats.dmg, 5) << kind.id << star;
      EXPECT_EQ(stats.dmg, before - sim.tanks[1].hp) << kind.id << star;
      EXPECT_EQ(stats.by[star - 1][DuelFightStats::SHOTS], 1) << kind.id << star;
      EXPECT_GE(stats.hits, 1) << kind.id << star;
      if (sim.weapon_of(sim.tanks[0]).jet) EXPECT_EQ(stats.hits, 1) << "a flame counts once";
    }
  }
}

TEST_F(WeaponsTest, shots_hit_where_the_shooter_saw_the_foe) {
  DuelSim sim = range("laser", 1);
  for (int i = 0; i < 10; ++i) sim.step(STEP, {});
  sim.tanks[1].pos.x += 3;  // it has just left
  DuelSim lagging = sim;
  lagging.lag[0] = 0.3;
  for (int i = 0; i < 5; ++i) {
    sim.step(STEP, {FIRE, {}});
    lagging.step(STEP, {FIRE, {}});
  }
  EXPECT_EQ(sim.stats[0].hits, 0);
  EXPECT_EQ(lagging.stats[0].hits, 1);
  EXPECT_EQ(sim.seen_pos(1, 100), sim.seen_pos(1, 1.15)) << "no older than the trail";
}

TEST_F(WeaponsTest, lasting_damage_keeps_its_fractions) {
  // Ten points a second, in steps that are worth half a point.
  DuelSim sim = range("flame", 1, {30, 30});
  const int element = tables->element_slot("fire");
  const double dps = tables->elements[element].at(3).dps;
  sim.burn.paint({8, 24}, {8, 24}, 1, element, 3, 1, 1e9);
  const int before = sim.tanks[0].hp;
  for (int i = 0; i < 40; ++i) sim.step(STEP, {});
  const int effect = tables->effect_index("burn");
  const double burning = tables->effects[effect].levels[3].dps;
  EXPECT_NEAR(before - sim.tanks[0].hp, 2 * (dps + burning), 1.01);
  EXPECT_EQ(sim.tanks[0].effects[effect].level, 3);
  // The own fire does nothing.
  DuelSim own = range("flame", 1, {30, 30});
  own.burn.paint({8, 24}, {8, 24}, 1, element, 3, 0, 1e9);
  for (int i = 0; i < 40; ++i) own.step(STEP, {});
  EXPECT_EQ(own.tanks[0].hp, before);
}

TEST_F(WeaponsTest, the_first_to_fall_loses_and_nothing_flies_on) {
  DuelSim sim = range("heavy", 5);
  sim.tanks[0].hp = sim.tanks[1].hp = 1;
  sim.step(STEP, {FIRE, FIRE});
  for (int i = 0; i < 100 && sim.winner < 0; ++i) sim.step(STEP, {});
  EXPECT_EQ(sim.winner, 0);
  EXPECT_TRUE(sim.shells.empty());
  const double time = sim.time;
  sim.step(STEP, {FIRE, FIRE});
  EXPECT_EQ(sim.time, time);
  EXPECT_TRUE(sim.events.empty());
}

TEST_F(WeaponsTest, buildings_fall_to_the_shots_they_are_made_for) {
  const auto shots_to_ruin = [&](const std::string& id, int star) {
    DuelSim sim = fight("heavy", "laser");
    int object = 0;
    while (map->placed[object].id != id) ++object;
    EXPECT_TRUE(aim_at(sim, object, 9)) << id;
    place(sim, 1, {50, 50}, 0);
    sim.tanks[0].star = star;
    int shots = 0;
    for (; sim.buildings[object].stage < 2 && shots < 20; ++shots) {
      sim.tanks[0].reload = 0;
      sim.step(STEP, {FIRE, {}});
      for (int i = 0; i < 60; ++i) sim.step(STEP, {});
    }
    EXPECT_TRUE(sim.grid().is_open(sim.box_of(object).real().centre()))
        << "tanks drive over the ruin";
    return shots;
  };
  for (const auto& [id, shots] : {std::pair{"izba", 2}, std::pair{"barn", 2},
                                  std::pair{"lhouse", 4}, std::pair{"tower", 4}}) {
    EXPECT_EQ(shots_to_ruin(id, 1), shots) << id;
    EXPECT_EQ(shots_to_ruin(id, 5), 1) << id;
  }
}

TEST_F(WeaponsTest, beams_pass_wood_and_stop_at_brick) {
  for (const auto& [id, passes] : {std::pair{"barn", true}, std::pair{"lhouse", false}}) {
    DuelSim sim = fight("laser", "heavy");
    int object = 0;
    while (map->placed[object].id != id) ++object;
    ASSERT_TRUE(aim_at(sim, object, 8)) << id;
    place(sim, 1, {50, 50}, 0);
    const double before = sim.buildings[object].hp;
    for (int i = 0; i < 20; ++i) sim.step(STEP, {i == 0 ? FIRE : DuelInput{}, {}});
    const DuelWeapon& weapon = sim.weapon_of(sim.tanks[0]);
    EXPECT_NEAR(before - sim.buildings[object].hp, weapon.dmg * weapon.buildings, 1e-9)
        << id << " is hit once";
    const Vec2 dir = Vec2::from_angle(sim.tanks[0].turret), from = sim.tanks[0].pos + dir * 1.4;
    const auto path = sim.beam_path(from, dir, weapon.range, true);
    EXPECT_EQ(!path.through.empty(), passes) << id;
  }
}

TEST_F(WeaponsTest, items_give_what_they_promise) {
  DuelSim sim = range("heavy", 1, {30, 30});
  DuelTankState& tank = sim.tanks[0];
  tank.hp -= 50;
  const int lacking = sim.max_hp(tank) - tank.hp;
  for (int kind = 0; kind < 4; ++kind) sim.items.push_back({kind, tank.pos});
  sim.step(STEP, {});
  EXPECT_TRUE(sim.items.empty());
  EXPECT_EQ(tank.star, 2);
  EXPECT_EQ(sim.max_hp(tank) - tank.hp, lacking - 25) << "keeps its damage, then heals";
  EXPECT_GT(tank.effects[tables->effect_index("boost")].left, 0);
  EXPECT_EQ(sim.armor_of(tank), 2);
  EXPECT_EQ(sim.stats[0].record(*tables).whole("curtains"), 1);
  EXPECT_EQ(count(sim, "pick_star"), 1);
}

}  // namespace
}  // namespace kelbrin
