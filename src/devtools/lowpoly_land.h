// A land of flat, plainly coloured triangles, to try that look out: a plateau whose river falls
// into a lake, woods of pines. Map points are measured in cells, heights in units of their own.
#pragma once

#include "core/geometry.h"
#include "draw/mesh.h"

namespace kelbrin::LowpolyLand {

inline constexpr int N = 40;              // cells a side
inline constexpr Vec2 CELL{32, 16};       // px of a step along x and y
inline constexpr double LEVEL_PX = 26.0;  // px of a unit of height
inline constexpr double ZS = 0.5;         // heights count as much for the light

Vec2 project(Vec3 point);

// Above 0 on the plateau, below 0 in the lowland; the cliff runs where it is near 0.
double edge(Vec2 point);
// Where the river meets the lowland.
Vec2 falls_foot();

// All of it, from back to front. Land carries its final colours and a u below 0. Water is for the
// shader: u and v are the map point, red the depth, green the kind (0 lake, 0.5 river, 1 falling),
// blue the nearness of the falls, opacity an eighth of its height.
Triangles triangles();

}  // namespace kelbrin::LowpolyLand
