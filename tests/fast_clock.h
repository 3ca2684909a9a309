// A clock for tests that play for days.
#pragma once

#include <algorithm>
#include <atomic>
#include <mutex>
#include <utility>

#include "core/clock.h"

namespace kelbrin {

// The game's time runs faster than the links' time, and stands still when asked to. A machine that
// stalls makes nobody late: between two looks at this clock a tenth of a second passes at most.
class FastClock : public Clock {
 public:
  double unix_time() const override { return start_ + (passed() - from_) * speed_ + skipped_; }
  double steady() const override { return passed() + hurried_; }
  double awake() const override { return passed() + slept_; }
  int zone_offset(double) const override { return 0; }
  void skip(double seconds) { skipped_ += seconds; }
  void sleep(double seconds) { slept_ += seconds; }
  // Nothing moves on, not even the links.
  void stand(bool on) {
    passed();
    stands_ = on;
  }
  // Whatever only waits for its next turn need not wait so long.
  void hurry(double seconds) { hurried_ += seconds; }
  void run_at(double speed) {
    start_ = unix_time() - skipped_;
    from_ = passed();
    speed_ = speed;
  }

 private:
  double passed() const {
    const std::scoped_lock lock(looking_);
    const double now = system_clock().steady();
    const double since = std::min(now - std::exchange(looked_, now), 0.1);
    return passed_ += stands_ ? 0 : since;
  }
  mutable std::mutex looking_;
  mutable double looked_ = system_clock().steady(), passed_ = looked_;
  double start_ = 1'760'000'000, from_ = passed_, speed_ = 1;
  std::atomic<bool> stands_ = false;
  double skipped_ = 0, slept_ = 0, hurried_ = 0;
};

}  // namespace kelbrin
