// What a bot knows of the map: where it fits, where cover is, and the ways between.
#include <algorithm>
#include <bit>
#include <limits>

#include "duel/duel_bot_view.h"

namespace kelbrin {

namespace {

// The order in which every search looks at neighbours.
constexpr Cell NEAR[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}};
constexpr int SHELTER = 2;  // cells from cover
constexpr int LOOK = 3;     // cells a waypoint looks ahead
// A search for a way ends soon behind the bot: it may leave its way by a few cells until the next
// one.
constexpr int BEYOND = 8;

}  // namespace

void DuelBot::learn(const DuelSim& sim) {
  known_ = &sim;
  size_ = sim.grid().size();
  const size_t cells = static_cast<size_t>(size_) * size_;
  open_.assign(cells, 0);
  shelter_.assign(cells, 0);
  steps_.assign(cells, 0);
  field_.assign(cells, -1);
  depth_.assign(cells, -1);
  queue_.clear();
  areas_seen_ = sim.grid().restaged().size();
  relearn(sim, sim.grid().area());
}

void DuelBot::relearn(const DuelSim& sim, CellRect area) {
  const DuelGrid& grid = sim.grid();
  const double radius = sim.tables().largest_bound / 2;
  const CellRect changed = area.grown(1).clipped(grid.area());
  for (int y = changed.y; y < changed.bottom(); ++y) {
    for (int x = changed.x; x < changed.right(); ++x) {
      open_[static_cast<size_t>(y) * size_ + x] = grid.fits({x + 0.5, y + 0.5}, radius);
    }
  }
  const CellRect around = changed.grown(SHELTER).clipped(grid.area());
  for (int y = around.y; y < around.bottom(); ++y) {
    std::fill_n(shelter_.begin() + static_cast<ptrdiff_t>(y) * size_ + around.x, around.w,
                uint8_t{0});
  }
  const CellRect cover = around.grown(SHELTER).clipped(grid.area());
  for (int y = cover.y; y < cover.bottom(); ++y) {
    for (int x = cover.x; x < cover.right(); ++x) {
      if (!grid.holds_shot({x, y})) continue;
      const CellRect near = CellRect{x, y, 1, 1}.grown(SHELTER).clipped(around);
      for (int j = near.y; j < near.bottom(); ++j) {
        for (int i = near.x; i < near.right(); ++i) {
          const size_t cell = static_cast<size_t>(j) * size_ + i;
          shelter_[cell] = open_[cell];
        }
      }
    }
  }
  link_cells(changed.grown(1).clipped(grid.area()));
  replan_in_ = 0;
}

// Notes which neighbours each cell leads to; diagonals need both cells beside them open.
void DuelBot::link_cells(CellRect area) {
  for (int y = area.y; y < area.bottom(); ++y) {
    for (int x = area.x; x < area.right(); ++x) {
      uint8_t ways = 0;
      for (int i = 0; i < 8; ++i) {
        const Cell to = Cell{x, y} + NEAR[i];
        if (is_open(to) && (i < 4 || (is_open({to.x, y}) && is_open({x, to.y})))) ways |= 1 << i;
      }
      steps_[static_cast<size_t>(y) * size_ + x] = ways;
    }
  }
}

bool DuelBot::is_open(Cell c) const {
  return c.x >= 0 && c.y >= 0 && c.x < size_ && c.y < size_ &&
         open_[static_cast<size_t>(c.y) * size_ + c.x];
}

bool DuelBot::foe_fire(const View& view, size_t cell) const {
  const BurnMap& burn = view.sim.burn;
  return burn.burns(static_cast<int>(cell), view.sim.zone_clock) && burn.sides[cell] != view.side;
}

// A goal that cannot be reached is approached as far as possible.
void DuelBot::find_ways(const View& view) {
  const Cell goal = Cell::of(goal_);
  flood(view, goal);
  if (mode_ == Mode::ITEM || near_way(Cell::of(view.me.pos))) return;
  // Only the foe's fire may lie between; then it drives straight at the goal.
  if (const Cell near = nearest_to(view, goal); near != goal) flood(view, near);
}

Cell DuelBot::nearest_to(const View& view, Cell goal) {
  Cell best = Cell::of(view.me.pos);
  double least = std::numeric_limits<double>::infinity();
  search(view, INT16_MAX, [&](Cell cell) {
    const double distance = cell.centre().distance(goal.centre());
    if (distance < least) best = cell, least = distance;
    return false;
  });
  return best;
}

// Steps from every cell to the goal, as far as the bot can use them.
void DuelBot::flood(const View& view, Cell goal) {
  std::ranges::fill(field_, int16_t{-1});
  if (goal.x < 0 || goal.y < 0 || goal.x >= size_ || goal.y >= size_) return;
  const bool avoid = level_.skirt >= 0.5 && mode_ != Mode::OUT;
  int offsets[8];
  for (int i = 0; i < 8; ++i) offsets[i] = NEAR[i].y * size_ + NEAR[i].x;
  const Cell own = Cell::of(view.me.pos);
  const int bot = own.y * size_ + own.x;

  int last_depth = INT16_MAX;
  queue_.assign(1, goal.y * size_ + goal.x);
  field_[queue_[0]] = 0;
  for (size_t next = 0; next < queue_.size(); ++next) {
    const int cell = queue_[next];
    const int depth = field_[cell];
    if (cell == bot) last_depth = depth + BEYOND;
    if (depth >= last_depth) break;
    for (unsigned ways = steps_[cell]; ways; ways &= ways - 1) {
      const int to = cell + offsets[std::countr_zero(ways)];
      if (field_[to] >= 0 || (avoid && foe_fire(view, to))) continue;
      field_[to] = static_cast<int16_t>(depth + 1);
      queue_.push_back(to);
    }
  }
}

bool DuelBot::near_way(Cell cell) const {
  for (int y = std::max(0, cell.y - 1); y <= std::min(size_ - 1, cell.y + 1); ++y) {
    for (int x = std::max(0, cell.x - 1); x <= std::min(size_ - 1, cell.x + 1); ++x) {
      if (field_[static_cast<size_t>(y) * size_ + x] >= 0) return true;
    }
  }
  return false;
}

Vec2 DuelBot::waypoint(Vec2 from) const {
  const Cell start = Cell::of(from);
  if (start.x < 0 || start.y < 0 || start.x >= size_ || start.y >= size_) return goal_;
  const auto steps_at = [&](Cell c) { return field_[static_cast<size_t>(c.y) * size_ + c.x]; };
  const auto inside = [&](Cell c) { return c.x >= 0 && c.y >= 0 && c.x < size_ && c.y < size_; };
  Cell at = start;
  if (steps_at(at) < 0) {
    int fewest = -1;
    for (const Cell side : NEAR) {
      const Cell near = start + side;
      if (!inside(near) || steps_at(near) < 0 || (fewest >= 0 && steps_at(near) >= fewest))
        continue;
      fewest = steps_at(near);
      at = near;
    }
    if (fewest < 0) return goal_;
  }
  for (int i = 0; i < LOOK; ++i) {
    Cell best = at;
    for (unsigned ways = steps_[static_cast<size_t>(at.y) * size_ + at.x]; ways; ways &= ways - 1) {
      const Cell near = at + NEAR[std::countr_zero(ways)];
      if (steps_at(near) >= 0 && steps_at(near) < steps_at(best)) best = near;
    }
    if (best == at) break;
    at = best;
  }
  return at.centre();
}

// No shot from the foe reaches the point or its two sides.
bool DuelBot::covered(const View& view, Vec2 point) const {
  const Vec2 line = (point - view.foe.pos).normalized(), beside = Vec2(line.y, -line.x) * 0.6;
  for (const Vec2 at : {point, point + beside, point - beside}) {
    if (clear_shot(view.sim, view.foe.pos, at)) return false;
  }
  return true;
}

// Breadth-first from the bot; ends with the first cell for which `accept` answers true.
void DuelBot::search(const View& view, int depth, const std::function<bool(Cell)>& accept) {
  Cell start = Cell::of(view.me.pos);
  if (!is_open(start)) {
    const auto* side = std::ranges::find_if(NEAR, [&](Cell by) { return is_open(start + by); });
    if (side == std::end(NEAR)) return;
    start = start + *side;
  }
  queue_.assign(1, start.y * size_ + start.x);
  depth_[queue_[0]] = 0;
  for (size_t next = 0; next < queue_.size(); ++next) {
    const int cell = queue_[next];
    const Cell at{cell % size_, cell / size_};
    if (accept(at)) break;
    if (depth_[cell] >= depth) continue;
    for (unsigned ways = steps_[cell]; ways; ways &= ways - 1) {
      const Cell by = NEAR[std::countr_zero(ways)];
      const int to = cell + by.y * size_ + by.x;
      if (depth_[to] >= 0) continue;
      depth_[to] = static_cast<int16_t>(depth_[cell] + 1);
      queue_.push_back(to);
    }
  }
  for (const int cell : queue_) depth_[cell] = -1;
}

}  // namespace kelbrin
