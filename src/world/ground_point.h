// Where the world's ground lies in the field. Of the two worlds only one has hills.
#pragma once

#include <functional>
#include <vector>

#include "core/geometry.h"

namespace kelbrin {

// Where a map point is seen: on the ground, or so many levels over it. In field px.
Vec2 on_ground(Vec2 point, double lift = 0);
// A straight way over the map, bent with the hills and lifted by so many levels at each of its map
// points. In field px; a level world has nothing between its ends.
std::vector<Vec2> way_on_ground(Vec2 from, Vec2 to,
                                const std::function<double(Vec2)>& lift = nullptr);
// The map points whose ground lies there: first the one that is seen, then those that hills hide.
std::vector<Vec2> grounds_under(Vec2 field_point);

}  // namespace kelbrin
