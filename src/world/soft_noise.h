// Smooth values from 0 to 1 over the world map, from fixed hashes.
#pragma once

#include <vector>

#include "core/hashes.h"
#include "world/land_grid.h"

namespace kelbrin {

class SoftNoise {
 public:
  // With spots of so many cells.
  SoftNoise(double cells, int salt) : cells_(cells), side_(int(WorldMap::SIZE / cells) + 3) {
    spots_.reserve(size_t(side_) * size_t(side_));
    for (int y = 0; y < side_; ++y) {
      for (int x = 0; x < side_; ++x) spots_.push_back(float(hash01(x, y, salt)));
    }
  }
  double at(Vec2 point) const {
    const Vec2 place = point / cells_;
    const int x = std::clamp(int(place.x), 0, side_ - 2),
              y = std::clamp(int(place.y), 0, side_ - 2);
    const double right = soft_step(clamp01(place.x - x)), down = soft_step(clamp01(place.y - y));
    const float* above = &spots_[size_t(y) * size_t(side_) + size_t(x)];
    const float* below = above + side_;
    return lerp(lerp(above[0], above[1], right), lerp(below[0], below[1], right), down);
  }

 private:
  double cells_;
  int side_;
  std::vector<float> spots_;
};

}  // namespace kelbrin
