// Makes everything that the generated base is built from, beside the main thread, while the splash
// or the clouds are closed.
#pragma once

#include "engine/loader.h"

namespace kelbrin::IsoV2Warmup {

BackgroundTaskRef start();

}  // namespace kelbrin::IsoV2Warmup
