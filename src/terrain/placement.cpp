#include "terrain/placement.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "fields/prop_art.h"
#include "terrain/cell_grid.h"
#include "terrain/grid_plateau.h"
#include "terrain/grid_water.h"
#include "terrain/lake_field.h"

namespace kelbrin {

namespace {

using LayoutDecor = IsoV2Layout::LayoutDecor;
using LayoutTree = IsoV2Layout::LayoutTree;
using ShoreProp = IsoV2Layout::ShoreProp;
constexpr auto& roll = IsoV2Layout::hash01;
constexpr auto& footprint_cells = IsoV2Layout::footprint_cells;
constexpr CellRect WORLD = GENERATED_WORLD;
constexpr double BEACH = 1.8;  // dry cells along the water

struct Placed {
  std::string_view sprite;
  Cell cell;
};
constexpr Placed DECOR[] = {
    {"flag", {67, 62}},
    {"flag", {76, 62}},
    {"sandbags_y", {70, 62}},
    {"hedgehog", {70, 51}},
    {"hedgehog", {77, 51}},
    {"hedgehog", {88, 67}},
    {"hedgehog", {89, 73}},
    {"hedgehog", {72, 82}},
    {"hedgehog", {78, 82}},
    {"hedgehog", {55, 73}},
    {"truck_y", {68, 87}},
    {"truck_y", {67, 91}},
    {"container_olive_x", {82, 86}},
    {"container_olive_y", {82, 91}},
    {"crates_0", {68, 98}},
    {"crates_1", {78, 95}},
    {"barrels_1", {81, 94}},
    {"barrels_0", {55, 60}},
    {"container_red_x", {43, 59}},
    {"barrels_1", {49, 71}},
    {"container_blue_y", {66, 41}},
    {"container_red_y", {66, 46}},
    {"container_blue_x", {77, 41}},
    {"crates_0", {80, 47}},
    {"barrels_0", {99, 74}},
    {"barrels_1", {89, 76}},
    {"truck_x", {94, 66}},
};
constexpr int PYLONS[] = {96, 101, 106, 111, 116};  // columns
struct Fence {
  std::string_view sprite;
  Cell from, to;
};
constexpr Fence FENCES[] = {{"fence_x", {67, 100}, {81, 100}},
                            {"fence_x", {89, 81}, {100, 81}},
                            {"fence_y", {42, 59}, {42, 64}}};

// Things that stand on the ground, so that nothing is put over them.
using Taken = CellGrid<bool>;

bool free(const Taken& taken, std::span<const Cell> cells) {
  return std::ranges::none_of(cells, [&taken](Cell cell) { return taken[cell]; });
}

void take(Taken& taken, std::span<const Cell> cells) {
  for (const Cell cell : cells) taken.set(cell, true);
}

Taken rocks_and_drill(const IsoV2Layout& layout) {
  Taken taken(false);
  for (const auto& [cell, sprite] : layout.drill_cells()) {
    take(taken, footprint_cells(cell, sprite));
  }
  for (const IsoV2Layout::LayoutRock& rock : layout.rocks()) taken.set(rock.cell, true);
  return taken;
}

// The same with the decor.
Taken things_on(const IsoV2Layout& layout) {
  Taken taken = rocks_and_drill(layout);
  for (const LayoutDecor& thing : layout.decor()) {
    take(taken, footprint_cells(thing.cell, thing.sprite));
  }
  return taken;
}

}  // namespace

// ── Decor ────────────────────────────────────────────────────────────────────────────────────────

bool Placement::decor_ground(Cell cell, bool on_sidewalk) const {
  const Vec2 c = cell.centre();
  if (!WORLD.contains(cell) || water_.water_depth(c) > -BEACH || layout_.road_distance(c) < 0 ||
      (!on_sidewalk && layout_.paved_distance(c) < 0) || layout_.slot_distance(c) < 0.1 ||
      layout_.ore_distance(c) < 0.4 || layout_.oil_distance(c) < 0.2 || plateau_.on_ramp(c)) {
    return false;
  }
  const double to_cliff = plateau_.distance(c);
  return (to_cliff <= -3 || to_cliff >= 2.2) && !plateau_.blocks(c);
}

// Lamps stand on both sides of a road, but not where it meets another one.
void Placement::add_lamps(const CellRect& road, const auto& put) const {
  constexpr int FIRST = 2, STEP = 5;
  const bool along_x = road.w >= road.h;
  const int length = along_x ? road.w : road.h;
  const auto at_crossing = [&](Vec2 point) {
    const auto near = [point](const CellRect& area, double by) {
      return area.real().grown(by).contains(point);
    };
    const auto meets = [&](const CellRect& other) { return other != road && near(other, 1.5); };
    const auto at_plaza = [&](const CellRect& plaza) { return near(plaza, 1); };
    return std::ranges::any_of(layout_.roads(), meets) ||
           std::ranges::any_of(layout_.plazas(), at_plaza);
  };
  for (int i = FIRST; i < length - 1; i += STEP) {
    const Placed beside_x[] = {{"lamp_yp", {road.x + i, road.y - 1}},
                               {"lamp_yn", {road.x + i, road.bottom()}}};
    const Placed beside_y[] = {{"lamp_xp", {road.x - 1, road.y + i}},
                               {"lamp_xn", {road.right(), road.y + i}}};
    for (const Placed& lamp : along_x ? beside_x : beside_y) {
      if (!at_crossing(lamp.cell.centre())) put(lamp, true);
    }
  }
}

std::vector<LayoutDecor> Placement::decor() const {
  std::vector<LayoutDecor> placed;
  if (map_.has("decor")) {
    for (const IsoV2MapData::Row& row : map_.list("decor")) {
      if (WORLD.contains(row.cell)) placed.push_back({row.name, row.cell, row.flag});
    }
    return placed;
  }
  if (layout_.from_cells()) return placed;
  Taken taken = rocks_and_drill(layout_);
  const auto put = [&](const Placed& thing, bool on_sidewalk = false) {
    const std::vector<Cell> cells = footprint_cells(thing.cell, thing.sprite);
    const auto fits = [&](Cell cell) { return decor_ground(cell, on_sidewalk); };
    if (!free(taken, cells) || !std::ranges::all_of(cells, fits)) return;
    take(taken, cells);
    placed.push_back({std::string(thing.sprite), thing.cell});
  };
  for (const Placed& thing : DECOR) put(thing);
  for (const int x : PYLONS) put({"pylon_x", {x, IsoV2Layout::PYLON_ROW}});
  for (const Fence& fence : FENCES) {
    for (int y = fence.from.y; y <= fence.to.y; ++y) {
      for (int x = fence.from.x; x <= fence.to.x; ++x) put({fence.sprite, {x, y}});
    }
  }
  for (const CellRect& road : layout_.roads()) add_lamps(road, put);
  return placed;
}

// ── Trees ────────────────────────────────────────────────────────────────────────────────────────

bool Placement::tree_ground(Cell cell) const {
  const Vec2 c = cell.centre();
  if (!WORLD.contains(cell) || water_.water_depth(c) > -(BEACH + 0.8) ||
      layout_.paved_distance(c) < 1.2 || layout_.slot_distance(c) < 1.3 ||
      layout_.ore_distance(c) < 1.5 || layout_.oil_distance(c) < 1.5 ||
      layout_.zone_distance(c, IsoV2Layout::Zone::GRAVEL) < 0.5 || plateau_.on_ramp(c)) {
    return false;
  }
  const double to_cliff = plateau_.distance(c);
  return (to_cliff < -1.6 || to_cliff > 2.6) && !plateau_.blocks(c);
}

double Placement::tree_chance(Cell cell, bool marked) const {
  constexpr double SCATTER = 0.02, FOREST_DENSITY = 0.8;
  if (layout_.from_cells()) return marked ? 1 : layout_.forest_cell(cell) ? FOREST_DENSITY : 0;
  double chance = SCATTER;
  for (const IsoV2Layout::Grove& grove : layout_.groves()) {
    const double s = clamp01((cell.centre().distance(grove.centre) / grove.radius - 0.55) / 0.45);
    chance = std::max(chance, grove.density * (1 - soft_step(s)));
  }
  return chance;
}

std::vector<LayoutTree> Placement::trees() const {
  std::vector<LayoutTree> trees;
  if (map_.has("trees")) {
    for (const IsoV2MapData::Row& row : map_.list("trees")) {
      if (!WORLD.contains(row.cell) || !IsoV2Art::has(row.name)) continue;
      trees.push_back({row.cell, 0, row.name, footprint_cells(row.cell, row.name)});
    }
    return trees;
  }
  const std::vector<std::string_view> names = IsoV2Art::names("trees");
  if (names.empty()) return trees;

  // Trees keep apart where one would stand over the other on the screen.
  constexpr Cell NEAR[] = {{0, 0}, {1, 0}, {0, 1}, {1, 1}, {-1, 0}, {0, -1}, {-1, -1}};
  // One cell of room around other things.
  Taken taken(false), marked(false), beside(false);
  for (const Cell cell : map_.marks('t')) marked.set(cell, true);
  things_on(layout_).each([&beside](Cell cell, bool) {
    CellRect{cell.x, cell.y, 1, 1}.grown(1).each([&](Cell near) { beside.set(near, true); });
  });
  for (int y = 0; y < WORLD.h; ++y) {
    for (int x = 0; x < WORLD.w; ++x) {
      const Cell cell{x, y};
      if (roll(cell, 1) >= tree_chance(cell, marked[cell])) continue;
      const int variant = int(roll(cell, 2) * 1000);
      const std::string_view sprite = names[size_t(variant) % names.size()];
      std::vector<Cell> cells = footprint_cells(cell, sprite);
      const bool room = std::ranges::all_of(cells, [&](Cell part) {
        return std::ranges::none_of(NEAR, [&](Cell step) { return taken[part + step]; }) &&
               !beside[part] && tree_ground(part);
      });
      if (!room) continue;
      take(taken, cells);
      trees.push_back({cell, variant, std::string(sprite), std::move(cells)});
    }
  }
  return trees;
}

// ── Shore ────────────────────────────────────────────────────────────────────────────────────────

constexpr Cell NEAR8[] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};

class Placement::Shore {
 public:
  explicit Shore(const Placement& land) : land_(land), things_(things_on(land.layout_)) {}
  std::vector<ShoreProp> place() {
    if (!land_.layout_.from_cells()) {
      scan();
      place_groups();
      place_single();
    }
    place_marked();
    return std::move(props_);
  }

 private:
  bool shore_ground(Cell cell) const;
  double depth_at(Cell cell) const { return land_.water_.water_depth(cell.centre()); }

  enum Kind { ROCK, BUSH, REED, BOULDER, PEBBLES };
  static constexpr std::string_view KINDS[] = {"rock", "bush", "reed", "boulder", "pebbles"};

  // Always the same picture of a kind on a cell.
  std::string pick(Kind kind, Cell cell) const {
    const std::vector<std::string_view>& names = names_[kind];
    return std::string(names[size_t(roll(cell, 74) * double(names.size())) % names.size()]);
  }
  void put(Kind kind, Cell cell, bool wet) {
    const double depth = depth_at(cell);
    if (names_[kind].empty() || taken_[cell] || depth > 2 || (depth > 0) != wet ||
        !shore_ground(cell)) {
      return;
    }
    props_.push_back({pick(kind, cell), cell, wet && kind == ROCK});
    taken_.set(cell, true);
  }
  bool put_boulder(Cell cell, Cell to_water, Cell side);
  void scan();
  void place_groups();
  void place_group(Cell cell);
  void place_single();
  void place_marked();

  const std::vector<std::string_view> names_[5] = {
      IsoV2Art::names("shore", KINDS[ROCK]), IsoV2Art::names("shore", KINDS[BUSH]),
      IsoV2Art::names("shore", KINDS[REED]), IsoV2Art::names("shore", KINDS[BOULDER]),
      IsoV2Art::names("shore", KINDS[PEBBLES])};
  const Placement& land_;
  const Taken things_;
  Taken taken_{false};
  std::vector<ShoreProp> props_;
  std::vector<Cell> edge_, shallow_;  // land and water along the shore
};

bool Placement::Shore::shore_ground(Cell cell) const {
  const Vec2 c = cell.centre();
  const IsoV2Layout& layout = land_.layout_;
  return WORLD.contains(cell) && !things_[cell] && layout.road_distance(c) >= 0.5 &&
         layout.paved_distance(c) >= 0.5 && layout.slot_distance(c) >= 0.5 &&
         layout.ore_distance(c) >= 0.5 && layout.oil_distance(c) >= 0.5 &&
         !land_.plateau_.on_ramp(c) && !land_.plateau_.blocks(c) &&
         std::abs(land_.plateau_.distance(c)) > 1.5;
}

void Placement::Shore::scan() {
  const CellRect lake = IsoV2LakeField::field_rect(land_.water_, land_.plateau_);
  for (int y = lake.y; y < lake.bottom(); ++y) {
    for (int x = lake.x; x < lake.right(); ++x) {
      const double depth = depth_at({x, y});
      if (depth > -1 && depth < 0) edge_.push_back({x, y});
      if (depth > 1 && depth < 2) shallow_.push_back({x, y});
    }
  }
}

// Capes first, then here and there along the straight shore.
void Placement::Shore::place_groups() {
  constexpr double GAP = 6;  // cells between groups
  std::vector<Cell> capes, straight, centres;
  for (const Cell cell : edge_) {
    const auto wet =
        std::ranges::count_if(NEAR8, [&](Cell step) { return depth_at(cell + step) > 0; });
    if (wet >= 5) capes.push_back(cell);
    if (wet <= 3 && roll(cell, 71) <= 0.3) straight.push_back(cell);
  }
  for (const auto& [cells, gap] : {std::pair(&capes, 0.6 * GAP), std::pair(&straight, GAP)}) {
    for (const Cell cell : *cells) {
      const bool close = std::ranges::any_of(
          centres, [&](Cell other) { return cell.centre().distance(other.centre()) < gap; });
      if (close || !shore_ground(cell)) continue;
      centres.push_back(cell);
      place_group(cell);
    }
  }
}

void Placement::Shore::place_group(Cell cell) {
  const Cell to_water =
      *std::ranges::max_element(NEAR8, {}, [&](Cell step) { return depth_at(cell + step); });
  Cell side{-to_water.y, to_water.x};
  if (roll(cell, 72) < 0.5) side = {-side.x, -side.y};
  const double h = roll(cell, 73);
  if (!put_boulder(cell, to_water, side)) {
    put(ROCK, cell, false);
    put(ROCK, cell + to_water, true);
  }
  put(PEBBLES, cell - to_water - side, false);
  if (h < 0.6) put(ROCK, cell + to_water + side, true);
  put(REED, cell + to_water - side, true);
  if (h > 0.35) {
    const bool wet = depth_at(cell - side) > 0;
    put(wet ? REED : BUSH, cell - side, wet);
  }
  if (h < 0.75) put(BUSH, cell - to_water, false);
}

bool Placement::Shore::put_boulder(Cell cell, Cell to_water, Cell side) {
  if (names_[BOULDER].empty() || roll(cell, 77) >= 0.7) return false;
  const auto back = [](int toward, int aside) { return std::min(toward ? toward : aside, 0); };
  const Cell corner = cell + Cell{back(to_water.x, side.x), back(to_water.y, side.y)};
  const std::string sprite = pick(BOULDER, cell);
  const std::vector<Cell> cells = footprint_cells(corner, sprite);
  const auto fits = [this](Cell part) { return depth_at(part) <= 1.2 && shore_ground(part); };
  if (!free(taken_, cells) || !std::ranges::all_of(cells, fits)) return false;
  const bool wet = std::ranges::any_of(cells, [this](Cell part) { return depth_at(part) > 0; });
  props_.push_back({sprite, corner, wet});
  take(taken_, cells);
  return true;
}

void Placement::Shore::place_single() {
  constexpr Cell TURNS[][2] = {
      {{1, 0}, {0, 1}}, {{0, 1}, {-1, 0}}, {{-1, 0}, {0, -1}}, {{0, -1}, {1, 0}}};
  for (const Cell cell : edge_) {
    for (const auto& [a, b] : TURNS) {
      const bool corner =
          depth_at(cell + a) > 0 && depth_at(cell + b) > 0 && depth_at(cell + a + b) > 0;
      if (corner && roll(cell, 75) < 0.5) put(REED, cell + a + b, true);
    }
  }
  for (const Cell cell : shallow_) {
    if (roll(cell, 76) < 0.04) put(ROCK, cell, true);
  }
  for (const Cell cell : edge_) {
    if (roll(cell, 78) < 0.08) put(PEBBLES, cell, false);
  }
}

void Placement::Shore::place_marked() {
  struct Marked {
    char mark;
    Kind kind;
    double deepest;
  };
  for (const auto& [mark, kind, deepest] : {Marked{'u', BUSH, -0.2}, Marked{'c', REED, 1.5}}) {
    if (names_[kind].empty()) continue;
    for (const Cell cell : land_.map_.marks(mark)) {
      if (taken_[cell] || depth_at(cell) > deepest || !shore_ground(cell)) continue;
      props_.push_back({pick(kind, cell), cell, false});
      taken_.set(cell, true);
    }
  }
}

std::vector<ShoreProp> Placement::shore() const {
  if (!map_.has("shore")) return Shore(*this).place();
  std::vector<ShoreProp> props;
  for (const IsoV2MapData::Row& row : map_.list("shore")) {
    if (WORLD.contains(row.cell)) props.push_back({row.name, row.cell, row.flag});
  }
  return props;
}

std::vector<Cell> IsoV2Layout::footprint_cells(Cell cell, std::string_view sprite) {
  const IsoV2Art::Prop* prop = IsoV2Art::find(sprite);
  const Cell size = prop ? prop->footprint : Cell{1, 1};
  std::vector<Cell> cells;
  for (int y = 0; y < size.y; ++y) {
    for (int x = 0; x < size.x; ++x) cells.push_back(cell + Cell{x, y});
  }
  return cells;
}

}  // namespace kelbrin
