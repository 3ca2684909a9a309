// A clock for tests that play for days.
#pragma once

#include "core/clock.h"

namespace kelbrin {

// The game's time runs faster than the links' time, and stands still when asked to.
class FastClock : public Clock {
 public:
  double unix_time() const override {
    return start_ + (system_clock().steady() - from_) * speed_ + skipped_;
  }
  double steady() const override { return system_clock().steady() + hurried_; }
  double awake() const override { return system_clock().awake() + slept_; }
  int zone_offset(double) const override { return 0; }
  void skip(double seconds) { skipped_ += seconds; }
  void sleep(double seconds) { slept_ += seconds; }
  // Whatever only waits for its next turn need not wait so long.
  void hurry(double seconds) { hurried_ += seconds; }
  void run_at(double speed) {
    start_ += (system_clock().steady() - from_) * speed_;
    from_ = system_clock().steady();
    speed_ = speed;
  }

 private:
  double start_ = 1'760'000'000, from_ = system_clock().steady(), speed_ = 1;
  double skipped_ = 0, slept_ = 0, hurried_ = 0;
};

}  // namespace kelbrin
