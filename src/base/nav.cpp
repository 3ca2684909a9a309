#include "base/nav.h"

#include <algorithm>
#include <limits>

#include "terrain/views/scenery.h"

namespace kelbrin {

IsoV2Nav::IsoV2Nav(const Scenery& scenery, const IsoV2Layout::BuiltSlots& built)
    : terrain_(scenery.terrain), cells_{0, 0, terrain_->size().x, terrain_->size().y} {
  const IsoV2GridPlateau& plateau = terrain_->plateau;
  cells_.each([&](Cell cell) {
    ground_.push_back(!plateau.blocks(cell.centre()) && terrain_->walkable(cell.centre()));
  });
  for (const IsoObject& object : scenery.objects) {
    if (object.is_edge()) continue;  // cliffs close cells of their own
    if (!object.slot.empty()) {
      plots_.push_back({object.slot, object.cells});
      continue;
    }
    for (const Cell cell : object.cells) {
      if (cells_.contains(cell)) ground_[index(cell)] = false;
    }
  }
  for (const IsoV2Layout::LayoutBuilding& building : terrain_->layout.buildings()) {
    PlotCells& plot = plots_.emplace_back(std::string(building.slot));
    building.footprint.each([&plot](Cell cell) { plot.cells.push_back(cell); });
  }
  refresh_slots(built);
}

IsoV2Nav::IsoV2Nav(Cell size, const std::function<bool(Cell)>& open)
    : cells_{0, 0, size.x, size.y} {
  cells_.each([&](Cell cell) { open_.push_back(open(cell)); });
  set_seats();
}

void IsoV2Nav::set_seat(Cell seat) {
  const auto [x, y] = seat;
  seats_.set_open(seat, is_open({x - 1, y - 1}) && is_open({x, y - 1}) && is_open({x - 1, y}) &&
                            is_open({x, y}));
}

void IsoV2Nav::set_seats() {
  seats_ = GridSearch({1, 1, cells_.w - 1, cells_.h - 1});
  seats_.region().each([this](Cell seat) { set_seat(seat); });
}

void IsoV2Nav::refresh_slots(const IsoV2Layout::BuiltSlots& built) {
  open_ = ground_;
  for (const auto& [slot, cells] : plots_) {
    if (!terrain_->layout.slot_active(slot, built)) continue;
    for (const Cell cell : cells) {
      if (cells_.contains(cell)) open_[index(cell)] = false;
    }
  }
  set_seats();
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
