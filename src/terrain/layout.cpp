#include "terrain/layout.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

#include "game/catalogue/buildings.h"
#include "terrain/map_data.h"
#include "terrain/terrain.h"

namespace kelbrin::IsoV2Layout {

std::set<std::string, std::less<>> built_slots;
bool pads_follow_game = false;

namespace {

using IsoV2MapData::cell_of;

constexpr double INFINITE = std::numeric_limits<double>::infinity();
constexpr double BLEND = 2;     // cells over which neighbouring ore fields flow together
constexpr double SIDEWALK = 1;  // paved cells beside roads
constexpr double PAD = 0.45;    // cells of a plot's ground past its footprint

// ── The generated world ──

struct SlotPlace {
  std::string_view slot;
  Cell cell;
};
constexpr SlotPlace SLOTS[] = {
    {"hq", {70, 65}},        {"recruit", {65, 72}},    {"tesla_1", {78, 62}},
    {"tesla_2", {65, 60}},   {"lab", {59, 49}},        {"comms", {90, 57}},
    {"radar", {90, 61}},     {"command", {64, 84}},    {"barracks", {70, 85}},
    {"factory", {77, 85}},   {"depot", {70, 89}},      {"artillery", {77, 90}},
    {"hospital", {70, 94}},  {"refinery_1", {49, 61}}, {"steel_1", {68, 46}},
    {"power", {90, 65}},     {"derrick_1", {92, 74}},  {"derrick_2", {96, 74}},
    {"derrick_3", {94, 77}},
};
static_assert(std::ranges::all_of(Buildings::SLOTS, [](const BuildingSlot& slot) {
  return std::ranges::find(SLOTS, slot.id, &SlotPlace::slot) != std::end(SLOTS);
}));
constexpr CellRect ROADS[] = {{72, 0, 2, 63}, {77, 70, 83, 2}, {74, 72, 2, 88}, {0, 66, 68, 2}};
constexpr CellRect PLAZAS[] = {{68, 63, 9, 9}};
constexpr OreField ORE[] = {{{46, 75}, 4.4}, {{49, 79}, 2.4}};
constexpr OreField OIL[] = {{{95, 76}, 3.6}, {{92, 78}, 2.0}};
constexpr LayoutRock ROCKS[] = {{{102, 53}, 0}, {{101, 84}, 4}, {{43, 58}, 5}, {{88, 97}, 0},
                                {{114, 74}, 2}, {{63, 98}, 7},  {{58, 90}, 5}};

struct ZoneArea {
  Zone zone;
  Vec2 centre, half;
};
constexpr ZoneArea ZONES[] = {
    {Zone::GRAVEL, {50, 67}, {9, 8.5}}, {Zone::GRAVEL, {74, 45}, {7.5, 5.5}},
    {Zone::GRAVEL, {94, 74}, {6.5, 5}}, {Zone::GRAVEL, {75, 90}, {7.5, 7.5}},
    {Zone::MEADOW, {60, 100}, {9, 7}},  {Zone::MEADOW, {104, 60}, {8, 7}},
    {Zone::MEADOW, {86, 100}, {6, 5}},  {Zone::MEADOW, {48, 89}, {6, 5}},
};
constexpr Grove GROVES[] = {
    {{54, 46}, 6, 0.8},   {{98, 48}, 7, 0.8},    {{112, 80}, 5, 0.72},  {{52, 100}, 7, 0.75},
    {{62, 112}, 6, 0.75}, {{46, 112}, 5, 0.7},   {{84, 112}, 4.5, 0.7}, {{114, 112}, 4.5, 0.7},
    {{116, 56}, 4, 0.7},  {{61, 87}, 3.4, 0.55}, {{86, 57}, 3.2, 0.5},  {{86, 83}, 3.4, 0.5},
    {{61, 51}, 3, 0.5},   {{110, 48}, 9, 0.85},  {{48, 106}, 8, 0.85},  {{63, 113}, 6, 0.8},
    {{46, 46}, 6, 0.8},   {{113, 87}, 6, 0.75},  {{80, 112}, 6, 0.75},  {{106, 114}, 5, 0.75},
    {{70, 104}, 4, 0.7},
};

// ── What is made of the map in use ──

struct Plan {
  bool from_cells = false;
  std::vector<OreField> ore;
  std::vector<CellRect> roads;
  std::vector<LayoutRock> rocks;
};

Plan read_plan() {
  Plan plan{.from_cells = IsoV2MapData::data().view("source") == "cells"};
  const CellRect world{0, 0, IsoV2Terrain::SIZE.x, IsoV2Terrain::SIZE.y};
  if (plan.from_cells) {
    for (const Value& row : IsoV2MapData::list("roads")) {
      const Cell at = cell_of(row.list()),
                 size = Cell::of({row.list()[2].num(), row.list()[3].num()});
      const CellRect road = CellRect{at.x, at.y, size.x, size.y}.clipped(world);
      if (!road.empty()) plan.roads.push_back(road);
    }
  } else {
    plan.ore.assign(std::begin(ORE), std::end(ORE));
    plan.roads.assign(std::begin(ROADS), std::end(ROADS));
  }
  if (IsoV2MapData::has("rocks")) {
    for (const Value& row : IsoV2MapData::list("rocks")) {
      const Cell at = cell_of(row.list());
      const int variant = int(modulo(row.list()[2].whole(), 1000));
      if (world.contains(at)) plan.rocks.push_back({at, variant});
    }
  } else if (plan.from_cells) {
    for (const Cell cell : marks('s')) plan.rocks.push_back({cell, int(hash01(cell, 5) * 8)});
  } else {
    plan.rocks.assign(std::begin(ROCKS), std::end(ROCKS));
  }
  return plan;
}

const Plan& plan() {
  static IsoV2Terrain::Made<Plan> known;
  return known.get(read_plan);
}

double blob_distance(Vec2 point, std::span<const OreField> discs, double wobble) {
  double distance = INFINITE;
  for (const OreField& disc : discs) {
    const double to_disc = point.distance(disc.centre) - disc.radius;
    distance = std::isinf(distance) ? to_disc : smin(distance, to_disc, BLEND);
  }
  const auto [x, y] = point;
  return distance + wobble * std::sin(0.83 * x + 0.37 * y) +
         0.7 * wobble * std::sin(0.71 * y - 0.29 * x + 0.9);
}

double least_distance(Vec2 point, std::span<const CellRect> boxes) {
  double least = INFINITE;
  for (const CellRect& box : boxes) least = std::min(least, box_distance(point, box.real()));
  return least;
}

}  // namespace

bool from_cells() {
  return !IsoV2Terrain::cell_map() && plan().from_cells;
}

// ── Plots ────────────────────────────────────────────────────────────────────────────────────────

namespace {

std::optional<Cell> slot_cell(std::string_view slot) {
  if (const IsoV2CellMap* map = IsoV2Terrain::cell_map()) {
    const auto found = map->slots().find(slot);
    return found == map->slots().end() ? std::nullopt : std::optional(found->second);
  }
  if (from_cells()) {
    const Value& place = IsoV2MapData::data().dict("slots")[slot];
    const Cell cell = cell_of(place.list());
    // A plot that would stand out of the map is none.
    const Cell last = cell + slot_size(slot) + Cell{-1, -1};
    const bool inside = IsoV2Terrain::contains(cell) && IsoV2Terrain::contains(last);
    return inside ? std::optional(cell) : std::nullopt;
  }
  const auto* found = std::ranges::find(SLOTS, slot, &SlotPlace::slot);
  return found == std::end(SLOTS) ? std::nullopt : std::optional(found->cell);
}

}  // namespace

bool on_map(std::string_view slot) {
  return slot_cell(slot).has_value();
}

bool slot_active(std::string_view slot) {
  return on_map(slot) && (!pads_follow_game || built_slots.contains(slot));
}

Cell slot_size(std::string_view slot) {
  const auto [width, height] = Buildings::size_of(Buildings::type_of(slot));
  return {width, height};
}

CellRect slot_rect(std::string_view slot) {
  const Cell at = slot_cell(slot).value_or(Cell{}), size = slot_size(slot);
  return {at.x, at.y, size.x, size.y};
}

const std::vector<LayoutBuilding>& buildings() {
  static IsoV2Terrain::Made<std::vector<LayoutBuilding>> known;
  return known.get([] {
    std::vector<LayoutBuilding> buildings;
    for (const BuildingSlot& slot : Buildings::SLOTS) {
      buildings.push_back({slot.id, slot.type, slot_rect(slot.id)});
    }
    return buildings;
  });
}

std::vector<CellRect> pad_rects() {
  std::vector<CellRect> pads;
  for (const LayoutBuilding& building : buildings()) {
    if (slot_active(building.slot)) pads.push_back(building.footprint);
  }
  return pads;
}

// ── Ground ───────────────────────────────────────────────────────────────────────────────────────

const std::vector<OreField>& ore() {
  const IsoV2CellMap* map = IsoV2Terrain::cell_map();
  return map ? map->ore() : plan().ore;
}

std::vector<DrillSpot> drill_cells() {
  if (ore().empty()) return {};
  const Vec2 corner = ore().front().centre - Vec2{1, 1};
  return {{{int(std::round(corner.x)), int(std::round(corner.y))}, "drill_gold_f0"}};
}

const std::vector<CellRect>& roads() {
  return plan().roads;
}

std::span<const CellRect> plazas() {
  return from_cells() ? std::span<const CellRect>() : PLAZAS;
}

std::span<const Grove> groves() {
  return from_cells() ? std::span<const Grove>() : GROVES;
}

bool forest_cell(Cell cell) {
  const GridLayer* forest = IsoV2MapData::grid("forest");  // one letter a cell
  return forest && forest->at({cell.x - forest->origin.x, cell.y - forest->origin.y}) == 'f';
}

std::vector<Cell> marks(char kind) {
  std::vector<Cell> cells;
  for (const Value& row : IsoV2MapData::list("marks")) {
    const Cell cell = cell_of(row.list());
    const bool inside = cell.x >= 0 && cell.y >= 0 && cell.x < IsoV2Terrain::SIZE.x &&
                        cell.y < IsoV2Terrain::SIZE.y;
    if (inside && row.list()[2].view() == std::string_view(&kind, 1)) cells.push_back(cell);
  }
  return cells;
}

const std::vector<LayoutRock>& rocks() {
  return plan().rocks;
}

std::vector<LayoutRock> big_rocks() {
  std::vector<LayoutRock> rocks;
  if (!from_cells()) return rocks;
  for (const Cell cell : marks('S')) rocks.push_back({cell, int(hash01(cell, 9) * 6)});
  return rocks;
}

// ── Distances ────────────────────────────────────────────────────────────────────────────────────

double ore_distance(Vec2 point) {
  return blob_distance(point, ore(), 0.45);
}

double oil_distance(Vec2 point) {
  return from_cells() ? INFINITE : blob_distance(point, OIL, 0.3);
}

double road_distance(Vec2 point) {
  return least_distance(point, roads());
}

double paved_distance(Vec2 point) {
  return std::min(road_distance(point) - SIDEWALK, least_distance(point, plazas()));
}

double pad_distance(Vec2 point, std::span<const CellRect> pads) {
  return least_distance(point, pads) - PAD;
}

double slot_distance(Vec2 point) {
  double least = INFINITE;
  for (const LayoutBuilding& building : buildings()) {
    least = std::min(least, box_distance(point, building.footprint.real()));
  }
  return least - PAD;
}

double zone_distance(Vec2 point, Zone zone) {
  double least = INFINITE;
  if (from_cells()) return least;
  for (const ZoneArea& area : ZONES) {
    if (area.zone != zone) continue;
    const Vec2 q{(point.x - area.centre.x) / area.half.x, (point.y - area.centre.y) / area.half.y};
    least = std::min(least, (q.length() - 1) * std::min(area.half.x, area.half.y));
  }
  const auto [x, y] = point;
  return least + 0.6 * std::sin(0.53 * x + 0.41 * y) + 0.45 * std::sin(0.67 * y - 0.37 * x + 2.1);
}

Zone zone_at(Vec2 point) {
  for (const Zone zone : {Zone::GRAVEL, Zone::MEADOW}) {
    if (zone_distance(point, zone) < 0) return zone;
  }
  return Zone::NONE;
}

double smin(double a, double b, double k) {
  const double h = clamp01(0.5 + 0.5 * (b - a) / k);
  return b + (a - b) * h - k * h * (1 - h);
}

double box_distance(Vec2 point, const Rect& box) {
  const Vec2 from = point - box.centre();
  const Vec2 q{std::abs(from.x) - box.w / 2, std::abs(from.y) - box.h / 2};
  return Vec2{std::max(q.x, 0.0), std::max(q.y, 0.0)}.length() + std::min(std::max(q.x, q.y), 0.0);
}

}  // namespace kelbrin::IsoV2Layout
