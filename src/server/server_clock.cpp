#include "server/server_clock.h"

#include <algorithm>

#include "core/clock.h"

namespace kelbrin {

void ServerClock::start(double latest_seen) {
  time_ = std::max(clock().unix_time(), latest_seen);
  read_at_ = clock().awake();
}

double ServerClock::time() {
  const double now = clock().awake(), passed = std::max(0.0, now - read_at_);
  read_at_ = now;
  const double behind = clock().unix_time() - (time_ + passed);
  return time_ += passed + std::clamp(behind, -LEAN * passed, LEAN * passed);
}

}  // namespace kelbrin
