// Water of the generated base world, in squares of 2 × 2 cells, and how far the shore is.
#pragma once

#include <string>
#include <vector>

#include "terrain/map_data.h"

namespace kelbrin {

class IsoV2GridWater {
 public:
  // Squares round a point that are searched for the shore: depths end at twice that.
  static constexpr int REACH = 3;

  IsoV2GridWater() = default;  // dry land
  explicit IsoV2GridWater(const IsoV2MapData& map);

  const GridLayer& layer() const { return layer_; }
  Cell origin() const { return layer_.origin; }
  const std::vector<std::string>& mask() const { return layer_.mask; }
  bool is_water_cell(Cell square) const { return layer_.at(square) == 'W'; }
  bool under(Vec2 point) const { return layer_.under(point) == 'W'; }
  Cell cell_of(Vec2 point) const { return layer_.square_at(point); }
  Cell corner_point(Cell corner) const { return layer_.corner(corner); }
  // Cells to the shore: above 0 in water, below 0 on land, at most 6 either way.
  double water_depth(Vec2 point) const;

  // A corner of the lattice that touches water, with the squares around it that are water: "t"
  // above it on the screen, "r" to the right, "b" below, "l" to the left, in this order.
  struct ShoreCorner {
    Cell corner;
    std::string quarters;
  };
  // Row by row.
  std::vector<ShoreCorner> corners() const;

 private:
  GridLayer layer_;
};

}  // namespace kelbrin
