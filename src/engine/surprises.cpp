/*
 * Keeps snapshots of what could be pressed before each change, and places where something went,
 * lets them age with the frames, and judges a press by the oldest snapshot left.
 */
#include "engine/surprises.h"

#include <algorithm>

namespace kelbrin {

// A frame that hangs shows nothing new.
void Surprises::pass_time(double seconds) {
  // A frame of 2 s counts as 0.1 s, so a fresh snapshot outlives it.
  constexpr double LONGEST_FRAME = 0.1;
  const auto pass = [step = std::min(seconds, LONGEST_FRAME)](auto& all, double end) {
    for (auto& one : all) one.age += step;
    std::erase_if(all, [end](const auto& one) { return one.age >= end; });
  };
  pass(before_, SECONDS);
  pass(gone_, FAR_WAY);
}

// All that changes in one frame comes into view together.
void Surprises::expect(bool fresh_tap) {
  // Age 0 means that no time has passed since the last snapshot, which still shows the view before
  // the first change.
  if (!before_.empty() && before_.back().age == 0) return;
  before_.push_back({{}, 0, fresh_tap});
  before_.back().seen.take(input_);
}

bool Surprises::is_stray(Vec2 press, bool fresh_tap) const {
  if (std::ranges::any_of(gone_, [press](const Gone& one) { return one.place.contains(press); }))
    return true;
  if (before_.empty()) return false;
  // Added at the back and aged alike, so the first is the oldest.
  const Before& first = before_.front();
  const Sight::Found found = first.seen.find(input_, press);
  const bool uncovered_by_tap = first.fresh_tap || fresh_tap;
  return found == Sight::Found::NOT || (found == Sight::Found::COVERED && !uncovered_by_tap);
}

}  // namespace kelbrin
