// Two players on one server: each sees the other's squad leave, fight and come home where and when
// its owner sees it.
#include <algorithm>

#include "game/rules/march_rules.h"
#include "game/rules/world_map.h"
#include "relief_world.h"
#include "server/online_play.h"
#include "world/world_columns.h"

namespace kelbrin {
namespace {

const RouteColumn* moving_home(const std::vector<RouteColumn>& columns) {
  for (const RouteColumn& column : columns) {
    if (column.march.view("phase") == "back") return &column;
  }
  return nullptr;
}

class Squads : public InBothWorlds, public OnlinePlay {};
INSTANTIATE_TEST_SUITE_P(InBothWorlds, Squads, testing::Bool());

TEST_P(Squads, stand_at_the_same_place_on_both_maps) {
  start_server();
  OnlineClient &anna = join("a1", "Anna"), &boris = join("b2", "Boris");
  OnlineClient* const players[] = {&anna, &boris};
  for (const char* id : {"a1", "b2"}) grow(id);
  run_for(0.3);
  for (OnlineClient* player : players) {
    const GameCore& core = player->game.core;
    const WorldSite* camp = WorldMap::nearest(core, {WorldSite::Kind::CAMP}).front();
    const CommandResult sent =
        ask(*player, "march", {{"site", camp->id}, {"troops", Dict{{"tank_1", 200}}}});
    ASSERT_TRUE(sent) << sent.error();
  }
  const auto seen = [](const OnlineClient& player) {
    return WorldRoutes::columns(player.game.core, player.net.others);
  };
  // Each map shows two squads: the own one first.
  const auto both_seen = [&] { return seen(anna).size() == 2 && seen(boris).size() == 2; };
  ASSERT_TRUE(run(both_seen));

  const auto compare = [&](const char* when) {
    constexpr double MOST = 0.5 / WorldMap::SECONDS_PER_CELL;  // cells in half a second
    const auto at_annas = seen(anna), at_boris = seen(boris);
    ASSERT_EQ(at_annas.size(), 2u) << when;
    ASSERT_EQ(at_boris.size(), 2u) << when;
    for (const auto& [own, others] :
         {std::pair{&at_annas[0], &at_boris[1]}, std::pair{&at_boris[0], &at_annas[1]}}) {
      EXPECT_LT(own->at.distance(others->at), MOST) << when;
      EXPECT_LT(own->from.distance(others->from), 0.01) << when;
      EXPECT_EQ(own->units, others->units) << when;
    }
  };
  for (int i = 0; i < 3; ++i) {
    compare("on the way");
    time.skip(2);
    run_for(0.1);
  }
  // Both have fought a second after the later one arrives; nobody is home again by then.
  double fought = 0;
  for (const RouteColumn& column : seen(anna)) {
    fought = std::max(fought, column.march.num("arrive") + 1);
  }
  time.skip(std::max(fought - anna.game.now(), 0.0));
  ASSERT_TRUE(run([&] { return moving_home(seen(anna)) && moving_home(seen(boris)); }));
  run_for(2.5);  // the news for others gather that long
  compare("on the way home");
  ASSERT_TRUE(run([&] {
    time.skip(0.5);
    return seen(anna).empty() && seen(boris).empty();
  }));
}

}  // namespace
}  // namespace kelbrin
