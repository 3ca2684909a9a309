// The device in use.
#include "engine/device.h"

#include <utility>

namespace kelbrin {

namespace {
Device* in_use = nullptr;
}

Device::KeyboardRequest::KeyboardRequest(const TextField& edited)
    : text(edited.text()),
      field(edited.view_rect()),
      kind(edited.keyboard()),
      greatest_length(edited.greatest_length()),
      selection_begin(edited.selection_begin()),
      selection_end(edited.selection_end()) {}

Device& device() {
  static Device none;
  return in_use ? *in_use : none;
}

Device* replace_device(Device* device) {
  return std::exchange(in_use, device);
}

}  // namespace kelbrin
