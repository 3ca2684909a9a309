// What changes by itself, when an upgrade ends or the server tells something, may put another
// button under a finger that is already on its way: "Instant · 2 ◆" in the place of "Free". For a
// moment after that a tap is heard only by what lay there before, too, or by its twin.
//
// Some buttons go by themselves just when players are about to press them, like "Back" on a page
// that has done its work. Where such a one was, nothing is heard for as long as a finger may take
// across the view, or until the player has pressed something else.
#pragma once

#include <utility>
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
  void expect_press(const Rect& place) { gone_.push_back({place, 0}); }
  // The player has seen it go, or done what he meant to. Was there anything?
  bool forget_gone() { return !std::exchange(gone_, {}).empty(); }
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
  struct Gone {
    Rect place;
    double age;
  };
  std::vector<Gone> gone_;
};

}  // namespace kelbrin
