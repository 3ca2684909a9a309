// The whole program: window, services in their order, first scene. Fields and pages register their
// scenes before.
//
//   Program program;
//   if (!program.open()) return 1;
//   return program.run();
#pragma once

#include <memory>

#include "engine/app.h"
#include "engine/loader.h"

namespace kelbrin {

class Program {
 public:
  // A window of the usual size; a picture in memory where there is no display.
  static Screen::Options usual_screen();

  // False when there is no way to draw or the theme is missing; the log says why.
  bool open(const Screen::Options& screen = usual_screen());
  // Answers the exit code. Without a display it goes to the first frame that could be played, saves
  // its picture, tells where, and ends.
  int run();
  App& app() { return *app_; }

 private:
  bool go_to_game();
  int save_picture();

  std::unique_ptr<App> app_;
  std::vector<LoadingRef> ahead_;  // loading; the splash takes them over
  bool unseen_ = false;
};

}  // namespace kelbrin
