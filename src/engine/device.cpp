// The device in use.
#include "engine/device.h"

#include <utility>

namespace kelbrin {

namespace {
Device* in_use = nullptr;
}

Device& device() {
  static Device none;
  return in_use ? *in_use : none;
}

Device* replace_device(Device* device) {
  return std::exchange(in_use, device);
}

}  // namespace kelbrin
