// Burning ground of one duel map: which element burns in each cell, how strongly, for whom and
// until when.
#pragma once

#include <cstdint>
#include <vector>

#include "core/geometry.h"

namespace kelbrin {

class BurnMap {
 public:
  // A painted cell's centre may lie this far outside the zone.
  static constexpr double EDGE = 0.35;

  explicit BurnMap(int width = 160, int height = 160);

  // One entry a cell, row by row. The owner writes the mask, a view may shorten the ends.
  int width, height;
  std::vector<float> ends;      // on the owner's clock, seconds
  std::vector<uint8_t> slots;   // element slot + 1; 0 = never burnt
  std::vector<uint8_t> levels;  // 1 to 5
  std::vector<uint8_t> sides;   // whose weapon lit it
  std::vector<uint8_t> mask;    // 1 = cannot burn: water, rock

  // Sets fire to every free cell along a stroke, also over what burns there. Answers the painted
  // cells in row order.
  std::vector<int> paint(Vec2 from, Vec2 to, double radius, int slot, int level, int side,
                         double until);
  // Index of the burning cell under a point, or -1.
  int at(Vec2 point, double now) const;
  bool burns(int cell, double now) const { return slots[cell] > 0 && ends[cell] > now; }
  int burning(double now) const;
  // How hot it is around a point: nearby burning cells count more.
  double heat(Vec2 point, double reach, double now) const;
  // Puts everything out; the mask stays.
  void clear();
};

}  // namespace kelbrin
