// A fight's screen without a display.
#pragma once

#include <filesystem>

#include <gtest/gtest.h>

#include "battle/duel_screen.h"
#include "core/files.h"
#include "core/messages.h"
#include "engine/app.h"
#include "keep_picture.h"
#include "kit/services.h"
#include "shell/client.h"

namespace kelbrin {

class Battle : public testing::Test {
 protected:
  void open(int width, int height, std::vector<std::string> switches = {}) {
    add_battle_scenes();
    app = App::open({.title = "duel", .width = width, .height = height, .offscreen = true});
    ASSERT_TRUE(app) << "no way to draw";
    messages().load_packaged();
    ASSERT_TRUE(start_kit(app->tree()));
    app->tree().root().add<Client>(CommandLine({"--save=" + user_files().full_path("save.json")}));
    show(std::move(switches));
  }
  // A demo fight, with the developer's aids; or the duel that waits in `net()`.
  void show(std::vector<std::string> switches, bool demo = true) {
    if (duel) duel->free();
    if (demo) switches.push_back("--duel-demo");
    duel = app->tree().root().add<DuelScreen>(DuelDemo(CommandLine(switches), true));
  }
  void play(double seconds) {
    for (double t = 0; t < seconds; t += 1.0 / 60) app->frame(1.0 / 60);
  }
  // The same without drawing, which takes much longer.
  void pass(double seconds) {
    for (double t = 0; t < seconds; t += 1.0 / 60) app->tree().frame(1.0 / 60);
  }
  void save(const std::string& name) { keep_picture(app->picture(), name); }
  std::unique_ptr<App> app;
  DuelScreen* duel = nullptr;
};

}  // namespace kelbrin
