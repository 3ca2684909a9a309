#include "terrain/terrain.h"

#include "core/projection.h"
#include "terrain/bridge.h"
#include "terrain/grid_plateau.h"
#include "terrain/grid_water.h"

namespace kelbrin::IsoV2Terrain {

namespace {

constexpr double WATER_MARGIN = 0.45;  // cells that ground units keep from the water

const IsoV2CellMap* painted = nullptr;
int changes = 0;

}  // namespace

void use_old_world(bool on) {
  const IsoV2CellMap* wanted = on ? nullptr : &IsoV2CellMap::base();
  if (wanted == painted) return;
  painted = wanted;
  changed();
}

const IsoV2CellMap* cell_map() {
  return painted;
}

int version() {
  return changes;
}

void changed() {
  ++changes;
}

Cell size() {
  return painted ? painted->size() : SIZE;
}

bool contains(Cell cell) {
  const Cell end = size();
  return cell.x >= 0 && cell.y >= 0 && cell.x < end.x && cell.y < end.y;
}

Rect frame_rect() {
  const Vec2 corner = IsoV2Math::project({0, SIZE.y / 2.0});
  const Vec2 size = IsoV2Math::HALF_CELL * Vec2{double(SIZE.x), double(SIZE.y)};
  return {corner.x, corner.y, size.x, size.y};
}

bool in_water(Vec2 point) {
  if (painted) return painted->type_of(Cell::of(point)) == 'w';
  return IsoV2GridWater::layer().under(point) == 'W';
}

double height_at(Vec2 point) {
  if (painted) return 0;
  const double deck = IsoV2Bridge::height(point);
  return deck >= 0 ? deck : IsoV2GridPlateau::height(point);
}

bool walkable(Vec2 point, bool ground_unit) {
  const Cell cell = Cell::of(point);
  if (!ground_unit || !contains(cell)) return contains(cell);
  if (painted) return painted->open(cell);
  return IsoV2Bridge::on(cell) || IsoV2GridWater::water_depth(point) < -WATER_MARGIN;
}

}  // namespace kelbrin::IsoV2Terrain
