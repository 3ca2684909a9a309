// Pictures that tell the ground's shader how near every point lies to roads, pads, ore, woods …
#pragma once

#include "draw/pixels.h"
#include "terrain/cell_grid.h"
#include "terrain/layout.h"

namespace kelbrin {

class IsoV2BakeCache;
class IsoV2Terrain;

// Those that do not change with the game.
struct LandMaps {
  static constexpr int TEXELS = GENERATED_WORLD.w + 1;  // one for each corner of a cell
  static constexpr double EDGE_RANGE = 3;  // cells on both sides of an edge that they tell

  LandMaps(const IsoV2Terrain& terrain, const IsoV2BakeCache& bakes);
  Pixels lines;  // roads, paving, tracks
  Pixels zones;  // gravel, meadow, forest

  // Ore, oil and the pads of plots that are built on.
  static Pixels sites(const IsoV2Terrain& terrain, const IsoV2BakeCache& bakes,
                      const IsoV2Layout::BuiltSlots& built);
  // Cells to the next wood, negative inside.
  static double forest_distance(const IsoV2Layout& layout, Vec2 point);
};

}  // namespace kelbrin
