// What carries a vehicle over water: a raft in its own foam.
#pragma once

#include "core/geometry.h"

namespace kelbrin {

class Canvas;

namespace Pontoon {

inline constexpr double DECK = 0.22;  // levels from the water to what stands on it

// At a map point, heading that way; seconds make its foam play.
void draw(Canvas& canvas, Vec2 at, Vec2 way, double time);

}  // namespace Pontoon
}  // namespace kelbrin
