// Questions about the ground under the base. The painted map answers them while its field is
// shown; otherwise the ground is a dry plain.
#pragma once

#include "fields/cell_map.h"

namespace kelbrin::IsoV2Terrain {

inline constexpr Cell SIZE{160, 160};  // without the painted map

// True drops the painted map, false takes it.
void use_old_world(bool on);
// The painted map while it is in use, else null.
const IsoV2CellMap* cell_map();

Cell size();
bool contains(Cell cell);
bool in_water(Vec2 point);
inline bool is_water(Cell cell) {
  return in_water(cell.centre());
}
// In levels.
double height_at(Vec2 point);
// Flying units may be anywhere on the map.
bool walkable(Vec2 point, bool ground_unit = true);

}  // namespace kelbrin::IsoV2Terrain
