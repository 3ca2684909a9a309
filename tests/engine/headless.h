// A tree without window and graphics, driven frame by frame.
#pragma once

#include <gtest/gtest.h>

#include "core/files.h"
#include "engine/tree.h"

namespace kelbrin {

class Headless : public testing::Test {
 protected:
  static void SetUpTestSuite() { set_file_roots(TEST_ASSETS, "/tmp"); }

  Tree tree;
  Element& root = tree.root();

  void frame(double seconds = 1.0 / 60) {
    tree.frame(seconds);
    tree.frame_drawn();
  }
  void frames(int count) {
    while (count-- > 0) frame();
  }
  // Press and release in frames of their own, as a player does it.
  void tap(Vec2 at) {
    tree.input().button(at, true);
    frame();
    tree.input().button(at, false);
    frame();
  }
};

}  // namespace kelbrin
