// Where squads are on their way, moment by moment.
#include <gtest/gtest.h>

#include "core/command_line.h"
#include "game/game_core.h"
#include "game/rules/world_map.h"
#include "online/net.h"
#include "world/world_columns.h"

namespace kelbrin {
namespace {

TEST(WorldColumns, squads_go_fight_turn_and_come_home) {
  constexpr double NOW = 1000;
  GameCore core;
  core.state.set("clock", NOW);
  const WorldSite& camp = *WorldMap::nearest(core, {WorldSite::Kind::CAMP}).front();
  const Vec2 home = core.home_cell.centre(), there = camp.cell.centre();
  const Net net{CommandLine()};

  struct Case {
    const char* what;
    Dict times;
    double way;  // share of the way from home
    bool moving;
  };
  for (const Case& c : {
           Case{"has just left", {{"phase", "go"}, {"depart", NOW}, {"arrive", NOW + 25}}, 0, true},
           Case{
               "halfway", {{"phase", "go"}, {"depart", NOW - 20}, {"arrive", NOW + 20}}, 0.5, true},
           Case{"late news", {{"phase", "go"}, {"depart", NOW - 90}, {"arrive", NOW - 9}}, 1, true},
           Case{"fights", {{"phase", "back"}, {"travel", 25}, {"back", NOW + 27}}, 1, false},
           Case{"returns", {{"phase", "back"}, {"travel", 25}, {"back", NOW + 5}}, 0.2, true},
           Case{"recalled while its rally gathered",
                {{"phase", "back"},
                 {"depart", NOW - 100},
                 {"arrive", NOW + 300},
                 {"travel", 150},
                 {"back", NOW + 100}},
                0.25,
                true},
           Case{"no times", {{"phase", "back"}}, 0, true},
       }) {
    Dict march = c.times.copy();
    march.set("site", camp.id);
    core.state.set("marches", List{march});
    const std::vector<RouteColumn> columns = WorldRoutes::columns(core, net.others);
    ASSERT_EQ(columns.size(), 1u) << c.what;
    EXPECT_LT(columns[0].at.distance(home.lerp(there, c.way)), 1e-6) << c.what;
    EXPECT_EQ(columns[0].moving, c.moving) << c.what;
    EXPECT_EQ(columns[0].to, march.view("phase") == "back" ? home : there) << c.what;
  }
}

// A general's shield shows only where his base does.
TEST(WorldColumns, hidden_bases_have_no_shield) {
  GameCore core;
  core.state.set("clock", 1000);
  const WorldSite& base = *WorldMap::nearest(core, {WorldSite::Kind::BASE}).front();
  core.section<World>("world").own_dict("bases").set(base.id, 5000);
  core.section<World>("world").own_dict("bases").set("s99999", 5000);
  EXPECT_EQ(WorldRoutes::shields(core).size(), 1u);
  core.hide_free_bases = true;
  EXPECT_TRUE(WorldRoutes::shields(core).empty());
}

}  // namespace
}  // namespace kelbrin
