// Paths and distances over a field of open and closed cells, up to 160 × 160 and beyond. Steps go
// to the eight neighbours, diagonally only between two open cells; a diagonal step costs √2.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "core/geometry.h"

namespace kelbrin {

class GridSearch {
 public:
  GridSearch() = default;
  // All cells of the region are open at first; cells keep their map coordinates.
  explicit GridSearch(CellRect region);

  const CellRect& region() const { return region_; }
  bool is_open(Cell cell) const { return region_.contains(cell) && open_[index(cell)]; }
  void set_open(Cell cell, bool open) {
    if (region_.contains(cell)) open_[index(cell)] = open;
  }

  // The cells from start to goal, both included; empty when there is no way. With `nearest` the way
  // to the reachable cell nearest to a goal that cannot be reached. A closed start is left like an
  // open one.
  std::vector<Cell> path(Cell from, Cell to, bool nearest = false) const;

  // Counts the steps (8 neighbours, each counting 1) from the start to every cell within a limit,
  // breadth first; ask for them with `flooded`.
  void flood(Cell from, int limit = INT32_MAX) const;
  // -1 where the last flood did not reach.
  int32_t flooded(Cell cell) const {
    return region_.contains(cell) ? std::max(distance_[index(cell)], -1) : -1;
  }

 private:
  // A border of closed cells lies round the region, so that steps need no test against its edges.
  int stride() const { return region_.w + 2; }
  size_t index(Cell cell) const {
    return static_cast<size_t>((cell.y - region_.y + 1) * stride() + cell.x - region_.x + 1);
  }

  CellRect region_;
  std::vector<uint8_t> open_;
  // Working memory, kept between searches.
  struct Node {
    uint32_t search = 0;  // number of the search that wrote it
    int32_t cost = 0;
    uint32_t before = 0;
    Cell cell;
    bool done = false;
  };
  struct Entry {
    uint32_t node;
    int32_t next;
  };
  mutable std::vector<Node> nodes_;
  mutable std::vector<Entry> entries_;
  mutable std::vector<int32_t> buckets_;
  mutable std::vector<int32_t> distance_;
  mutable std::vector<uint32_t> queue_;
  mutable uint32_t search_ = 0;
};

}  // namespace kelbrin
