#pragma once

#include <ctime>

namespace kelbrin {

// Processor time of this thread in seconds: a busy machine does not count.
inline double thread_time() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

}  // namespace kelbrin
