#include "terrain/lake_field.h"

#include "core/files.h"
#include "core/json_file.h"
#include "terrain/grid_water.h"
#include "terrain/terrain.h"

namespace kelbrin::IsoV2LakeField {

bool has_field() {
  return packaged_files().exists(PICTURE);
}

CellRect field_rect() {
  constexpr int LAND = 4;  // cells round the water
  const Dict meta = read_json_dict(packaged_files(), META).value_or(Dict{});
  const List origin = meta.list("origin"), size = meta.list("size");
  const Cell from = Cell::of({origin[0].num(), origin[1].num()}),
             extent = Cell::of({size[0].num(), size[1].num()});
  const Cell water = IsoV2GridWater::origin(), squares = IsoV2GridWater::layer().size();
  const CellRect stored{from.x, from.y, extent.x, extent.y},
      wet{water.x, water.y, 2 * squares.x, 2 * squares.y};
  const CellRect world{0, 0, IsoV2Terrain::SIZE.x, IsoV2Terrain::SIZE.y};
  return (stored.empty() ? wet.grown(LAND) : stored).clipped(world);
}

}  // namespace kelbrin::IsoV2LakeField
