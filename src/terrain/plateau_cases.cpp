#include "terrain/plateau_cases.h"

#include <algorithm>

#include "terrain/plateau_tier.h"

namespace kelbrin::PlateauCases {

const EdgeEnds* edge_ends(int kind) {
  using enum TileSide;
  struct Row {
    bool edge = false;
    EdgeEnds ends{};
  };
  static constexpr Row ROWS[16] = {
      {},                       // all low
      {true, {TOP, LEFT}},      // north
      {true, {TOP, RIGHT}},     // east
      {true, {LEFT, RIGHT}},    // north and east
      {true, {RIGHT, BOTTOM}},  // south
      {},                       // north and south
      {true, {TOP, BOTTOM}},    // east and south
      {true, {BOTTOM, LEFT}},   // all but west
      {true, {BOTTOM, LEFT}},   // west
      {true, {TOP, BOTTOM}},    // north and west
      {},                       // east and west
      {true, {RIGHT, BOTTOM}},  // all but south
      {true, {LEFT, RIGHT}},    // south and west
      {true, {TOP, RIGHT}},     // all but east
      {true, {TOP, LEFT}},      // all but north
      {},                       // all high
  };
  const Row& row = ROWS[kind & 15];
  return row.edge ? &row.ends : nullptr;
}

std::vector<Vec2> region(int kind) {
  constexpr Vec2 MIDDLE{1, 1};
  std::vector<Vec2> points;
  std::vector<size_t> mids;  // places in the list
  for (int k = 0; k < 4; ++k) {
    const int next = (k + 1) % 4;
    const bool here = kind >> k & 1, there = kind >> next & 1;
    if (here) points.push_back(CORNER_AT[k]);
    if (here == there) continue;
    mids.push_back(points.size());
    points.push_back((CORNER_AT[k] + CORNER_AT[next]) / 2);
  }
  if (mids.size() == 2 && !is_straight(kind)) {
    const bool neighbours = mids[1] == mids[0] + 1;
    points.insert(neighbours ? points.begin() + ptrdiff_t(mids[1]) : points.end(), MIDDLE);
  }
  return points;
}

Vec2 case_normal(int kind) {
  Vec2 high, low;
  int count = 0;
  for (int k = 0; k < 4; ++k) {
    const bool is_high = kind >> k & 1;
    (is_high ? high : low) += CORNER_AT[k];
    count += is_high;
  }
  if (!edge_ends(kind)) return {};
  return (low / (4 - count) - high / count).normalized();
}

std::vector<Vec2> edge_path(const TierTile& tile) {
  if (is_straight(tile.kind)) return {tile.a, tile.b};
  return {tile.a, tile.origin + Vec2{1, 1}, tile.b};
}

Vec2 near_foot(std::span<const Vec2> path, Vec2 normal) {
  const auto depth = [](Vec2 point) { return point.x + point.y; };
  return *std::ranges::max_element(path, {}, depth) - normal * 0.1;
}

Cell ramp_direction(char mark) {
  switch (mark | 0x20) {  // in lower case
    case 'n':
      return {0, -1};
    case 'e':
      return {1, 0};
    case 's':
      return {0, 1};
    case 'w':
      return {-1, 0};
    default:
      return {};
  }
}

double ramp_floor(const TierRamp& ramp, Vec2 point) {
  if (!ramp.bounded()) return ramp.base;
  const double share = (ramp.u1 - point.dot(ramp.dir)) / std::max(0.001, ramp.u1 - ramp.u0);
  return ramp.base + HEIGHT * clamp01(share);
}

}  // namespace kelbrin::PlateauCases
