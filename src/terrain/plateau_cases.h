// How the outline of a plateau runs. Its squares are high or low; a tile lies between the middles
// of four squares, and which of its corners are high tells how the cliff crosses it. Edges follow
// the borders of squares, with bends in the middle of tiles.
//
// Corners are counted from north: (0, 0), (2, 0), (2, 2), (0, 2) within the tile; corner k counts
// 2^k in the tile's case.
#pragma once

#include <array>
#include <span>
#include <string_view>
#include <vector>

#include "core/geometry.h"

namespace kelbrin {

struct TierRamp;
struct TierTile;

namespace PlateauCases {

inline constexpr double HEIGHT = 3;       // of one tier, in levels
inline constexpr double NO_CLIFF = 0.05;  // levels; what is lower is no cliff
inline constexpr double DROP = 0.7;       // cells from a cliff's rim out to the foot of its face

// Squares at a tile's corners, from the square that the tile is counted by.
inline constexpr Cell CORNER[4] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
constexpr Cell corner_cell(int k) {
  return CORNER[k];
}
inline constexpr Vec2 CORNER_AT[4] = {{0, 0}, {2, 0}, {2, 2}, {0, 2}};

// Sides of a tile, with the middle of each and the tile beyond it.
enum class TileSide : uint8_t { TOP, RIGHT, BOTTOM, LEFT };
inline constexpr Vec2 MIDS[4] = {{1, 0}, {2, 1}, {1, 2}, {0, 1}};
inline constexpr Cell SIDE_STEP[4] = {{0, -1}, {1, 0}, {0, 1}, {-1, 0}};

// The two sides that a case's edge joins, in the order that its cliff heights and pictures follow.
struct EdgeEnds {
  TileSide a, b;
};
// Null for a case without an edge: all low, all high, and two opposite high corners.
const EdgeEnds* edge_ends(int kind);
// Does the edge run straight across the tile?
constexpr bool is_straight(int kind) {
  return kind == 3 || kind == 6 || kind == 9 || kind == 12;
}
// The part of a tile that belongs to its corners in `kind`, from the tile's north corner.
std::vector<Vec2> region(int kind);
// Unit vector from the high side to the low one; zero where there is no edge.
Vec2 case_normal(int kind);
constexpr bool faces_away(Vec2 normal) {
  return normal.x + normal.y < -0.01;
}

// The way of the edge over the map: two points, or three with a bend.
std::vector<Vec2> edge_path(const TierTile& tile);
// The point of a path nearest to the viewer, a little behind the edge.
Vec2 near_foot(std::span<const Vec2> path, Vec2 normal);
// Layer of objects in which an edge is drawn: 1 behind the first tier, 0 before all.
constexpr int edge_layer(Vec2 normal, bool flat) {
  return flat && !faces_away(normal) ? 1 : 0;
}
// Levels by which an edge's picture is set lower.
constexpr double sink(Vec2 normal, bool flat) {
  return flat && faces_away(normal) ? HEIGHT : 0;
}

// The way down of a ramp's letter, "n" to "w" in either case; zero for other marks.
Cell ramp_direction(char mark);
// Height of a ramp's ground at a point: falls from its upper end to its foot, level beyond them.
double ramp_floor(const TierRamp& ramp, Vec2 point);

}  // namespace PlateauCases
}  // namespace kelbrin
