// The program without a display, with the kit's theme and services running.
#pragma once

#include <gtest/gtest.h>

#include "core/files.h"
#include "core/messages.h"
#include "engine/app.h"
#include "keep_picture.h"
#include "kit/services.h"

namespace kelbrin {

// Opens an offscreen app with English texts for each test and starts the kit on its tree. The
// other methods work on that app, so they need a SetUp that passed; frames() moves time on before
// save() keeps a picture.
class KitApp : public testing::Test {
 protected:
  void SetUp() override {
    messages().load_packaged();
    messages().set_language("en");
    app = App::open({.title = "kit", .width = 1440, .height = 2560, .offscreen = true});
    ASSERT_TRUE(app) << "no way to draw";
    ASSERT_TRUE(start_kit(app->tree()));
  }
  Element& root() { return app->tree().root(); }
  void frames(int count = 2) {
    while (count-- > 0) app->frame(1.0 / 60);
  }
  void save(const std::string& name) { keep_picture(app->picture(), name); }

  std::unique_ptr<App> app;
};

}  // namespace kelbrin
