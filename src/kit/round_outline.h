// The outline of a box with round corners, for what is drawn in its shape.
#pragma once

#include <vector>

#include "core/geometry.h"

namespace kelbrin {

// Clockwise from the upper right corner; each corner has one point more than pieces.
std::vector<Vec2> round_outline(const Rect& rect, double radius, int pieces = 6);

}  // namespace kelbrin
