#include "world/relief_shores.h"

#include <cmath>
#include <utility>

#include "game/rules/world_relief.h"

namespace kelbrin {

namespace {

constexpr int SIDE = LandGrid::SIDE;
constexpr float FAR = 99, STEP = 1.0f / LandGrid::STEPS;

// Where lakes meet, their shores run into each other softly.
LandGrid rounded_depths(const WorldRelief& relief) {
  constexpr float DEEPEST = 6;
  std::vector<float> depths = relief.field(WorldRelief::Field::WATER, LandGrid::STEPS);
  for (float& depth : depths) depth = std::clamp(depth, -DEEPEST, DEEPEST);
  LandGrid grid(std::move(depths));
  for (int pass = 0; pass < 2; ++pass) grid.soften(3);
  return grid;
}

// The slope at the shore makes a length of a depth.
float length_of(const LandGrid& depths, int x, int y, float least_slope) {
  const float right = (depths.near(x + 1, y) - depths.near(x - 1, y)) / 2,
              down = (depths.near(x, y + 1) - depths.near(x, y - 1)) / 2;
  return std::abs(depths(x, y)) / std::max(std::hypot(right, down), least_slope) * STEP;
}

// Known beside the shore, far elsewhere.
LandGrid first_distances(const LandGrid& depths) {
  LandGrid away(std::vector<float>(size_t(SIDE) * SIDE, FAR));
  const auto compare = [&](int x, int y, int u, int v) {
    if ((depths(x, y) > 0) == (depths(u, v) > 0)) return;
    const float least_slope = std::abs(depths(x, y) - depths(u, v)) * 0.7f;
    away(x, y) = std::min(away(x, y), length_of(depths, x, y, least_slope));
    away(u, v) = std::min(away(u, v), length_of(depths, u, v, least_slope));
  };
  for (int y = 0; y < SIDE; ++y) {
    for (int x = 0; x < SIDE; ++x) {
      if (x + 1 < SIDE) compare(x, y, x + 1, y);
      if (y + 1 < SIDE) compare(x, y, x, y + 1);
    }
  }
  return away;
}

// Spreads them over the map, in all four diagonal directions. Straight away from the shore the
// distance grows as fast as the way, so that a value x follows from the nearer neighbours a and b
// at its sides: (x - a)² + (x - b)² = STEP². Where these differ by more, the way comes along one
// side.
void spread(LandGrid& away) {
  const LandGrid known = away;
  for (const bool down : {false, true}) {
    for (const bool right : {false, true}) {
      for (int j = 0; j < SIDE; ++j) {
        const int y = down ? j : SIDE - 1 - j;
        for (int i = 0; i < SIDE; ++i) {
          const int x = right ? i : SIDE - 1 - i;
          if (known(x, y) < FAR) continue;
          const float a = std::min(away.near(x - 1, y), away.near(x + 1, y)),
                      b = std::min(away.near(x, y - 1), away.near(x, y + 1));
          const float apart = std::abs(a - b);
          const float next = apart >= STEP
                                 ? std::min(a, b) + STEP
                                 : (a + b + std::sqrt(2 * STEP * STEP - apart * apart)) / 2;
          away(x, y) = std::min(away(x, y), next);
        }
      }
    }
  }
}

}  // namespace

LandGrid shore_distances(const WorldRelief& relief) {
  const LandGrid depths = rounded_depths(relief);
  LandGrid away = first_distances(depths);
  spread(away);
  for (int y = 0; y < SIDE; ++y) {
    for (int x = 0; x < SIDE; ++x) {
      if (depths(x, y) <= 0) away(x, y) = -away(x, y);
    }
  }
  return away;
}

}  // namespace kelbrin
