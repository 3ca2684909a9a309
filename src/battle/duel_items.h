// What lies on the field to be picked up, and the moment in which a tank takes it.
#pragma once

#include <string_view>

#include "draw/canvas.h"

namespace kelbrin::DuelItems {

// Hovers at `at` above the point on the ground, both in px; its light breathes with the clock.
void draw(Canvas& canvas, std::string_view kind, Vec2 ground, Vec2 at, double clock);

// `share`: how much of the moment is over, 0 to 1.
void draw_pick(Canvas& canvas, std::string_view kind, Vec2 ground, double share);

}  // namespace kelbrin::DuelItems
