#include "terrain/layout.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "game/catalogue/buildings.h"
#include "painted_plots.h"
#include "terrain/cell_grid.h"
#include "terrain/placement.h"

namespace kelbrin {

namespace {

using Zone = IsoV2Layout::Zone;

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
// Every building has a place, also on the painted map.
static_assert(std::ranges::all_of(Buildings::SLOTS, [](const BuildingSlot& slot) {
  return std::ranges::find(SLOTS, slot.id, &SlotPlace::slot) != std::end(SLOTS) &&
         std::ranges::find(PAINTED_PLOTS, slot.id) != std::end(PAINTED_PLOTS);
}));
constexpr CellRect ROADS[] = {{72, 0, 2, 63}, {77, 70, 83, 2}, {74, 72, 2, 88}, {0, 66, 68, 2}};
constexpr CellRect PLAZAS[] = {{68, 63, 9, 9}};
constexpr OreField ORE[] = {{{46, 75}, 4.4}, {{49, 79}, 2.4}};
constexpr OreField OIL[] = {{{95, 76}, 3.6}, {{92, 78}, 2.0}};
constexpr IsoV2Layout::LayoutRock ROCKS[] = {{{102, 53}, 0}, {{101, 84}, 4}, {{43, 58}, 5},
                                             {{88, 97}, 0},  {{114, 74}, 2}, {{63, 98}, 7},
                                             {{58, 90}, 5}};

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
constexpr IsoV2Layout::Grove GROVES[] = {
    {{54, 46}, 6, 0.8},   {{98, 48}, 7, 0.8},    {{112, 80}, 5, 0.72},  {{52, 100}, 7, 0.75},
    {{62, 112}, 6, 0.75}, {{46, 112}, 5, 0.7},   {{84, 112}, 4.5, 0.7}, {{114, 112}, 4.5, 0.7},
    {{116, 56}, 4, 0.7},  {{61, 87}, 3.4, 0.55}, {{86, 57}, 3.2, 0.5},  {{86, 83}, 3.4, 0.5},
    {{61, 51}, 3, 0.5},   {{110, 48}, 9, 0.85},  {{48, 106}, 8, 0.85},  {{63, 113}, 6, 0.8},
    {{46, 46}, 6, 0.8},   {{113, 87}, 6, 0.75},  {{80, 112}, 6, 0.75},  {{106, 114}, 5, 0.75},
    {{70, 104}, 4, 0.7},
};

double blob_distance(Vec2 point, std::span<const OreField> discs, double wobble) {
  double distance = INFINITE;
  for (const OreField& disc : discs) {
    const double to_disc = point.distance(disc.centre) - disc.radius;
    distance = std::isinf(distance) ? to_disc : IsoV2Layout::smin(distance, to_disc, BLEND);
  }
  const auto [x, y] = point;
  return distance + wobble * std::sin(0.83 * x + 0.37 * y) +
         0.7 * wobble * std::sin(0.71 * y - 0.29 * x + 0.9);
}

double least_distance(Vec2 point, std::span<const CellRect> boxes) {
  double least = INFINITE;
  for (const CellRect& box : boxes)
    least = std::min(least, IsoV2Layout::box_distance(point, box.real()));
  return least;
}

}  // namespace

IsoV2Layout::IsoV2Layout(const IsoV2CellMap& painted)
    : places_(painted.slots()), ore_(painted.ore()) {
  list_buildings();
}

// Each kind of thing stands where those before it have left room.
IsoV2Layout::IsoV2Layout(const IsoV2MapData& map, const IsoV2GridWater& water,
                         const IsoV2GridPlateau& plateau)
    : from_cells_(map.from_cells()), built_in_(!from_cells_) {
  place_plots(map);
  list_buildings();
  lay_ground(map);
  lay_rocks(map);
  const Placement placement(map, water, plateau, *this);
  decor_ = placement.decor();
  trees_ = placement.trees();
  shore_ = placement.shore();
}

// ── Plots ────────────────────────────────────────────────────────────────────────────────────────

void IsoV2Layout::place_plots(const IsoV2MapData& map) {
  if (built_in_) {
    for (const SlotPlace& place : SLOTS) places_.emplace(place.slot, place.cell);
    return;
  }
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    const std::optional<Cell> cell = map.slot(slot.id);
    if (!cell) continue;
    // A plot that would stand out of the map is none.
    const Cell last = *cell + slot_size(slot.id) + Cell{-1, -1};
    const bool inside = GENERATED_WORLD.contains(*cell) && GENERATED_WORLD.contains(last);
    if (inside) places_.emplace(slot.id, *cell);
  }
}

void IsoV2Layout::list_buildings() {
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    buildings_.push_back({slot.id, slot.type, slot_rect(slot.id)});
  }
}

Cell IsoV2Layout::slot_size(std::string_view slot) {
  const auto [width, height] = Buildings::size_of(Buildings::type_of(slot));
  return {width, height};
}

CellRect IsoV2Layout::slot_rect(std::string_view slot) const {
  const auto place = places_.find(slot);
  const Cell at = place == places_.end() ? Cell{} : place->second, size = slot_size(slot);
  return {at.x, at.y, size.x, size.y};
}

std::vector<CellRect> IsoV2Layout::pad_rects(const BuiltSlots& built) const {
  std::vector<CellRect> pads;
  for (const LayoutBuilding& building : buildings_) {
    if (slot_active(building.slot, built)) pads.push_back(building.footprint);
  }
  return pads;
}

// ── Ground ───────────────────────────────────────────────────────────────────────────────────────

void IsoV2Layout::lay_ground(const IsoV2MapData& map) {
  if (const GridLayer* forest = map.grid("forest")) forest_ = *forest;
  if (built_in_) {
    ore_.assign(std::begin(ORE), std::end(ORE));
    roads_.assign(std::begin(ROADS), std::end(ROADS));
    return;
  }
  for (const auto& [cell, name, numbers, flag] : map.list("roads")) {
    const Cell size = Cell::of(numbers);
    const CellRect road = CellRect{cell.x, cell.y, size.x, size.y}.clipped(GENERATED_WORLD);
    if (!road.empty()) roads_.push_back(road);
  }
}

void IsoV2Layout::lay_rocks(const IsoV2MapData& map) {
  constexpr double VARIANTS = 1000;
  if (map.has("rocks")) {
    for (const IsoV2MapData::Row& row : map.list("rocks")) {
      const double variant = std::trunc(row.numbers.x);
      const int among = int(variant - VARIANTS * std::floor(variant / VARIANTS));
      if (GENERATED_WORLD.contains(row.cell)) rocks_.push_back({row.cell, among});
    }
  } else if (from_cells_) {
    for (const Cell cell : map.marks('s')) rocks_.push_back({cell, int(hash01(cell, 5) * 8)});
  } else {
    rocks_.assign(std::begin(ROCKS), std::end(ROCKS));
  }
  if (!from_cells_) return;
  for (const Cell cell : map.marks('S')) big_rocks_.push_back({cell, int(hash01(cell, 9) * 6)});
}

std::vector<IsoV2Layout::DrillSpot> IsoV2Layout::drill_cells() const {
  if (ore_.empty()) return {};
  const Vec2 corner = ore_.front().centre - Vec2{1, 1};
  return {{{int(std::round(corner.x)), int(std::round(corner.y))}, "drill_gold_f0"}};
}

std::span<const CellRect> IsoV2Layout::plazas() const {
  return built_in_ ? PLAZAS : std::span<const CellRect>();
}

std::span<const IsoV2Layout::Grove> IsoV2Layout::groves() const {
  return built_in_ ? GROVES : std::span<const Grove>();
}

bool IsoV2Layout::forest_cell(Cell cell) const {
  return forest_.at({cell.x - forest_.origin.x, cell.y - forest_.origin.y}) == 'f';
}

// ── Distances ────────────────────────────────────────────────────────────────────────────────────

double IsoV2Layout::ore_distance(Vec2 point) const {
  return blob_distance(point, ore_, 0.45);
}

double IsoV2Layout::oil_distance(Vec2 point) const {
  return built_in_ ? blob_distance(point, OIL, 0.3) : INFINITE;
}

double IsoV2Layout::road_distance(Vec2 point) const {
  return least_distance(point, roads_);
}

double IsoV2Layout::paved_distance(Vec2 point) const {
  return std::min(road_distance(point) - SIDEWALK, least_distance(point, plazas()));
}

double IsoV2Layout::pad_distance(Vec2 point, std::span<const CellRect> pads) {
  return least_distance(point, pads) - PAD;
}

double IsoV2Layout::slot_distance(Vec2 point) const {
  double least = INFINITE;
  for (const LayoutBuilding& building : buildings_) {
    least = std::min(least, box_distance(point, building.footprint.real()));
  }
  return least - PAD;
}

double IsoV2Layout::zone_distance(Vec2 point, Zone zone) const {
  double least = INFINITE;
  if (!built_in_) return least;
  for (const ZoneArea& area : ZONES) {
    if (area.zone != zone) continue;
    const Vec2 q{(point.x - area.centre.x) / area.half.x, (point.y - area.centre.y) / area.half.y};
    least = std::min(least, (q.length() - 1) * std::min(area.half.x, area.half.y));
  }
  const auto [x, y] = point;
  return least + 0.6 * std::sin(0.53 * x + 0.41 * y) + 0.45 * std::sin(0.67 * y - 0.37 * x + 2.1);
}

IsoV2Layout::Zone IsoV2Layout::zone_at(Vec2 point) const {
  for (const Zone zone : {Zone::GRAVEL, Zone::MEADOW}) {
    if (zone_distance(point, zone) < 0) return zone;
  }
  return Zone::NONE;
}

double IsoV2Layout::smin(double a, double b, double k) {
  const double h = clamp01(0.5 + 0.5 * (b - a) / k);
  return b + (a - b) * h - k * h * (1 - h);
}

double IsoV2Layout::box_distance(Vec2 point, const Rect& box) {
  const Vec2 from = point - box.centre();
  const Vec2 q{std::abs(from.x) - box.w / 2, std::abs(from.y) - box.h / 2};
  return Vec2{std::max(q.x, 0.0), std::max(q.y, 0.0)}.length() + std::min(std::max(q.x, q.y), 0.0);
}

}  // namespace kelbrin
