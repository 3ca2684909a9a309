// The pictures along the border of a plateau tier: one module of the art set for each tile that the
// border crosses, chosen by water, plants and stones, by the map's own wishes, else by the tile's
// place. Beside ramps they are bent to the sloping wall.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "terrain/map_objects.h"
#include "terrain/plateau_art.h"

namespace kelbrin::PlateauEdges {

std::vector<IsoObject> objects(const IsoV2Terrain& terrain, const IsoV2PlateauTier& tier,
                               const PlateauArtSet& art);

// Pieces over several tiles that the map file places, on the first tier only.
struct PlacedPiece {
  std::string_view name;
  Cell tile;
  const PieceArt* art;
};
std::vector<PlacedPiece> pieces(const IsoV2MapData& map, const IsoV2PlateauTier& tier,
                                const PlateauArtSet& art);

// The name of a tile under which the map file may ask for a module: "t12_7", "t12_7@2" on the
// second tier.
std::string edge_key(Cell tile, int level);

}  // namespace kelbrin::PlateauEdges
