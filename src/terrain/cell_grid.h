// A value for every cell of the generated base world. Beyond it there is only the default, and
// nothing can be set.
#pragma once

#include <vector>

#include "core/geometry.h"

namespace kelbrin {

inline constexpr CellRect GENERATED_WORLD{0, 0, 160, 160};

template <class T>
class CellGrid {
 public:
  static constexpr Cell SIZE{GENERATED_WORLD.w, GENERATED_WORLD.h};

  explicit CellGrid(T otherwise) : otherwise_(otherwise), cells_(SIZE.x * SIZE.y, otherwise) {}

  static constexpr bool contains(Cell cell) { return GENERATED_WORLD.contains(cell); }
  const T& operator[](Cell cell) const {
    return contains(cell) ? cells_[index(cell)].value : otherwise_;
  }
  void set(Cell cell, T value) {
    if (contains(cell)) cells_[index(cell)].value = value;
  }
  // Calls `visit(cell, value)` for every cell that holds something else than the default, row by
  // row.
  template <class Visit>
  void each(const Visit& visit) const {
    for (int y = 0; y < SIZE.y; ++y) {
      for (int x = 0; x < SIZE.x; ++x) {
        const T& value = cells_[index({x, y})].value;
        if (value != otherwise_) visit(Cell{x, y}, value);
      }
    }
  }

 private:
  struct Slot {  // keeps flags from being packed into bits
    Slot(T value) : value(value) {}
    T value;
  };
  static constexpr size_t index(Cell cell) { return size_t(cell.y) * SIZE.x + size_t(cell.x); }

  T otherwise_;
  std::vector<Slot> cells_;
};

}  // namespace kelbrin
