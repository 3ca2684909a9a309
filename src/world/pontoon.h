// What carries a vehicle over water: a raft in its own foam.
#pragma once

#include "core/geometry.h"

namespace kelbrin {

class Canvas;

struct Pontoon {
  static constexpr double DECK = 0.22;         // levels from the water to what stands on it
  static constexpr double HALF_LENGTH = 1.55;  // cells

  Vec2 at, way;  // map point, and where it is heading
  double time;   // seconds that make its foam play

  void draw(Canvas& canvas) const;
};

}  // namespace kelbrin
