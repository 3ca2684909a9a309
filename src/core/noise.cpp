// Gradient noise on a lattice.
#include "core/noise.h"

#include <algorithm>
#include <cmath>

#include "core/random.h"
#include "core/value.h"

namespace kelbrin {

GradientNoise::GradientNoise(uint64_t seed) {
  Random random(seed);
  for (size_t i = 0; i < 256; ++i) {
    order_[i] = static_cast<uint8_t>(i);
    slopes_[i] = Vec2::from_angle(static_cast<double>(i) * (TAU / 256));
  }
  for (size_t i = 255; i > 0; --i)
    std::swap(order_[i], order_[static_cast<size_t>(random.below(static_cast<int64_t>(i) + 1))]);
}

double GradientNoise::at(double x, double y, int period) const {
  const double left = std::floor(x), top = std::floor(y);
  const double u = x - left, v = y - top;
  const auto wrap = [period](double cell) {
    return static_cast<size_t>(modulo(to_whole(cell), period));
  };
  const auto corner = [&](double cx, double cy) {
    const uint8_t hash = order_[(order_[wrap(left + cx) & 255] + wrap(top + cy)) & 255];
    return slopes_[hash].dot({u - cx, v - cy});
  };
  const auto smooth = [](double t) { return t * t * t * (t * (t * 6 - 15) + 10); };
  const double su = smooth(u), sv = smooth(v);
  const double value =
      lerp(lerp(corner(0, 0), corner(1, 0), su), lerp(corner(0, 1), corner(1, 1), su), sv);
  return std::clamp(value * 1.41421356, -1.0, 1.0);
}

double GradientNoise::octaves(double x, double y, int count, int period) const {
  double sum = 0, strength = 1, total = 0;
  for (int i = 0; i < count; ++i) {
    sum += strength * at(x, y, period);
    total += strength;
    x *= 2, y *= 2, period *= 2, strength /= 2;
  }
  return total > 0 ? sum / total : 0;
}

std::vector<uint8_t> seamless_noise(int size, double frequency, int octaves, uint64_t seed) {
  const GradientNoise noise(seed);
  const int period = std::max(1, static_cast<int>(std::lround(size * frequency)));
  const double step = static_cast<double>(period) / size;
  std::vector<double> values;
  values.reserve(static_cast<size_t>(size) * static_cast<size_t>(size));
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x)
      values.push_back(noise.octaves(x * step, y * step, octaves, period));
  }
  const auto [low, high] = std::minmax_element(values.begin(), values.end());
  const double bottom = *low, range = std::max(*high - bottom, 1e-9);
  std::vector<uint8_t> bytes;
  bytes.reserve(values.size());
  for (const double value : values)
    bytes.push_back(static_cast<uint8_t>(std::lround((value - bottom) / range * 255)));
  return bytes;
}

}  // namespace kelbrin
