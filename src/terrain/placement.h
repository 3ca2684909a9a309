// Finds places for the small things of the generated base world while its layout is being made:
// trees, what grows and lies along the shore, and what people have left about. Fixed numbers of the
// cells decide, so a map always looks the same; a map file can also list each kind itself.
#pragma once

#include <vector>

#include "terrain/layout.h"

namespace kelbrin {

class Placement {
 public:
  // Of the layout, what is laid already counts.
  Placement(const IsoV2MapData& map, const IsoV2GridWater& water, const IsoV2GridPlateau& plateau,
            const IsoV2Layout& layout)
      : map_(map), water_(water), plateau_(plateau), layout_(layout) {}

  std::vector<IsoV2Layout::LayoutDecor> decor() const;
  // These two keep clear of the decor.
  std::vector<IsoV2Layout::LayoutTree> trees() const;
  std::vector<IsoV2Layout::ShoreProp> shore() const;

 private:
  class Shore;
  bool decor_ground(Cell cell, bool on_sidewalk) const;
  void add_lamps(const CellRect& road, const auto& put) const;
  bool tree_ground(Cell cell) const;
  double tree_chance(Cell cell, bool marked) const;

  const IsoV2MapData& map_;
  const IsoV2GridWater& water_;
  const IsoV2GridPlateau& plateau_;
  const IsoV2Layout& layout_;
};

}  // namespace kelbrin
