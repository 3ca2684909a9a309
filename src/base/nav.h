// Ways for vehicles through the base. A vehicle covers 2 × 2 cells; the corner they share is its
// seat. Ways are searched from seat to seat and then pulled straight.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "core/geometry.h"
#include "core/grid_search.h"
#include "terrain/terrain.h"

namespace kelbrin {

class Scenery;

class IsoV2Nav {
 public:
  static constexpr double VEHICLE = 2;  // side of a vehicle, in cells

  // Round all that stands on a field's ground, and round the plots that are built on.
  IsoV2Nav(const Scenery& scenery, const IsoV2Layout::BuiltSlots& built);
  // From a test of cells, without anything that stands on them.
  IsoV2Nav(Cell size, const std::function<bool(Cell)>& open);

  static Cell seat_at(Vec2 point) { return {int(std::lround(point.x)), int(std::lround(point.y))}; }
  static Vec2 place_of(Cell seat) { return {double(seat.x), double(seat.y)}; }

  bool is_open(Cell cell) const { return cells_.contains(cell) && open_[index(cell)]; }
  bool seat_open(Cell seat) const { return seats_.is_open(seat); }
  // Does a vehicle have room there, and on the whole straight line?
  bool fits(Vec2 point) const;
  bool clear_line(Vec2 from, Vec2 to) const;
  // The open seat nearest to a point, within that many cells.
  std::optional<Vec2> nearest_open_point(Vec2 point, int reach = 8) const;

  // Points to drive through, the end last; empty when there is no way. `partial` leads as near as
  // one can get.
  std::vector<Vec2> route(Vec2 from, Vec2 to, bool partial = false) const;
  // The same round other vehicles.
  std::vector<Vec2> route_avoiding(Vec2 from, Vec2 to, std::span<const Vec2> others);
  // Which of these seats can be reached from a point.
  std::vector<bool> reachable(Vec2 from, std::span<const Vec2> seats) const;

  // Null for ways that were made from a test.
  const TerrainRef& terrain() const { return terrain_; }

  // Buildings came or went.
  void refresh_slots(const IsoV2Layout::BuiltSlots& built);

 private:
  size_t index(Cell cell) const { return size_t(cell.y) * size_t(cells_.w) + size_t(cell.x); }
  void set_seat(Cell seat);
  void set_seats();

  // Cells that are closed while their plot is in use.
  struct PlotCells {
    std::string slot;
    std::vector<Cell> cells;
  };

  TerrainRef terrain_;
  CellRect cells_;
  std::vector<uint8_t> open_;
  std::vector<uint8_t> ground_;  // the same without anything on the plots
  std::vector<PlotCells> plots_;
  GridSearch seats_;
};

}  // namespace kelbrin
