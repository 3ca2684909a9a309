#include "engine/last_tap.h"

#include <algorithm>
#include <ranges>

#include "engine/control.h"

namespace kelbrin {

// A frame that hangs shows nothing new: what was tapped meanwhile still belongs to the last tap.
void LastTap::pass_time(double seconds) {
  constexpr double LONGEST_FRAME = 0.1;
  if (age_ >= SECONDS) return;
  age_ += std::min(seconds, LONGEST_FRAME);
  // From now on it has been seen; a late answer may still bring something else.
  if (age_ >= SECONDS) look();
}

bool LastTap::is_stray(Vec2 press) const {
  if (age_ >= SECONDS) return false;
  if (renewed_ && is_near(press)) return true;
  const Control* now = input_.control_at(press);
  const auto lay_there = [press](const Thing& thing) { return thing.place.contains(press); };
  auto there = seen_ | std::views::reverse | std::views::filter(lay_there);
  const auto before = there.begin();
  if (before == there.end() ? !now : now && before->is(*now)) return false;
  if (is_near(press)) return true;
  return now && std::ranges::none_of(there, [now](const Thing& thing) { return thing.is(*now); });
}

void LastTap::begin(Vec2 at) {
  at_ = at;
  renewed_ = false;
  look();
}

// What ends elsewhere was a drag.
void LastTap::end(Vec2 at, bool cancelled) {
  age_ = !cancelled && is_near(at) ? 0 : SECONDS;
}

void LastTap::answer(Vec2 at) {
  if (is_near(at)) age_ = 0;
}

void LastTap::renew(Vec2 at) {
  answer(at);
  renewed_ |= is_near(at);
}

// Nobody stops a finger that is already on its way.
void LastTap::surprise() {
  constexpr double ON_ITS_WAY = 0.25;  // seconds
  if (age_ < SECONDS) return;
  look();
  renewed_ = false;
  age_ = SECONDS - ON_ITS_WAY;
}

void LastTap::look() {
  seen_.clear();
  for (Control* one : input_.controls_in_reach()) {
    const Rect place = one->shown_rect();
    if (!place.empty()) seen_.push_back({one, place, one->press_mark()});
  }
}

// Only what is gone has a twin: an equal button over it is another one.
bool LastTap::Thing::is(const Control& now) const {
  const bool rebuilt = !control && !mark.empty();
  return (rebuilt || control.serial() == now.serial()) && mark == now.press_mark();
}

}  // namespace kelbrin
