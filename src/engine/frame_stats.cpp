// Adding up frames.
#include "engine/frame_stats.h"

#include <algorithm>

#include "engine/app.h"
#include "engine/tree.h"

#if defined(__GLIBC__)
#include <malloc.h>
#endif

namespace kelbrin {

FrameStats::FrameStats(Tree& tree) {
  tree.frame_measured.connect(*this, [this, &tree](const FrameCosts& costs) {
    ++sum_.frames;
    sum_.seconds += tree.time().real;
    sum_.mean.fixed_steps += costs.fixed_steps;
    sum_.mean.frame_steps += costs.frame_steps;
    sum_.mean.preparing += costs.preparing;
    sum_.mean.drawing += costs.drawing;
    sum_.worst = std::max(sum_.worst, costs.all());
  });
}

FrameStats::Reading FrameStats::read() {
  Reading reading = std::exchange(sum_, {});
  const double frames = std::max(reading.frames, 1);
  FrameCosts& mean = reading.mean;
  for (double* part : {&mean.fixed_steps, &mean.frame_steps, &mean.preparing, &mean.drawing}) {
    *part /= frames;
  }
  return reading;
}

double card_time() {
  App* app = App::current();
  return app ? app->screen().renderer().card_time() : 0;
}

double heap_in_use() {
#if defined(__EMSCRIPTEN__)
  constexpr double PAGE = 65536;  // the memory never shrinks
  return static_cast<double>(__builtin_wasm_memory_size(0)) * PAGE;
#elif defined(__GLIBC__)
  const struct mallinfo2 use = mallinfo2();
  return static_cast<double>(use.uordblks + use.hblkhd);
#else
  return 0;
#endif
}

}  // namespace kelbrin
