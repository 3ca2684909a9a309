// Grounds that tests make themselves.
#pragma once

#include <string>
#include <vector>

#include "terrain/terrain.h"

namespace kelbrin {

inline TerrainRef ground_of(const View<>& map) {
  return std::make_shared<const IsoV2Terrain>(IsoV2MapData(map));
}

inline Value layer(Cell origin, const std::vector<std::string>& rows) {
  List mask;
  for (const std::string& row : rows) mask.add(row);
  return Dict{{"origin", List{origin.x, origin.y}}, {"mask", mask}};
}

}  // namespace kelbrin
