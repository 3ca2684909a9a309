// A graphics context without a display, and helpers to look at what was drawn.
#pragma once

#include <gtest/gtest.h>

#include "core/files.h"
#include "core/log.h"
#include "draw/renderer.h"
#include "engine/screen.h"
#include "keep_picture.h"

namespace kelbrin {

class WithScreen : public testing::Test {
 protected:
  static constexpr int SIDE = 64;

  void SetUp() override {
    screen = open(SIDE, SIDE);
    ASSERT_TRUE(screen) << "no way to draw";
  }
  static std::unique_ptr<Screen> open(int width, int height) {
    return Screen::open({.title = "test", .width = width, .height = height, .offscreen = true});
  }

  // One record on black.
  Pixels picture(const Canvas& canvas, const Transform& to_screen = {},
                 const DrawState& state = {}) {
    Renderer& renderer = screen->renderer();
    renderer.begin(screen->target(), screen->pixel_width(), screen->pixel_height(), {0, 0, 0, 1});
    renderer.draw(canvas, to_screen, state);
    renderer.end();
    return screen->capture();
  }

  std::unique_ptr<Screen> screen;
};

// Warnings and errors that are logged while it lives.
class LogCatcher {
 public:
  LogCatcher() {
    old_ = replace_log_sink([this](LogLevel level, std::string_view line) {
      if (level != LogLevel::PLAIN) lines.emplace_back(line);
    });
  }
  ~LogCatcher() { replace_log_sink(old_); }
  std::vector<std::string> lines;

 private:
  LogSink old_;
};

}  // namespace kelbrin
