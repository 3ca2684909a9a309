// Smooth gradient noise.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "core/geometry.h"

namespace kelbrin {

class GradientNoise {
 public:
  explicit GradientNoise(uint64_t seed = 1);
  // From -1 to 1, with features about one unit wide.
  double at(double x, double y) const { return at(x, y, 256); }
  // The same, repeating after a whole number of units.
  double at(double x, double y, int period) const;
  // Layers of doubled frequency and halved strength, still from -1 to 1.
  double octaves(double x, double y, int count, int period = 256) const;

 private:
  std::array<uint8_t, 256> order_;
  std::array<Vec2, 256> slopes_;
};

// One byte a pixel, seamless at its edges, stretched to the full range. The frequency is features a
// pixel.
std::vector<uint8_t> seamless_noise(int size, double frequency, int octaves, uint64_t seed = 1);

}  // namespace kelbrin
