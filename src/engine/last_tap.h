// Fingers tap twice without meaning it, and the second tap must not act on what the first one has
// opened or uncovered. So for a moment after a tap, a press near it is heard only if what lies at
// the tap's place is still what was tapped there: itself, or its twin when a refresh has rebuilt
// it. Neighbours stay free, since they change nothing at that place, and so do drags: nobody begins
// one by mistake.
#pragma once

#include <string>

#include "core/geometry.h"
#include "core/owner.h"

namespace kelbrin {

class Control;
class Element;
class Input;

class LastTap {
 public:
  static constexpr double SECONDS = 0.4;  // between release and press
  static constexpr double REACH = 64;     // view units
  static constexpr double SLOP = 24;      // a press that moves further is no tap

  explicit LastTap(const Input& input) : input_(input) {}
  void pass_time(double seconds);
  bool is_near(Vec2 at) const { return at_.distance(at) <= REACH; }
  // Does a press at that place belong to the last tap, though something else lies there now?
  bool is_stray(Vec2 press) const;
  void begin(Vec2 at);
  void end(Vec2 at, bool cancelled);
  // See `Input`.
  void answer(Vec2 at);
  void renew(Vec2 at);

 private:
  // What lies at a place of the view, and how its twin is known.
  struct Aim {
    Weak<Control> control;
    Rect place;
    std::string caption;
  };
  Aim aim_at(Vec2 at) const;
  bool is_still_there() const;

  const Input& input_;
  Vec2 at_;
  Aim aim_;
  double age_ = SECONDS;  // since the release
  bool renewed_ = false;
};

}  // namespace kelbrin
