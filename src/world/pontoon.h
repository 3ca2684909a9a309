// What carries a vehicle over water: a raft in its own foam.
#pragma once

#include <vector>

#include "core/geometry.h"

namespace kelbrin {

class Canvas;

namespace Pontoon {

inline constexpr double DECK = 0.22;         // levels from the water to what stands on it
inline constexpr double HALF_LENGTH = 1.55;  // cells

// Of a straight way, in cells from its beginning.
struct Stretch {
  double from = 0, to = 0;
  bool holds(double along) const { return along >= from && along < to; }
};
// Where a squad needs rafts on its way. Nobody takes one for a few steps through shallow water, nor
// leaves it for a few over land.
std::vector<Stretch> needed(Vec2 from, Vec2 to);

// At a map point, heading that way; seconds make its foam play.
void draw(Canvas& canvas, Vec2 at, Vec2 way, double time);

}  // namespace Pontoon
}  // namespace kelbrin
