#include "fields/terrain.h"

#include "fields/layout.h"

namespace kelbrin::IsoV2Terrain {

namespace {
const IsoV2CellMap* painted = nullptr;
}

void use_old_world(bool on) {
  const IsoV2CellMap* wanted = on ? nullptr : &IsoV2CellMap::base();
  if (wanted == painted) return;
  painted = wanted;
  IsoV2Layout::reset_buildings();
}

const IsoV2CellMap* cell_map() {
  return painted;
}

Cell size() {
  return painted ? painted->size() : SIZE;
}

bool contains(Cell cell) {
  const Cell end = size();
  return cell.x >= 0 && cell.y >= 0 && cell.x < end.x && cell.y < end.y;
}

bool in_water(Vec2 point) {
  return painted && painted->type_of(Cell::of(point)) == 'w';
}

double height_at(Vec2) {
  return 0;
}

bool walkable(Vec2 point, bool ground_unit) {
  const Cell cell = Cell::of(point);
  return painted && ground_unit ? painted->open(cell) : contains(cell);
}

}  // namespace kelbrin::IsoV2Terrain
