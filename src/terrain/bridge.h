// Bridges of the generated base world, in squares of 2 × 2 cells.
#pragma once

#include <vector>

#include "terrain/map_data.h"

namespace kelbrin {

class IsoV2GridPlateau;
class IsoV2GridWater;

class IsoV2Bridge {
 public:
  IsoV2Bridge() = default;  // none
  IsoV2Bridge(const IsoV2MapData& map, const IsoV2GridWater& water,
              const IsoV2GridPlateau& plateau);

  bool any() const { return !layer_.mask.empty(); }
  bool is_bridge(Cell square) const { return layer_.at(square) == 'B'; }
  Cell cell_of(Vec2 point) const { return layer_.square_at(point); }
  Cell corner(Cell square) const { return layer_.corner(square); }
  // Is the middle of a cell of the map on a bridge?
  bool on(Cell cell) const { return is_bridge(cell_of(cell.centre())); }
  // All squares of bridges, row by row.
  std::vector<Cell> cells() const;
  bool over_water(Cell square) const { return water_.under(layer_.centre(square)) == 'W'; }

  // Height of the deck in levels: the whole of a bridge lies as high as the highest ground that it
  // meets. 0 beside bridges.
  double deck(Cell square) const { return is_bridge(square) ? decks_[index(square)] : 0; }
  // The same under a point of the map, -1 beside bridges.
  double height(Vec2 point) const {
    const Cell square = cell_of(point);
    return is_bridge(square) ? decks_[index(square)] : -1;
  }
  // Along which axis the bridge runs: {1, 0} or {0, 1}.
  Cell span(Cell square) const;

 private:
  size_t index(Cell square) const { return size_t(square.y) * width_ + size_t(square.x); }
  void find_decks(const IsoV2GridPlateau& plateau);

  GridLayer layer_, water_;
  size_t width_ = 0;           // of the layer's longest row
  std::vector<double> decks_;  // heights, for all squares of the layer
};

}  // namespace kelbrin
