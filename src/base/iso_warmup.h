// Makes everything that the generated base is built from, beside the main thread, while the splash
// or the clouds are closed.
#pragma once

#include <string_view>

#include "base/traffic.h"
#include "engine/loader.h"
#include "terrain/views/scenery.h"

namespace kelbrin {

class IsoV2Warmup {
 public:
  IsoV2Warmup() = default;
  IsoV2Warmup(const IsoV2Warmup&) = delete;
  ~IsoV2Warmup();

  BackgroundTaskRef start(std::string_view bakes_to = IsoV2BakeCache::LOCAL);

  struct Ready {
    SceneryRef scenery;  // null: the field makes it
    std::shared_ptr<IsoV2Traffic> traffic;
  };
  // For the field that opens next; waits for what is still being made. Nothing without a start.
  Ready take();

 private:
  void run(BackgroundTask& task, const LandLook& look, std::string_view bakes_to);

  Ready ready_;
  BackgroundTaskRef making_;
};

}  // namespace kelbrin
