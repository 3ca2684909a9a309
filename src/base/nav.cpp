#include "base/nav.h"

#include <algorithm>
#include <limits>
#include <memory>

#include "terrain/cubes.h"
#include "terrain/layout.h"
#include "terrain/map_objects.h"
#include "terrain/terrain.h"

namespace kelbrin {

namespace {

// Cells under buildings and objects that are in use.
std::vector<Cell> occupied_cells() {
  std::vector<Cell> cells;
  for (const IsoObject& object : IsoV2Objects::catalog()) {
    if (object.kind == "edge") continue;  // cliffs close cells of their own
    if (!object.slot.empty() && !IsoV2Layout::slot_active(object.slot)) continue;
    cells.insert(cells.end(), object.cells.begin(), object.cells.end());
  }
  for (const IsoV2Layout::LayoutBuilding& building : IsoV2Layout::buildings()) {
    if (!IsoV2Layout::slot_active(building.slot)) continue;
    building.footprint.each([&cells](Cell cell) { cells.push_back(cell); });
  }
  return cells;
}

// Those that may open or close while the game runs.
std::vector<Cell> changing_cells() {
  std::vector<Cell> cells;
  for (const IsoObject& object : IsoV2Objects::catalog()) {
    if (!object.slot.empty()) cells.insert(cells.end(), object.cells.begin(), object.cells.end());
  }
  for (const IsoV2Layout::LayoutBuilding& building : IsoV2Layout::buildings()) {
    building.footprint.each([&cells](Cell cell) { cells.push_back(cell); });
  }
  return cells;
}

}  // namespace

IsoV2Nav& IsoV2Nav::shared() {
  static std::unique_ptr<IsoV2Nav> nav;
  static int made_for = 0;  // version of the ground
  if (!nav || made_for != IsoV2Terrain::version()) {
    made_for = IsoV2Terrain::version();
    nav.reset(new IsoV2Nav);
  }
  return *nav;
}

IsoV2Nav::IsoV2Nav() {
  const Cell size = IsoV2Terrain::size();
  cells_ = {0, 0, size.x, size.y};
  test_ = [](Cell cell) {
    const bool cliff = !IsoV2Terrain::cell_map() && IsoV2Cubes::closed(cell);
    return !cliff && IsoV2Terrain::walkable(cell.centre());
  };
  build();
  for (const Cell cell : occupied_cells()) {
    if (cells_.contains(cell)) open_[index(cell)] = false;
  }
  for (int y = 1; y < cells_.h; ++y) {
    for (int x = 1; x < cells_.w; ++x) set_seat({x, y});
  }
}

IsoV2Nav::IsoV2Nav(Cell size, const std::function<bool(Cell)>& open)
    : test_(open), cells_{0, 0, size.x, size.y} {
  build();
  for (int y = 1; y < cells_.h; ++y) {
    for (int x = 1; x < cells_.w; ++x) set_seat({x, y});
  }
}

void IsoV2Nav::build() {
  open_.resize(size_t(cells_.w) * size_t(cells_.h));
  for (int y = 0; y < cells_.h; ++y) {
    for (int x = 0; x < cells_.w; ++x) open_[index({x, y})] = test_({x, y});
  }
  seats_ = GridSearch({1, 1, cells_.w - 1, cells_.h - 1});
}

void IsoV2Nav::set_seat(Cell seat) {
  const auto [x, y] = seat;
  seats_.set_open(seat, is_open({x - 1, y - 1}) && is_open({x, y - 1}) && is_open({x - 1, y}) &&
                            is_open({x, y}));
}

void IsoV2Nav::refresh_cells(std::span<const Cell> cells) {
  for (const Cell cell : cells) {
    if (cells_.contains(cell)) open_[index(cell)] = test_(cell);
  }
  for (const Cell cell : cells) {
    for (const Cell corner : {Cell{0, 0}, {1, 0}, {0, 1}, {1, 1}}) set_seat(cell + corner);
  }
}

void IsoV2Nav::refresh_slots() {
  const std::vector<Cell> cells = changing_cells();
  refresh_cells(cells);
  std::vector<Cell> closed = occupied_cells();
  std::erase_if(closed, [this](Cell cell) { return !is_open(cell); });
  for (const Cell cell : closed) open_[index(cell)] = false;
  for (const Cell cell : closed) {
    for (const Cell corner : {Cell{0, 0}, {1, 0}, {0, 1}, {1, 1}}) set_seat(cell + corner);
  }
}

// ── Room ────────────────────────────────────────────────────────────────────────────────────────

bool IsoV2Nav::fits(Vec2 point) const {
  constexpr double HALF = 0.999;
  const Cell from = Cell::of(point - Vec2{HALF, HALF}), to = Cell::of(point + Vec2{HALF, HALF});
  for (int y = from.y; y <= to.y; ++y) {
    for (int x = from.x; x <= to.x; ++x) {
      if (!is_open({x, y})) return false;
    }
  }
  return true;
}

bool IsoV2Nav::clear_line(Vec2 from, Vec2 to) const {
  constexpr double SAMPLES = 16;  // a cell
  const int steps = std::max(1, int(std::ceil(from.distance(to) * SAMPLES)));
  for (int i = 0; i <= steps; ++i) {
    if (!fits(from.lerp(to, double(i) / steps))) return false;
  }
  return true;
}

std::optional<Vec2> IsoV2Nav::nearest_open_point(Vec2 point, int reach) const {
  const Cell middle = seat_at(point);
  for (int r = 0; r <= reach; ++r) {
    double least = std::numeric_limits<double>::infinity();
    Vec2 best;
    for (int y = -r; y <= r; ++y) {
      // Only the rim of the square: the first and last row whole, of the others the two ends.
      const int step = std::abs(y) == r ? 1 : 2 * r;
      for (int x = -r; x <= r; x += std::max(step, 1)) {
        const Cell seat = middle + Cell{x, y};
        const double distance = point.distance(place_of(seat));
        if (!seat_open(seat) || distance >= least) continue;
        least = distance;
        best = place_of(seat);
      }
    }
    if (std::isfinite(least)) return best;
  }
  return std::nullopt;
}

// ── Ways ────────────────────────────────────────────────────────────────────────────────────────

std::vector<Vec2> IsoV2Nav::route(Vec2 from, Vec2 to, bool partial) const {
  Cell start = seat_at(from);
  const Cell goal = seat_at(to);
  if (!seats_.region().contains(goal) || (!partial && !seat_open(goal))) return {};
  if (!seat_open(start)) {
    const std::optional<Vec2> near = nearest_open_point(from, 2);
    if (!near) return {};
    start = seat_at(*near);
  }
  const std::vector<Cell> seats = seats_.path(start, goal, partial);
  std::vector<Vec2> points;
  Vec2 here = from;
  for (size_t next = 0; next < seats.size(); ++next) {
    size_t far = seats.size() - 1;
    while (far > next && !clear_line(here, place_of(seats[far]))) --far;
    next = far;
    here = place_of(seats[next]);
    points.push_back(here);
  }
  return points;
}

std::vector<Vec2> IsoV2Nav::route_avoiding(Vec2 from, Vec2 to, std::span<const Vec2> others) {
  const Cell kept[] = {seat_at(from), seat_at(to)};
  std::vector<Cell> cells, seats;
  for (const Vec2 other : others) {
    const Cell middle = seat_at(other);
    for (int y = -1; y <= 1; ++y) {
      for (int x = -1; x <= 1; ++x) {
        const Cell near = middle + Cell{x, y};
        // The cells keep the straight lines out, the seats the search.
        if (x < 1 && y < 1 && is_open(near)) {
          open_[index(near)] = false;
          cells.push_back(near);
        }
        if (seat_open(near) && near != kept[0] && near != kept[1]) {
          seats_.set_open(near, false);
          seats.push_back(near);
        }
      }
    }
  }
  std::vector<Vec2> points = route(from, to);
  for (const Cell cell : cells) open_[index(cell)] = true;
  for (const Cell seat : seats) seats_.set_open(seat, true);
  return points;
}

std::vector<bool> IsoV2Nav::reachable(Vec2 from, std::span<const Vec2> seats) const {
  seats_.flood(seat_at(from));
  std::vector<bool> result;
  for (const Vec2 seat : seats) result.push_back(seats_.flooded(seat_at(seat)) >= 0);
  return result;
}

}  // namespace kelbrin
