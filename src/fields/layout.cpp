#include "fields/layout.h"

#include <cmath>
#include <limits>

#include "fields/terrain.h"
#include "game/catalogue/buildings.h"

namespace kelbrin::IsoV2Layout {

std::set<std::string, std::less<>> built_slots;
bool pads_follow_game = false;

namespace {

std::vector<LayoutBuilding> known_buildings;

constexpr double BLEND = 2;  // cells over which neighbouring ore fields flow together
constexpr double WOBBLE = 0.45;

}  // namespace

bool on_map(std::string_view slot) {
  const IsoV2CellMap* map = IsoV2Terrain::cell_map();
  return map && map->slots().contains(slot);
}

bool slot_active(std::string_view slot) {
  return on_map(slot) && (!pads_follow_game || built_slots.contains(slot));
}

Cell slot_size(std::string_view slot) {
  const auto [width, height] = Buildings::size_of(Buildings::type_of(slot));
  return {width, height};
}

CellRect slot_rect(std::string_view slot) {
  const Cell size = slot_size(slot);
  Cell at;
  if (const IsoV2CellMap* map = IsoV2Terrain::cell_map()) {
    if (const auto found = map->slots().find(slot); found != map->slots().end()) at = found->second;
  }
  return {at.x, at.y, size.x, size.y};
}

const std::vector<LayoutBuilding>& buildings() {
  if (known_buildings.empty()) {
    for (const BuildingSlot& slot : Buildings::SLOTS) {
      known_buildings.push_back({slot.id, slot.type, slot_rect(slot.id)});
    }
  }
  return known_buildings;
}

void reset_buildings() {
  known_buildings.clear();
}

const std::vector<OreField>& ore() {
  static const std::vector<OreField> none;
  const IsoV2CellMap* map = IsoV2Terrain::cell_map();
  return map ? map->ore() : none;
}

double ore_distance(Vec2 point) {
  double distance = std::numeric_limits<double>::infinity();
  for (const OreField& field : ore()) {
    const double to_field = point.distance(field.centre) - field.radius;
    distance = std::isinf(distance) ? to_field : smin(distance, to_field, BLEND);
  }
  const auto [x, y] = point;
  return distance + WOBBLE * std::sin(0.83 * x + 0.37 * y) +
         0.7 * WOBBLE * std::sin(0.71 * y - 0.29 * x + 0.9);
}

std::vector<DrillSpot> drill_cells() {
  if (ore().empty()) return {};
  const Vec2 corner = ore().front().centre - Vec2{1, 1};
  return {{{int(std::round(corner.x)), int(std::round(corner.y))}, "drill_gold_f0"}};
}

double hash01(Cell cell, int64_t salt) {
  int64_t h = wrap_mul(cell.x, 73856093) ^ wrap_mul(cell.y, 19349663) ^ wrap_mul(salt, 83492791);
  h = wrap_mul(h ^ (h >> 13), 1274126177);
  const auto size = static_cast<uint64_t>(wrap_abs(h ^ (h >> 16)));
  return double(size % 100003) / 100003;
}

double smin(double a, double b, double k) {
  const double h = clamp01(0.5 + 0.5 * (b - a) / k);
  return b + (a - b) * h - k * h * (1 - h);
}

}  // namespace kelbrin::IsoV2Layout
