// The relief world with pictures, without a display.
#include <algorithm>

#include <gtest/gtest.h>

#include "core/files.h"
#include "core/projection.h"
#include "engine/app.h"
#include "game/dev_states.h"
#include "game/rules/world_map.h"
#include "keep_picture.h"
#include "kit/services.h"
#include "relief_world.h"
#include "shell/client.h"
#include "world/ground_point.h"
#include "world/relief_land.h"
#include "world/relief_roads.h"
#include "world/world_look.h"
#include "world/world_scenery.h"
#include "world/world_view.h"

namespace kelbrin {
namespace {

class ReliefMap : public testing::Test {
 protected:
  void open(int width, int height) {
    app = nullptr;
    app = App::open({.title = "relief", .width = width, .height = height, .offscreen = true});
    ASSERT_TRUE(app) << "no way to draw";
    app->background = Chrome::PAGE;
    messages().load_packaged();
    ASSERT_TRUE(start_kit(app->tree()));
    app->tree().root().add<Client>(CommandLine({"--save=" + user_files().full_path("save.json")}));
    game().load_state(DevStates::mid_game());
    world = app->tree().root().add<WorldView>();
    frames(2);
  }
  void frames(int count = 1) {
    while (count-- > 0) {
      app->tree().frame(1.0 / 60);
      app->tree().frame_drawn();
    }
  }
  void look_at(Vec2 point, double zoom) {
    const Vec2 at = on_ground(point);
    world->camera().restore_view({{"camera", List{at.x, at.y}}, {"zoom", zoom}});
    frames(2);
  }
  // The middle of what stands there.
  Pixels picture_of(Vec2 point) {
    app->frame(1.0 / 60);
    const Pixels all = app->picture();
    const double density = all.width() / app->tree().view_size().x;
    const Vec2 middle = (world->to_view(on_ground(point)) - Vec2{0, 18}) * density;
    return all.crop(int(middle.x) - 12, int(middle.y) - 8, 24, 16);
  }
  void save(const std::string& name) {
    app->frame(1.0 / 60);
    keep_picture(app->picture(), name);
  }

  const ReliefWorld relief;  // outlives the app
  std::unique_ptr<App> app;
  WorldView* world = nullptr;
};

// Whatever hill stands before it, a tap means the ground that is seen.
TEST_F(ReliefMap, ground_is_found_where_it_is_seen) {
  int hidden = 0, grazed = 0, all = 0;
  for (double y = 0.3; y < WorldMap::SIZE; y += 1.7) {
    for (double x = 0.3; x < WorldMap::SIZE; x += 1.7) {
      const Vec2 point{x, y}, seen = on_ground(point), found = grounds_under(seen).front();
      const double nearer = found.x + found.y - x - y;  // only a hill before it can be
      ASSERT_LT(on_ground(found).distance(seen), 1) << x << " " << y;
      hidden += nearer > 0.1;
      grazed += nearer < -0.1;  // on the very edge of a hill, which the eye only touches
      ++all;
    }
  }
  EXPECT_LT(grazed, all / 500);
  EXPECT_GT(hidden, 0);
  EXPECT_LT(hidden, all / 20);
}

// A crag covers whoever drives behind it, and nobody before it.
TEST_F(ReliefMap, squads_drive_between_the_crags) {
  open(900, 700);
  const auto& decor = WorldLook::now().decor();
  const auto stands_free = [&decor](const WorldDecor& crag) {
    return crag.kind == WorldDecor::Kind::CRAG &&
           std::ranges::none_of(decor, [&crag](const WorldDecor& other) {
             const Vec2 before = other.point - crag.point;
             return before.x + before.y > 0 && before.length() < 4;
           });
  };
  const auto crag = std::ranges::find_if(decor, stands_free);
  ASSERT_NE(crag, decor.end());
  const WorldSite& site = WorldMap::sites().front();
  // How much of the crag's middle changes when a squad of another player comes by.
  const auto changes = [&](Vec2 aside) {
    const Vec2 to = site.cell.centre(), at = crag->point + aside, way = (at - to).normalized();
    const Cell home = Cell::of(at + way * 12);
    const double now = game().now() - net().others.game_time(0), seconds = 1e6;
    const double done = home.centre().distance(at) / home.centre().distance(to);
    look_at(crag->point, 1);
    const Pixels before = picture_of(crag->point);
    net().others.players.set("ann", Dict{{"id", "ann"}, {"cell", List{home.x, home.y}}});
    net().others.marches.set("ann", List{Dict{{"id", 1},
                                              {"kind", "camp"},
                                              {"site", site.id},
                                              {"phase", "go"},
                                              {"depart", now - seconds * done},
                                              {"arrive", now + seconds * (1 - done)},
                                              {"travel", seconds},
                                              {"units", 300}}});
    frames(2);
    const Pixels after = picture_of(crag->point);
    net().others.marches = Dict();
    frames(2);
    int changed = 0;
    for (int y = 0; y < before.height(); ++y) {
      for (int x = 0; x < before.width(); ++x) changed += before.at(x, y) != after.at(x, y);
    }
    return double(changed) / (before.width() * before.height());
  };
  EXPECT_EQ(changes({-0.8, -0.8}), 0);
  EXPECT_GT(changes({0.7, 0.7}), 0.5);
}

// They get up there close beside the deck.
TEST_F(ReliefMap, squads_have_rafts_beside_bridges_and_none_on_them) {
  open(200, 200);
  const ReliefLand land(WorldMap::relief());
  const ReliefRoads roads(WorldMap::relief(), land);
  int on_decks = 0;
  for (double y = 10; y < WorldMap::SIZE - 10; y += 0.3) {
    for (double x = 10; x < WorldMap::SIZE - 10; x += 0.3) {
      const double from_edge = roads.away({x, y}) - ReliefRoads::BRIDGE_HALF;
      if (land.shore({x, y}) < 2 || (from_edge > -0.1 && from_edge < 0.35)) continue;
      const WorldLook::Footing footing = WorldLook::now().footing({x, y});
      ASSERT_EQ(footing.afloat, from_edge > 0) << x << " " << y;
      ASSERT_EQ(footing.lift > 0.5, from_edge < 0) << x << " " << y;
      on_decks += !footing.afloat;
    }
  }
  EXPECT_GT(on_decks, 50);
}

TEST_F(ReliefMap, woods_make_room_for_a_base_and_come_back) {
  open(900, 700);
  const auto& decor = WorldLook::now().decor();
  const Vec2 tree = std::ranges::find(decor, WorldDecor::Kind::TREE, &WorldDecor::kind)->point;
  look_at(tree, 0.6);
  const auto shown = [&] {
    return std::ranges::count_if(
        world->find<WorldScenery>("Scenery")->children(), [&](const Element* thing) {
          return thing->visible() && IsoV2Math::unproject(thing->position()).distance(tree) < 3;
        });
  };
  const auto before = shown();
  EXPECT_GT(before, 0);
  const Cell home = Cell::of(tree);
  net().others.players.set("ann", Dict{{"id", "ann"}, {"cell", List{home.x, home.y}}});
  net().changed();
  EXPECT_EQ(shown(), 0);
  net().others.players.clear();
  net().changed();
  EXPECT_EQ(shown(), before);
}

TEST_F(ReliefMap, pictures_from_near_and_far) {
  struct Shot {
    const char* name;
    int width, height;
    double zoom;
    Vec2 at;
  };
  for (const Shot& shot :
       {Shot{"wide_022", 1600, 900, 0.22, {62, 62}}, Shot{"wide_062", 1600, 900, 0.62, {62, 50}},
        Shot{"upright_100", 1080, 2340, 1.0, {92, 74}},
        Shot{"upright_160", 1080, 2340, 1.6, {88, 78}}, Shot{"wide_016", 1600, 900, 0.16, {64, 64}},
        Shot{"tablet_045", 1440, 1080, 0.45, {40, 60}}}) {
    open(shot.width, shot.height);
    look_at(shot.at, shot.zoom);
    frames(30);
    save("relief/" + std::string(shot.name));
  }
}

}  // namespace
}  // namespace kelbrin
