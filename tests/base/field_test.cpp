// The base field with pictures, without a display.
#include <filesystem>

#include <gtest/gtest.h>

#include "base/base_map.h"
#include "core/files.h"
#include "core/messages.h"
#include "core/projection.h"
#include "engine/app.h"
#include "fields/building_part.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/commands.h"
#include "game/dev_states.h"
#include "keep_picture.h"
#include "kit/services.h"
#include "shell/client.h"
#include "terrain/layout.h"
#include "terrain/terrain.h"

namespace kelbrin {
namespace {

class Field : public testing::Test {
 protected:
  void SetUp() override { add_base_scenes(); }
  void open(int width, int height, const View<>& state = DevStates::mid_game()) {
    app = App::open({.title = "field", .width = width, .height = height, .offscreen = true});
    ASSERT_TRUE(app) << "no way to draw";
    messages().load_packaged();
    ASSERT_TRUE(start_kit(app->tree()));
    Client* client = app->tree().root().add<Client>(
        CommandLine({"--save=" + user_files().full_path("save.json")}));
    client->game.load_state(state);
    field = app->tree().root().add(std::make_unique<IsoV2BaseMap>());
  }
  void frames(int count = 1) {
    while (count-- > 0) app->frame(1.0 / 60);
  }
  // Until every tile in view is there.
  void settle() {
    frames(2);
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    while (!field->picture()->complete() && std::chrono::steady_clock::now() < end) frames();
    EXPECT_TRUE(field->picture()->complete());
    frames();
  }
  void save(const std::string& name) { keep_picture(app->picture(), name); }

  std::unique_ptr<App> app;
  IsoV2BaseMap* field = nullptr;
};

// A base on its third day: one site rises, the headquarters grows, the first plants are full.
Dict third_day() {
  Dict state = GameCommands::new_state();
  const double now = state.num("clock");
  const auto job = [now](const char* slot, int to, double done, double left) {
    return Dict{{"slot", slot},         {"to", to},  {"start", now - done}, {"end", now + left},
                {"total", done + left}, {"helps", 0}};
  };
  Dict slots;
  for (const auto& [slot, level] : {std::pair{"hq", 5},
                                    {"refinery_1", 4},
                                    {"steel_1", 3},
                                    {"barracks", 4},
                                    {"hospital", 2},
                                    {"factory", 2}}) {
    slots.set(slot, Dict{{"level", level}, {"since", now - 9000}});
  }
  state.set("slots", slots);
  state.set("builds", List{job("artillery", 1, 70, 50), job("hq", 6, 600, 1400)});
  state.set("quests", Dict{{"main", 12}});
  return state;
}

Dict grown() {
  Dict state = GameCommands::new_state();
  Dict slots;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    const int level = slot.type == "hq" ? 25 : 22;
    slots.set(slot.id, Dict{{"level", level}, {"since", state.num("clock") - 9000}});
  }
  state.set("slots", slots);
  return state;
}

TEST_F(Field, pictures_of_young_and_old_bases) {
  struct Shot {
    const char* name;
    int width, height;
    Dict state;
    double zoom;
    const char *plot, *language;  // chosen, or empty
  };
  for (const Shot& shot : {Shot{"base_new", 1080, 1920, GameCommands::new_state(), 1, "", "en"},
                           Shot{"base_third_day", 1080, 1920, third_day(), 0.8, "barracks", "ru"},
                           Shot{"base_wide", 1920, 1080, grown(), 0.5, "", "ru"},
                           Shot{"base_near", 1080, 1920, grown(), 1.6, "factory", "en"}}) {
    open(shot.width, shot.height, shot.state);
    messages().set_language(shot.language);
    if (shot.zoom != 1) field->restore_state({{"zoom", shot.zoom}});
    field->child<BaseView>("BaseView")->select(shot.plot);
    for (int i = 0; i < 12; ++i) app->frame(0.1);
    settle();
    save(shot.name);
    app = nullptr;
  }
  messages().set_language("en");
}

// On the largest phones the double-density tiles in view take most of the room there is.
TEST_F(Field, ground_is_there_everywhere_and_fits_the_graphics_card) {
  open(1440, 2560);
  FieldCamera& camera = field->camera();
  for (const double zoom : {0.5, 0.6, 1.0, 2.2}) {
    camera.restore_view({{"zoom", zoom}});
    for (const double way : {-240.0, 240.0}) {
      for (int i = 0; i < 15; ++i) {
        camera.pan_by({way, way / 3});
        frames();
        ASSERT_LT(field->picture()->texture_bytes(), 90e6) << zoom;
        // What is not loaded yet shows blurred, never as a hole.
        if (i % 5 == 0 && zoom == 1) {
          const Pixels picture = app->picture();
          for (const Cell at : {Cell{5, 5}, {1430, 5}, {5, 2550}, {1430, 2550}, {720, 1280}}) {
            const Texel texel = picture.at(at.x, at.y);
            ASSERT_GT(texel.r + texel.g + texel.b, 0) << at.x << ", " << at.y;
          }
        }
      }
    }
    settle();
  }
}

TEST_F(Field, comes_back_as_it_was_left) {
  open(720, 1280);
  field->camera().nudge_to({200, 900}, 0);
  field->camera().set_zoom(1.3);
  const FieldState state = field->save_state();
  field->free();
  frames(2);
  field = app->tree().root().add(std::make_unique<IsoV2BaseMap>());
  field->restore_state(state);
  EXPECT_EQ(field->camera().position(), Vec2(200, 900));
  EXPECT_EQ(field->camera().zoom(), 1.3);
  field->restore_state({{"zoom", 99}, {"camera", List{1e9, 0}}});
  EXPECT_EQ(field->camera().zoom(), field->camera().zoom_max);
  EXPECT_TRUE(field->camera().pan_bounds().encloses(field->camera().seen_rect()));
}

TEST_F(Field, buildings_follow_the_game) {
  open(720, 1280);
  auto* view = field->child<BaseView>("BaseView");
  size_t plots = 0;
  for (const BuildingSlot& slot : Buildings::SLOTS) plots += Features::slot(slot.id);
  EXPECT_EQ(view->views().size(), plots);
  EXPECT_TRUE(field->built_slots()->contains("power"));

  Dict state = DevStates::mid_game();
  state.set("slots", Dict{{"hq", Dict{{"level", 1}}}});
  state.set("builds", List{});
  game().load_state(state);
  frames();
  EXPECT_FALSE(field->built_slots()->contains("power"));
  EXPECT_TRUE(field->built_slots()->contains("hq"));

  // Goes to the plot, and survives what it does not know.
  view->focus_slot("lab");
  view->focus_slot("power");
  frames(60);
  const CellRect plot = field->scenery()->terrain->layout.slot_rect("power");
  const Vec2 power = IsoV2Math::project(plot.real().centre(), 1);
  EXPECT_LT(field->camera().position().distance(power), 1);
}

TEST(BuildingPart, frames_run_round_or_back_and_forth) {
  BuildingArt::Part part{.columns = 4, .count = 4, .fps = 1};
  const auto frames = [&part] {
    std::string text;
    for (int i = 0; i < 8; ++i) text += char('0' + BuildingPart::frame_at(part, i));
    return text;
  };
  EXPECT_EQ(frames(), "01230123");
  part.back_and_forth = true;
  EXPECT_EQ(frames(), "01232101");
  part.count = 2;
  EXPECT_EQ(frames(), "01010101");
  part.count = 1;
  EXPECT_EQ(frames(), "00000000");
}

}  // namespace
}  // namespace kelbrin
