// Values all over the world map, several for each cell: what the land's picture is worked out from.
#pragma once

#include <algorithm>
#include <vector>

#include "core/geometry.h"
#include "game/rules/world_map.h"

namespace kelbrin {

class LandGrid {
 public:
  static constexpr int STEPS = 4;  // values a cell
  static constexpr int SIDE = WorldMap::SIZE * STEPS + 1;

  explicit LandGrid(std::vector<float> values = std::vector<float>(size_t(SIDE) * SIDE))
      : values_(std::move(values)) {}

  float& operator()(int x, int y) { return values_[size_t(y) * SIDE + x]; }
  float operator()(int x, int y) const { return values_[size_t(y) * SIDE + x]; }
  // Beyond its edge it goes on as there.
  float near(int x, int y) const {
    return (*this)(std::clamp(x, 0, SIDE - 1), std::clamp(y, 0, SIDE - 1));
  }
  // Between the values around a map point.
  double at(Vec2 point) const {
    const Vec2 place = point * STEPS;
    const int x = int(std::floor(place.x)), y = int(std::floor(place.y));
    const double right = place.x - x, down = place.y - y;
    return lerp(lerp(near(x, y), near(x + 1, y), right),
                lerp(near(x, y + 1), near(x + 1, y + 1), right), down);
  }
  static Vec2 point(int x, int y) { return Vec2{double(x), double(y)} / STEPS; }

  // Each value becomes the mean of those around it, up to `reach` steps away on each side.
  void soften(int reach) {
    std::vector<float> line(SIDE);
    for (const bool down : {false, true}) {
      for (int i = 0; i < SIDE; ++i) {
        const auto value = [&](int k) -> float& { return down ? (*this)(i, k) : (*this)(k, i); };
        for (int k = 0; k < SIDE; ++k) line[size_t(k)] = value(k);
        for (int k = 0; k < SIDE; ++k) {
          float sum = 0;
          for (int n = k - reach; n <= k + reach; ++n)
            sum += line[size_t(std::clamp(n, 0, SIDE - 1))];
          value(k) = sum / float(2 * reach + 1);
        }
      }
    }
  }

 private:
  std::vector<float> values_;
};

}  // namespace kelbrin
