// Water of the generated base world, in squares of 2 × 2 cells, and how far the shore is.
#pragma once

#include <string>
#include <vector>

#include "terrain/map_data.h"

namespace kelbrin::IsoV2GridWater {

// Squares round a point that are searched for the shore: depths end at twice that.
inline constexpr int REACH = 3;

const GridLayer& layer();
inline Cell origin() {
  return layer().origin;
}
inline const std::vector<std::string>& mask() {
  return layer().mask;
}
inline bool is_water_cell(Cell square) {
  return layer().at(square) == 'W';
}
inline Cell cell_of(Vec2 point) {
  return layer().square_at(point);
}
inline Cell corner_point(Cell corner) {
  return layer().corner(corner);
}
// Cells to the shore: above 0 in water, below 0 on land, at most 6 either way.
double water_depth(Vec2 point);

// A corner of the lattice that touches water, with the squares around it that are water: "t" above
// it on the screen, "r" to the right, "b" below, "l" to the left, in this order.
struct ShoreCorner {
  Cell corner;
  std::string quarters;
};
// Row by row.
std::vector<ShoreCorner> corners();

}  // namespace kelbrin::IsoV2GridWater
