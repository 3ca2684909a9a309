// Waiting for what takes real time, on machines of any speed.
#pragma once

#include <functional>

#include "fast_clock.h"

namespace kelbrin {

// Runs frames until the condition holds; false when it does not within the limit (seconds). Stalls
// do not count, so that whatever is waited for has had its turns.
inline bool wait_until(const std::function<bool()>& done, const std::function<void()>& frame,
                       double limit = 120) {
  const FastClock time;
  for (const double end = time.steady() + limit; !done(); frame()) {
    if (time.steady() > end) return false;
  }
  return true;
}

}  // namespace kelbrin
