// The relief world with pictures, without a display.
#include <gtest/gtest.h>

#include "core/files.h"
#include "core/projection.h"
#include "engine/app.h"
#include "game/dev_states.h"
#include "game/rules/march_rules.h"
#include "game/rules/world_map.h"
#include "game/rules/world_relief.h"
#include "keep_picture.h"
#include "kit/services.h"
#include "relief_world.h"
#include "shell/client.h"
#include "world/ground_point.h"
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
  void save(const std::string& name) {
    app->frame(1.0 / 60);
    keep_picture(app->picture(), name);
  }

  const ReliefWorld relief;  // outlives the app
  std::unique_ptr<App> app;
  WorldView* world = nullptr;
};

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
