// Signs of neighbouring buildings must not cover each other, however far the view is zoomed out.
#pragma once

#include <vector>

#include "core/geometry.h"

namespace kelbrin {

// How far each rectangle has to move so that they lie beside each other: as little as possible, and
// never far from home. Empty ones neither move nor count.
std::vector<Vec2> keep_apart(const std::vector<Rect>& signs);

}  // namespace kelbrin
