// Bridges of the generated base world, in squares of 2 × 2 cells.
#pragma once

#include <vector>

#include "terrain/map_data.h"

namespace kelbrin::IsoV2Bridge {

bool any();
bool is_bridge(Cell square);
Cell cell_of(Vec2 point);
Cell corner(Cell square);
// Is the middle of a cell of the map on a bridge?
bool on(Cell cell);
// All squares of bridges, row by row.
std::vector<Cell> cells();
bool over_water(Cell square);

// Height of the deck in levels: the whole of a bridge lies as high as the highest ground that it
// meets. 0 beside bridges.
double deck(Cell square);
// The same under a point of the map, -1 beside bridges.
double height(Vec2 point);
// Along which axis the bridge runs: {1, 0} or {0, 1}.
Cell span(Cell square);

}  // namespace kelbrin::IsoV2Bridge
