// Fingers are faster than eyes: a quick tap is meant for what was in view before the last one. So
// for a moment after a tap, a press is heard only
//   - by what it would have hit before, too: itself, or its twin when a refresh has rebuilt it;
//   - away from the tap, also by what lay there covered, like the footer under a closed page.
// What a tap has opened, or moved into the place of something else, hears nothing until then. Drags
// are free: nobody begins one by mistake.
#pragma once

#include "engine/sight.h"

namespace kelbrin {

class LastTap {
 public:
  static constexpr double SECONDS = 0.4;  // between release and press
  static constexpr double REACH = 64;     // view units; the second tap of a double tap lies within
  static constexpr double SLOP = 24;      // a press that moves further is no tap

  explicit LastTap(const Input& input) : input_(input) {}
  void pass_time(double seconds);
  // What comes now may be its answer.
  bool is_fresh() const { return age_ < SECONDS; }
  bool is_now() const { return age_ == 0; }
  bool is_near(Vec2 at) const { return at_.distance(at) <= REACH; }
  // Does a press at that place belong to the last tap, though something else lies there now?
  bool is_stray(Vec2 press) const;
  void begin(Vec2 at);
  void end(Vec2 at, bool cancelled);
  // See `Input`.
  void answer(Vec2 at);
  void renew(Vec2 at);

 private:
  const Input& input_;
  Vec2 at_;
  Sight seen_;
  double age_ = SECONDS;  // since the release
  bool renewed_ = false;
};

}  // namespace kelbrin
