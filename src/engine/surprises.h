// What changes by itself, when an upgrade ends or the server tells something, may put another
// button under a finger that is already on its way: "Instant · 2 ◆" in the place of "Free". For a
// moment after that a tap is heard only by what lay there before, too, or by its twin.
//
// A window that closes by itself uncovers what nobody has aimed at: "Back" lies where the player's
// face comes into view. There a tap is not heard for as long as a finger needs across the view;
// beside the window's buttons it is.
#pragma once

#include <vector>

#include "engine/sight.h"

namespace kelbrin {

class Surprises {
 public:
  static constexpr double SECONDS = 0.25;  // that a finger is on its way
  static constexpr double FAR_WAY = 0.8;   // the same across the view

  explicit Surprises(const Input& input) : input_(input) {}
  void pass_time(double seconds);
  // Something is about to change. With a fresh tap, then or at the press, what lay covered may be
  // what the player has uncovered himself.
  void expect(bool fresh_tap);
  // Something is about to go, and no tap has closed it.
  void expect_gone();
  void forget() { before_.clear(), gone_.clear(); }
  bool is_stray(Vec2 press, bool fresh_tap) const;

 private:
  struct Before {
    Sight seen;
    double age;
    bool fresh_tap;
  };
  const Input& input_;
  std::vector<Before> before_;  // the oldest one is what the finger was sent to
  std::vector<Before> gone_;
};

}  // namespace kelbrin
