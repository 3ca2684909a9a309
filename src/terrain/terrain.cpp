#include "terrain/terrain.h"

#include "core/projection.h"

namespace kelbrin {

IsoV2Terrain::IsoV2Terrain(const IsoV2CellMap& painted) : cell_map(&painted), layout(painted) {}

IsoV2Terrain::IsoV2Terrain(IsoV2MapData entries, const IsoV2Cubes::Look& look)
    : look(look),
      map(std::move(entries)),
      water(map),
      plateau(map, water, look),
      bridge(map, water, plateau),
      layout(map, water, plateau) {}

TerrainRef IsoV2Terrain::painted() {
  return std::make_shared<const IsoV2Terrain>(IsoV2CellMap::base());
}

TerrainRef IsoV2Terrain::generated(const IsoV2Cubes::Look& look) {
  return std::make_shared<const IsoV2Terrain>(IsoV2MapData::read(), look);
}

Rect IsoV2Terrain::frame_rect() {
  const Vec2 corner = IsoV2Math::project({0, SIZE.y / 2.0});
  const Vec2 size = IsoV2Math::HALF_CELL * Vec2{double(SIZE.x), double(SIZE.y)};
  return {corner.x, corner.y, size.x, size.y};
}

bool IsoV2Terrain::fall_cell(Cell cell) const {
  const GridLayer* falls = map.grid("falls");
  return falls && falls->under(cell.centre()) == 'F';
}

bool IsoV2Terrain::walkable(Vec2 point, bool ground_unit) const {
  constexpr double MARGIN = 0.45;  // cells that ground units keep from the water
  const Cell cell = Cell::of(point);
  if (!ground_unit || !contains(cell)) return contains(cell);
  if (cell_map) return cell_map->open(cell);
  return bridge.on(cell) || water.water_depth(point) < -MARGIN;
}

}  // namespace kelbrin
