// A colour as content, looks and drawing hold it: straight alpha, not limited to 0…1.
#pragma once

namespace kelbrin {

struct Color {
  float r = 1, g = 1, b = 1, a = 1;
  bool operator==(const Color&) const = default;
};

}  // namespace kelbrin
