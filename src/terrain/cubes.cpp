#include "terrain/cubes.h"

#include <algorithm>
#include <cmath>

#include "terrain/grid_plateau.h"
#include "terrain/grid_water.h"
#include "terrain/plateau_tier.h"

namespace kelbrin {

using IsoV2Cubes::CORNER;

namespace {

constexpr int REACH = 2;  // cells around one that its cliff concerns
constexpr Cell STEPS[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};

template <class Visit>
void around(Cell cell, int reach, const Visit& visit) {
  for (int y = -reach; y <= reach; ++y) {
    for (int x = -reach; x <= reach; ++x) {
      if (x || y) visit(Cell{x, y}, cell + Cell{x, y});
    }
  }
}

// Fills a model in the order in which its parts need each other.
class Builder {
 public:
  Builder(const IsoV2PlateauTier& tier, const IsoV2MapData& map, const IsoV2GridWater& water,
          CubeModel& out)
      : tier_(tier),
        water_(water),
        falls_(map.grid("falls")),
        bridge_(map.grid("bridge")),
        out_(out),
        base_(int(tier.base())),
        top_(int(tier.top())) {}

  void build() {
    raise_tops_and_ramps();
    if (tier_.flat()) slope_ridge();
    lower_water();
    smooth();
    find_zones();
    add_falls();
  }

 private:
  const TierRamp* ramp(Cell cell) const {
    const int number = out_.ramps[cell];
    return number < 0 ? nullptr : &tier_.ramps()[size_t(number)];
  }
  // Cells that are not raised lie at the tier's base.
  int height(Cell cell) const {
    const int height = out_.heights[cell];
    return height == CubeModel::NO_HEIGHT ? base_ : height;
  }

  bool is_water(Cell cell) const { return water_.under(cell.centre()); }
  bool is_fall(Cell cell) const { return falls_ && falls_->under(cell.centre()) == 'F'; }

  void raise_tops_and_ramps();
  void slope_ridge();
  void lower_water();
  void smooth();
  void find_zones();
  bool is_wall(Cell from, Cell to) const;
  bool at_ramp_entry(Cell cell) const;
  void add_falls();

  const IsoV2PlateauTier& tier_;
  const IsoV2GridWater& water_;
  const GridLayer *falls_, *bridge_;  // null without any
  CubeModel& out_;
  const int base_, top_;
};

void Builder::raise_tops_and_ramps() {
  const std::vector<std::string>& mask = tier_.mask();
  for (int y = 0; y < int(mask.size()); ++y) {
    for (int x = 0; x < int(mask[size_t(y)].size()); ++x) {
      const TierRamp* ramp = tier_.ramp_of({x, y});
      if (!ramp && !tier_.filled({x, y})) continue;
      for (const Cell corner : CORNER) {
        const Cell cell = tier_.layer().corner({x, y}) + corner;
        if (!ramp) {
          out_.heights.set(cell, int8_t(top_));
          continue;
        }
        if (cell.centre().dot(ramp->dir) > ramp->u1) continue;
        out_.ramps.set(cell, ramp->block);
        const int stair = int(std::floor(PlateauCases::ramp_floor(*ramp, cell.centre()) + 0.0001));
        if (stair > base_) out_.heights.set(cell, int8_t(stair));
      }
    }
  }
}

// A ridge falls by one level a cell, but ends in a sheer face toward its walls.
void Builder::slope_ridge() {
  constexpr int WIDTH = int(PlateauCases::HEIGHT);
  const CellGrid<int8_t> tops = out_.heights;
  const auto is_top = [&tops](Cell cell) { return tops[cell] != CubeModel::NO_HEIGHT; };
  CellGrid<bool> front(false);
  tops.each([&](Cell cell, int8_t) {
    const Cell square = tier_.cell_at(cell.centre());
    Cell face{};
    for (const Cell step : STEPS) {
      if (tier_.cell_char(square + step) == IsoV2PlateauTier::WALL) face = face + step;
    }
    const Cell x{face.x, 0}, y{0, face.y};
    if (!(face.x && !is_top(cell + x)) && !(face.y && !is_top(cell + y))) return;
    around(cell, WIDTH, [&](Cell step, Cell near) {
      if (step.x * face.x + step.y * face.y > 0) front.set(near, true);
    });
  });
  tops.each([&](Cell cell, int8_t) {
    around(cell, WIDTH, [&](Cell step, Cell near) {
      const char mark = tier_.cell_char(tier_.cell_at(near.centre()));
      if (front[near] || mark == 'X' || mark == IsoV2PlateauTier::WALL || is_water(near)) {
        return;
      }
      out_.band.set(near, true);
      const int slope = WIDTH - std::max(std::abs(step.x), std::abs(step.y));
      if (slope > std::max<int>(0, out_.heights[near])) out_.heights.set(near, int8_t(slope));
    });
  });
}

void Builder::lower_water() {
  const CellGrid<int8_t> raised = out_.heights;
  raised.each([&](Cell cell, int8_t height) {
    if (height < base_ + 1 || !is_water(cell)) return;
    out_.water.set(cell, true);
    out_.heights.set(cell, int8_t(height - 1));
  });
}

void Builder::smooth() {
  CellGrid<bool> band = out_.band;
  out_.heights.each([&](Cell cell, int8_t height) {
    if (ramp(cell)) return;
    if (height < top_ && !out_.water[cell]) {
      band.set(cell, true);
    } else if (!band[cell]) {
      const float level = height;
      out_.set_corners(cell, CubeModel::Corners{level, level, level, level});
    }
  });

  // Slopes run through the highest cell at each corner.
  band.each([&](Cell cell, bool) {
    if (ramp(cell)) return;
    CubeModel::Corners corners;
    for (size_t k = 0; k < 4; ++k) {
      int highest = 0;
      for (const Cell other : CORNER) {
        highest = std::max<int>(highest, out_.heights[cell + CORNER[k] - other]);
      }
      corners[k] = float(highest);
    }
    if (corners != CubeModel::Corners{}) out_.set_corners(cell, corners);
  });

  // Ramps run straight from nose to nose.
  struct Step {
    double u;
    int level;
  };
  std::vector<std::vector<Step>> profiles;
  for (const TierRamp& ramp : tier_.ramps()) {
    std::vector<Step>& steps = profiles.emplace_back();
    if (!ramp.bounded()) continue;
    for (const auto& [level, ends] : IsoV2Cubes::ramp_noses(tier_, ramp, out_.heights).ends) {
      steps.push_back({(ends[0] + ends[1]).dot(ramp.dir) / 2, level});
    }
    std::ranges::sort(steps, {}, &Step::u);
  }
  out_.ramps.each([&](Cell cell, int32_t number) {
    const std::vector<Step>& steps = profiles[size_t(number)];
    const Vec2 dir = tier_.ramps()[size_t(number)].dir;
    CubeModel::Corners corners;
    for (size_t k = 0; k < 4; ++k) {
      const Cell corner = cell + CORNER[k];
      const double u = Vec2{double(corner.x), double(corner.y)}.dot(dir);
      const auto next = std::ranges::upper_bound(steps, u, {}, &Step::u);
      if (next == steps.begin()) {
        corners[k] = float(steps.front().level);
      } else if (next == steps.end()) {
        corners[k] = float(steps.back().level);
      } else {
        const Step& before = next[-1];
        corners[k] = float(lerp(before.level, next->level, (u - before.u) / (next->u - before.u)));
      }
    }
    if (std::ranges::max(corners) > base_ + 0.01) out_.set_corners(cell, corners);
  });
}

// Ramps are entered at their upper end and left at their foot. Every other step down is a cliff.
bool Builder::is_wall(Cell from, Cell to) const {
  const TierRamp *up = ramp(from), *down = ramp(to);
  if (down) {
    const Vec2 point = from.centre();
    if (up || (down->internal && point.dot(down->dir) < down->u0)) return false;
    const double v = point.dot(down->perp);
    return v < down->v0 || v > down->v1;
  }
  if (!up) return true;
  return !(to.centre().dot(up->dir) > up->u1 && up->between_sides(to.centre()));
}

// Just above a ramp, where vehicles drive onto it.
bool Builder::at_ramp_entry(Cell cell) const {
  bool found = false;
  around(cell, REACH, [&](Cell, Cell near) {
    const TierRamp* way = ramp(near);
    if (found || !way) return;
    const double u = cell.centre().dot(way->dir);
    found = way->u0 - REACH < u && u < way->u0 && way->between_sides(cell.centre());
  });
  return found;
}

void Builder::find_zones() {
  struct Span {
    float low, high;
  };
  const auto span = [this](Cell cell) -> Span {
    if (!ramp(cell)) return {float(height(cell)), float(height(cell))};
    const CubeModel::Corners* corners = out_.corners(cell);
    if (!corners) return {float(base_), float(base_)};
    const auto [low, high] = std::ranges::minmax(*corners);
    return {low, high};
  };
  CellGrid<bool> tops(false), lows(false);
  const auto test = [&](Cell cell) {
    const float level = span(cell).high + (out_.water[cell] ? 1 : 0);
    bool cliff = false;
    around(cell, REACH, [&](Cell, Cell near) {
      if (out_.water[near] || span(near).low >= level - 0.01f || !is_wall(cell, near)) return;
      cliff = true;
      if (out_.heights[near] == CubeModel::NO_HEIGHT || ramp(near)) lows.set(near, true);
    });
    if (cliff && !at_ramp_entry(cell)) tops.set(cell, true);
  };
  out_.heights.each([&](Cell cell, int8_t) { test(cell); });
  out_.ramps.each([&](Cell cell, int32_t) {
    if (out_.heights[cell] == CubeModel::NO_HEIGHT && out_.corners(cell)) test(cell);
  });

  using enum CubeZone::Kind;
  const auto set = [&](Cell cell, int rise, CubeZone::Kind kind) {
    if (bridge_ && bridge_->under(cell.centre()) == 'B') return;
    const int floor = height(cell);
    out_.zones.set(cell, {int8_t(floor), int8_t(floor + rise), kind});
  };
  tops.each([&](Cell cell, bool) {
    const bool wet = out_.water[cell];
    set(cell, wet ? 2 : 1, wet ? FALL : TOP);
  });
  lows.each([&](Cell cell, bool) { set(cell, 1, LOW); });
}

// Water runs from a lip over all cells of a fall, and foams in the two beyond.
void Builder::add_falls() {
  out_.heights.each([&](Cell cell, int8_t) {
    const int lip = height(cell) + out_.water[cell];
    for (const Cell step : STEPS) {
      const auto falls = [&](Cell at) {
        return height(at) < lip && CellGrid<bool>::contains(at) && is_fall(at);
      };
      Cell next = cell + step;
      if (!falls(next)) continue;
      for (; falls(next); next = next + step) {
        out_.zones.set(next, {int8_t(height(next)), int8_t(lip + 1), CubeZone::Kind::FALL});
      }
      for (int i = 0; i < REACH; ++i, next = next + step) {
        if (height(next) > base_ || is_fall(next)) continue;
        out_.zones.set(next, {int8_t(base_), int8_t(base_ + 1), CubeZone::Kind::FOAM});
      }
    }
  });
}

}  // namespace

CubeModel::CubeModel(const IsoV2PlateauTier& tier, const IsoV2MapData& map,
                     const IsoV2GridWater& water) {
  Builder(tier, map, water, *this).build();
}

namespace IsoV2Cubes {

int height_at(const IsoV2GridPlateau& plateau, Cell cell) {
  int highest = CubeModel::NO_HEIGHT;
  for (const IsoV2PlateauTier& tier : plateau.tiers()) {
    highest = std::max<int>(highest, tier.cubes().heights[cell]);
  }
  return highest;
}

std::vector<Cell> closed_cells(const IsoV2GridPlateau& plateau) {
  CellGrid<bool> closed(false);
  for (const IsoV2PlateauTier& tier : plateau.tiers()) {
    tier.cubes().zones.each([&closed](Cell cell, const CubeZone& zone) {
      if (zone.closes()) closed.set(cell, true);
    });
  }
  std::vector<Cell> cells;
  closed.each([&cells](Cell cell, bool) { cells.push_back(cell); });
  return cells;
}

RampNoses ramp_noses(const IsoV2PlateauTier& tier, const TierRamp& ramp,
                     const CellGrid<int8_t>& heights) {
  RampNoses noses;
  if (!ramp.bounded()) return noses;
  const int base = int(tier.base());
  const auto height = [&](Cell cell) {
    return heights[cell] == CubeModel::NO_HEIGHT ? base : heights[cell];
  };
  CellGrid<bool> area(false);
  for (const Cell square : ramp.cells) {
    for (const Cell corner : CORNER) area.set(tier.layer().corner(square) + corner, true);
  }
  const Cell down{int(ramp.dir.x), int(ramp.dir.y)};
  const auto add = [&](Vec2 a, Vec2 b, int level) {
    noses.edges.push_back({Vec3{a.x, a.y, double(level)}, Vec3{b.x, b.y, double(level)}});
    const auto across = [&ramp](Vec2 point) { return point.dot(ramp.perp); };
    const auto [place, fresh] = noses.ends.try_emplace(level, std::array{a, a});
    for (const Vec2 point : {a, b}) {
      auto& [first, last] = place->second;
      if (across(point) < across(first)) first = point;
      if (across(point) > across(last)) last = point;
    }
  };

  // From each cell of the ramp also one step uphill, where the top's own edge is the first nose.
  area.each([&](Cell next, bool) {
    const Cell cell = next - down;
    if (heights[cell] == CubeModel::NO_HEIGHT || height(next) >= heights[cell]) return;
    // The side of the cell that looks downhill.
    const double x = cell.x + std::max(down.x, 0), y = cell.y + std::max(down.y, 0);
    add({x, y}, {x + std::abs(down.y), y + std::abs(down.x)}, heights[cell]);
  });

  const Vec2 foot = ramp.dir * ramp.u1;
  const std::array ends{foot + ramp.perp * ramp.v0, foot + ramp.perp * ramp.v1};
  const double level = base;
  noses.edges.push_back({Vec3{ends[0].x, ends[0].y, level}, Vec3{ends[1].x, ends[1].y, level}});
  noses.ends[base] = {Vec2{std::round(ends[0].x), std::round(ends[0].y)},
                      Vec2{std::round(ends[1].x), std::round(ends[1].y)}};
  return noses;
}

}  // namespace IsoV2Cubes
}  // namespace kelbrin
