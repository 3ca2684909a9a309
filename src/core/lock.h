// A lock for the few things that worker threads share with the main thread. Browsers run one thread
// only: there it costs nothing.
#pragma once

#ifndef __EMSCRIPTEN__
#include <mutex>
#endif

namespace kelbrin {

#ifdef __EMSCRIPTEN__
struct Lock {};
struct Locked {
  explicit Locked(Lock&) {}
  ~Locked() {}
};
#else
using Lock = std::mutex;
using Locked = std::scoped_lock<std::mutex>;
#endif

}  // namespace kelbrin
