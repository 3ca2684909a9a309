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
  void tap(Vec2 at) { drag(at, at); }
  void drag(Vec2 from, Vec2 to) {
    tree.input().button(from, true);
    frame();
    if (!(from == to)) {
      tree.input().motion(to);
      frame();
    }
    tree.input().button(to, false);
    frame();
  }
};

}  // namespace kelbrin
