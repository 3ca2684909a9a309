// The land of the relief world as its shaders need it: where water, light, rock and woods lie.
#pragma once

#include <string_view>

#include "draw/pixels.h"
#include "world/land_grid.h"

namespace kelbrin {

class WorldRelief;

class ReliefLand {
 public:
  static constexpr std::string_view PICTURE = "land";

  explicit ReliefLand(const WorldRelief& relief);

  // Cells to the nearest shore, positive in water; 3 at most, each way.
  double shore(Vec2 point) const { return shores_.at(point); }
  // Red: way to the shore, 3 cells each way; green: light from 0.4 to 1.6, level ground has 1;
  // blue: rock; opacity: woods, which end at 0.5. A texel for each value of a LandGrid.
  const Pixels& map() const { return map_; }

 private:
  Pixels map_;
  LandGrid shores_;
};

}  // namespace kelbrin
