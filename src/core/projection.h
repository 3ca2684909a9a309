// The one projection of every map view. Map points are measured in cells, x to the lower right and
// y to the lower left of the screen, heights in levels; screen points in pixels with map point (0,
// 0) at the origin.
#pragma once

#include <span>
#include <vector>

#include "core/geometry.h"

namespace kelbrin {

namespace IsoV2Math {

inline constexpr Vec2 HALF_CELL{32, 16};
inline constexpr double LEVEL_HEIGHT = 32;
inline constexpr double SHADE_LEVEL = 0.7;
inline constexpr Vec3 SHADE_LIGHT{-0.932, 0.362, 1.0};
inline constexpr double SHADE_STRENGTH = 0.55;

constexpr Vec2 project(Vec2 point, double height = 0) {
  return {(point.x - point.y) * HALF_CELL.x,
          (point.x + point.y) * HALF_CELL.y - height * LEVEL_HEIGHT};
}
// The map point seen at a screen point if that lies at the given height.
constexpr Vec2 unproject(Vec2 screen, double height = 0) {
  const double s = (screen.y + height * LEVEL_HEIGHT) / HALF_CELL.y, d = screen.x / HALF_CELL.x;
  return {(s + d) / 2, (s - d) / 2};
}
// North, east, south and west corner of a cell on the screen.
std::array<Vec2, 4> diamond(Cell cell);
// 0 inside, else the distance to the nearest edge.
double polygon_distance(Vec2 point, std::span<const Vec2> polygon);
// Light factor of a triangle of map points (x, y, height), whatever its winding; level ground
// gives 1.
double shade(Vec3 a, Vec3 b, Vec3 c);
double shade_normal(Vec3 normal);

struct GridLine {
  Vec2 from, to;
  int line;  // its whole coordinate, so that every n-th line can be drawn differently
};
// Pieces of the grid lines inside a polygon of map points: lines of constant x first, then of
// constant y.
std::vector<GridLine> grid_inside(std::span<const Vec2> polygon);

}  // namespace IsoV2Math

// How the ground under a vehicle rises.
enum class Slope { FLAT, X_POS, X_NEG, Y_POS, Y_NEG };

}  // namespace kelbrin
