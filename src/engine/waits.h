// What tasks can wait for in the running tree:
//
//   Task<> Curtain::change(std::string path) {
//     co_await close();
//     co_await frames(3);
//     if (!co_await until([&] { return ready(); }, 10)) …
//   }
//
// A task belongs to the element that started it and ends when that leaves the tree.
#pragma once

#include "core/task.h"
#include "engine/tree.h"

namespace kelbrin {

inline auto next_frame() {
  return Tree::current().frame_waits().next_frame();
}
// That many frames, and at least as many sixtieths of a second, however fast the screen is.
Task<> frames(int count);
// The picture of this frame is complete and can be read back.
inline auto frame_drawn() {
  return Tree::current().drawn_waits().next_frame();
}
// Scaled time, which stands still while the tree is paused; and real time.
inline auto seconds(double time) {
  return Tree::current().timed_waits().seconds(time);
}
inline auto real_seconds(double time) {
  return Tree::current().real_waits().seconds(time);
}
// Asks once a frame; answers whether the condition came true within the limit (seconds).
inline auto until(std::function<bool()> condition, double limit = 1e18) {
  return Tree::current().real_waits().until(std::move(condition), limit);
}

}  // namespace kelbrin
