#include "engine/last_tap.h"

#include <algorithm>

namespace kelbrin {

// A frame that hangs shows nothing new: what was tapped meanwhile still belongs to the last tap.
void LastTap::pass_time(double seconds) {
  constexpr double LONGEST_FRAME = 0.1;
  if (!is_fresh()) return;
  age_ += std::min(seconds, LONGEST_FRAME);
  // From now on it has been seen; a late answer may still bring something else.
  if (!is_fresh()) seen_.take(input_);
}

bool LastTap::is_stray(Vec2 press) const {
  if (!is_fresh()) return false;
  if (renewed_ && is_near(press)) return true;
  const Sight::Found found = seen_.find(input_, press);
  return found == Sight::Found::NOT || (found == Sight::Found::COVERED && is_near(press));
}

void LastTap::begin(Vec2 at) {
  at_ = at;
  renewed_ = false;
  seen_.take(input_);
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

}  // namespace kelbrin
