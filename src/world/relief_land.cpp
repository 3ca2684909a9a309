#include "world/relief_land.h"

#include <array>
#include <cmath>

#include "core/projection.h"
#include "game/rules/world_relief.h"
#include "world/baked_pictures.h"
#include "world/relief_shores.h"
#include "world/soft_noise.h"

namespace kelbrin {

namespace {

constexpr int SIZE = WorldMap::SIZE, STEPS = LandGrid::STEPS, SIDE = LandGrid::SIDE;

// Bytes are coarse steps: they are spent where the shaders look closely.
constexpr double SHORE_RANGE = 3, DARKEST = 0.4, LIGHT_RANGE = 1.2, WOODED = 0.72;

uint8_t byte(double value) {
  return uint8_t(std::lround(clamp01(value) * 255));
}
// Soft hills instead of the facets that they are built of.
LandGrid soft_heights(const WorldRelief& relief) {
  LandGrid heights;
  for (int y = 0; y < SIDE; ++y) {
    for (int x = 0; x < SIDE; ++x) heights(x, y) = float(relief.height(LandGrid::point(x, y)));
  }
  for (int pass = 0; pass < 2; ++pass) heights.soften(2);
  return heights;
}

// How steeply hills stand against the light, and the soft shadows that they throw to the right.
class HillLight {
 public:
  explicit HillLight(const WorldRelief& relief) : heights_(soft_heights(relief)) {
    for (size_t i = 0; i < ray_.size(); ++i) {
      const auto step = double(i + 1);
      ray_[i] = {-int(std::lround(step * 0.93)), int(std::lround(step * 0.36))};
    }
  }
  // 1 on open, level ground.
  double at(int x, int y) const {
    constexpr double STEEPNESS = 1.1, STRENGTH = 0.9, SHADE = 0.24;
    const double right = heights_.near(x + 2, y) - heights_.near(x - 2, y),
                 down = heights_.near(x, y + 2) - heights_.near(x, y - 2);  // a cell apart
    const Vec3 normal = Vec3{-right * STEEPNESS, -down * STEEPNESS, 1}.normalized();
    static const Vec3 SUN = IsoV2Math::SHADE_LIGHT.normalized();
    const double facing = normal.dot(SUN) / SUN.z;
    return (1 + (facing - 1) * STRENGTH) * (1 - SHADE * shadow(x, y));
  }

 private:
  double shadow(int x, int y) const {
    constexpr double SUN_RISE = 0.40;  // levels a cell
    const double here = heights_(x, y);
    double dark = 0;
    for (size_t i = 0; i < ray_.size(); ++i) {
      const double away = double(i + 1) / STEPS;  // cells
      const double over = heights_.near(x + ray_[i].x, y + ray_[i].y) - here - away * SUN_RISE;
      dark = std::max(dark, over / (0.12 + 0.06 * away));
    }
    return clamp01(dark);
  }

  LandGrid heights_;
  std::array<Cell, 25> ray_;  // steps towards the light
};

// It changes slowly: one value a cell is enough.
LandGrid forest_of(const WorldRelief& relief) {
  std::vector<float> corners;
  for (int y = 0; y <= SIZE; ++y) {
    for (int x = 0; x <= SIZE; ++x) corners.push_back(float(relief.forest({double(x), double(y)})));
  }
  const WorldRelief::Grid coarse(0, std::move(corners));
  LandGrid forest;
  for (int y = 0; y < SIDE; ++y) {
    for (int x = 0; x < SIDE; ++x) forest(x, y) = float(coarse.at(LandGrid::point(x, y)));
  }
  return forest;
}

Pixels paint_land(const WorldRelief& relief) {
  Pixels map(SIDE, SIDE);
  const LandGrid shores = shore_distances(relief), forest = forest_of(relief);
  const HillLight light(relief);
  const SoftNoise rough(2.1, 31), edges(3.3, 33);
  for (int y = 0; y < SIDE; ++y) {
    for (int x = 0; x < SIDE; ++x) {
      // Broken up here, not for every pixel.
      const Vec2 point = LandGrid::point(x, y);
      const double rock = relief.rock(point) + 0.40 * (rough.at(point) - 0.5);
      const double woods = 0.5 + (forest(x, y) - WOODED + 0.08 * (edges.at(point) - 0.5)) * 5;
      map.set(x, y,
              {byte((shores(x, y) + SHORE_RANGE) / (2 * SHORE_RANGE)),
               byte((light.at(x, y) - DARKEST) / LIGHT_RANGE), byte(rock), byte(woods)});
    }
  }
  return map;
}

}  // namespace

// The shores are read back from the picture, so that it does not matter who has painted it.
ReliefLand::ReliefLand(const WorldRelief& relief)
    : map_(baked_picture(PICTURE, [&relief] { return paint_land(relief); })) {
  for (int y = 0; y < SIDE; ++y) {
    for (int x = 0; x < SIDE; ++x)
      shores_(x, y) = float(map_.at(x, y).r / 255.0 * 2 * SHORE_RANGE - SHORE_RANGE);
  }
}

}  // namespace kelbrin
