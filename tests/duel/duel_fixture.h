// What duel tests share: the packaged data, fights on the packaged map, and simple drivers.
#pragma once

#include <gtest/gtest.h>

#include "core/files.h"
#include "core/grid_search.h"
#include "core/json.h"
#include "duel/duel_balance.h"
#include "duel/duel_bot.h"
#include "duel/duel_sim.h"

namespace kelbrin {

inline constexpr double STEP = 0.05;  // of the match host

class DuelTest : public testing::Test {
 protected:
  DuelTest() {
    DuelBalance::apply({});
    map = DuelMap::named("isles");
    tables = DuelBalance::tables();
  }

  DuelSim fight(const std::string& first, const std::string& second, uint64_t seed = 1) const {
    return DuelSim(map, tables, {first, second}, seed);
  }
  // Puts a tank somewhere, facing an angle.
  static void place(DuelSim& sim, int side, Vec2 pos, double heading) {
    DuelTankState& tank = sim.tanks[side];
    tank.pos = pos;
    tank.heading = tank.turret = positive_angle(heading);
  }
  // The packaged map with other places to begin.
  static std::shared_ptr<const DuelMap> map_with_spawns(Vec2 first, Vec2 second) {
    Dict data = *parse_json_dict(*packaged_files().read("maps/isles/map.json"));
    data.set("spawn", List{List{first.x, first.y}, List{second.x, second.y}});
    return DuelMap::from_data(data, {}, "isles");
  }
  double overlap(const DuelSim& sim) const {
    return DuelContact::touch(*tables, sim.tanks[0].body(), sim.tanks[1].body()).depth;
  }

  std::shared_ptr<const DuelMap> map;
  std::shared_ptr<const DuelTables> tables;
};

}  // namespace kelbrin
