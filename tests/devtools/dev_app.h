// The base with the developer sheet over it, without a display.
#pragma once

#include <gtest/gtest.h>

#include "base/base_map.h"
#include "core/messages.h"
#include "devtools/dev_sheet.h"
#include "devtools/devtools.h"
#include "engine/app.h"
#include "fields/tune.h"
#include "game/dev_states.h"
#include "game/lang.h"
#include "keep_picture.h"
#include "kit/dev_mode.h"
#include "kit/kit_slider.h"
#include "kit/services.h"
#include "shell/client.h"

namespace kelbrin {

class DevApp : public testing::Test {
 protected:
  // The tools are tried out in release builds too.
  void SetUp() override {
    IsoV2Tune::enabled = true;
    IsoV2Tune::load();
    messages().load_packaged();
    lang().set_locale("en");
    app = App::open({.title = "devtools", .width = 720, .height = 1280, .offscreen = true});
    ASSERT_TRUE(app) << "no way to draw";
    ASSERT_TRUE(start_kit(app->tree()));
    root().child("DevMode")->free();
    root().add<DevMode>(true);
    root().add<Client>(
        CommandLine({"--save=" + user_files().full_path("save.json"), "--modules-host="}));
    add_devtools();
    game().load_state(DevStates::mid_game());
    field = root().add(std::make_unique<IsoV2BaseMap>());
    frames();
  }
  void TearDown() override {
    app.reset();
    IsoV2Tune::enabled = DEBUG_BUILD;
  }

  static constexpr int LOOK = 16;  // frames; nobody taps what he has not seen yet

  Element& root() { return app->tree().root(); }
  Tree& tree() { return app->tree(); }
  // Without drawing.
  void frames(int count = 3) {
    while (count-- > 0) {
      tree().frame(1.0 / 60);
      tree().frame_drawn();
    }
  }
  void press(Control& control) {
    if (auto* area = control.above<ScrollArea>()) area->show(control), frames(2);
    frames(LOOK);
    const Vec2 at = control.view_rect().centre();
    const Control* hit = tree().input().control_at(at);
    EXPECT_TRUE(hit && (hit == &control || hit->is_inside(control)))
        << control.name() << " is covered by " << (hit ? hit->name() : "nothing");
    for (const bool down : {true, false}) tree().input().button(at, down), frames(1);
    // What comes next is no second tap of a double tap.
    for (int i = 0; i < 5; ++i) tree().frame(0.1);
    tree().frame_drawn();
  }
  // The button that reads so.
  Button* button(std::string_view text) {
    for (Button* one : root().all_below<Button>()) {
      if (one->seen() && one->text().shown() == text) return one;
    }
    return nullptr;
  }
  void press(std::string_view text) {
    Button* found = button(text);
    ASSERT_TRUE(found) << text;
    press(*found);
  }
  DevSheet& open_sheet(std::string_view tab = "view") {
    if (!DevSheet::open()) DevSheet::toggle();
    DevSheet::open()->select_tab(tab);
    frames(LOOK);
    return *DevSheet::open();
  }
  void save(const std::string& name) {
    app->frame(1.0 / 60);
    keep_picture(app->picture(), "devtools/" + name);
  }

  std::unique_ptr<App> app;
  IsoV2BaseMap* field = nullptr;
};

}  // namespace kelbrin
