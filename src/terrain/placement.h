// Where the small things of the generated base world stand: trees, what grows and lies along the
// shore, and what people have left about. Fixed numbers of the cells decide, so a map always looks
// the same; a map file can also list each kind itself.
#pragma once

#include <string>
#include <vector>

#include "core/geometry.h"

namespace kelbrin::IsoV2Layout {

inline constexpr int PYLON_ROW = 67;  // of cells: the power line runs along it

struct LayoutTree {
  Cell cell;
  int variant = 0;  // 0 to 999
  std::string sprite;
  std::vector<Cell> cells;  // that it stands on
};

struct ShoreProp {
  std::string sprite;
  Cell cell;
  bool wet = false;  // a rock in the water: the lake gets an island there
};

struct LayoutDecor {
  std::string sprite;
  Cell cell;
  bool blocks = true;  // closes its cells to vehicles
};

const std::vector<LayoutTree>& trees();
const std::vector<ShoreProp>& shore_props();
// None on the painted map.
const std::vector<LayoutDecor>& decor();

// The cells that a picture covers when it stands on a cell.
std::vector<Cell> footprint_cells(Cell cell, std::string_view sprite);

}  // namespace kelbrin::IsoV2Layout
