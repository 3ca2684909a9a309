// The ground under a base: how high it is, whether it is water, who may stand there, and all that
// lies on it. It is made at once, of the painted map or of a map file, and never changes: whoever
// holds it may read it on any thread. Another map, or another look of the cliffs, is another
// ground.
#pragma once

#include <memory>

#include "terrain/bridge.h"
#include "terrain/cell_map.h"
#include "terrain/grid_plateau.h"
#include "terrain/grid_water.h"
#include "terrain/layout.h"
#include "terrain/map_data.h"

namespace kelbrin {

class IsoV2Terrain;
using TerrainRef = std::shared_ptr<const IsoV2Terrain>;

class IsoV2Terrain {
 public:
  static constexpr Cell SIZE{GENERATED_WORLD.w, GENERATED_WORLD.h};  // of the generated world

  // The painted map is flat and has neither plateaus nor bridges.
  explicit IsoV2Terrain(const IsoV2CellMap& painted);
  // The generated world.
  explicit IsoV2Terrain(IsoV2MapData map, const IsoV2Cubes::Look& look = {});
  IsoV2Terrain(const IsoV2Terrain&) = delete;

  // Those that are packaged.
  static TerrainRef painted();
  static TerrainRef generated(const IsoV2Cubes::Look& look = {});

  const IsoV2CellMap* const cell_map = nullptr;  // null for the generated world
  // What the ground consists of. Each part is made of those before it.
  const IsoV2Cubes::Look look;
  const IsoV2MapData map;
  const IsoV2GridWater water;
  const IsoV2GridPlateau plateau;
  const IsoV2Bridge bridge;
  const IsoV2Layout layout;

  Cell size() const { return cell_map ? cell_map->size() : SIZE; }
  bool contains(Cell cell) const {
    const Cell end = size();
    return cell.x >= 0 && cell.y >= 0 && cell.x < end.x && cell.y < end.y;
  }
  // The largest upright rectangle of the screen inside the generated world.
  static Rect frame_rect();

  bool in_water(Vec2 point) const {
    return cell_map ? cell_map->type_of(Cell::of(point)) == 'w' : water.under(point);
  }
  bool is_water(Cell cell) const { return in_water(cell.centre()); }
  // Does water fall over the cell?
  bool fall_cell(Cell cell) const;
  // In levels: of a bridge's deck, else of the plateau there.
  double height_at(Vec2 point) const {
    const double deck = bridge.height(point);
    return deck >= 0 ? deck : plateau.height(point);
  }
  // Cliffs do not count here: they close cells of their own. Flying units may be anywhere on the
  // map.
  bool walkable(Vec2 point, bool ground_unit = true) const;
};

}  // namespace kelbrin
