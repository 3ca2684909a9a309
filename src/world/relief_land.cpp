#include "world/relief_land.h"

#include <array>
#include <cmath>

#include "core/projection.h"
#include "game/rules/world_relief.h"
#include "world/relief_shores.h"
#include "world/soft_noise.h"

namespace kelbrin {

namespace {

constexpr int SIZE = WorldMap::SIZE, STEPS = LandGrid::STEPS, SIDE = LandGrid::SIDE;

uint8_t byte(double value) {
  return uint8_t(std::lround(clamp01(value) * 255));
}
double ease(double from, double to, double x) {
  const double t = clamp01((x - from) / (to - from));
  return t * t * (3 - 2 * t);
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
    constexpr double STEEPNESS = 1.1, STRENGTH = 0.9, DARKEST = 0.24;
    const double right = heights_.near(x + 2, y) - heights_.near(x - 2, y),
                 down = heights_.near(x, y + 2) - heights_.near(x, y - 2);  // a cell apart
    const Vec3 normal = Vec3{-right * STEEPNESS, -down * STEEPNESS, 1}.normalized();
    static const Vec3 SUN = IsoV2Math::SHADE_LIGHT.normalized();
    const double facing = normal.dot(SUN) / SUN.z;
    return (1 + (facing - 1) * STRENGTH) * (1 - DARKEST * shadow(x, y));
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

}  // namespace

ReliefLand::ReliefLand(const WorldRelief& relief)
    : shores_(shore_distances(relief)), map_(SIDE, SIDE) {
  const HillLight light(relief);
  const LandGrid forest = forest_of(relief);
  const SoftNoise rough(2.1, 31);
  for (int y = 0; y < SIDE; ++y) {
    for (int x = 0; x < SIDE; ++x) {
      // Broken up here, not for every pixel.
      const Vec2 point = LandGrid::point(x, y);
      const double rock = relief.rock(point) + 0.40 * (rough.at(point) - 0.5);
      map_.set(x, y,
               {byte((shores_(x, y) + 3) / 6), byte(light.at(x, y) / 2), byte(rock),
                byte(forest(x, y))});
    }
  }
}

Pixels ReliefLand::overview(const WorldRelief& relief) const {
  constexpr Color GRASS{0.405f, 0.510f, 0.225f}, LIGHT_GRASS{0.475f, 0.565f, 0.258f},
      DEEP_GRASS{0.340f, 0.450f, 0.208f}, STRAW{0.57f, 0.585f, 0.29f}, WOODS{0.17f, 0.29f, 0.13f},
      ROCK{0.47f, 0.50f, 0.54f}, SAND{0.80f, 0.695f, 0.49f}, SHALLOW{0.34f, 0.64f, 0.66f},
      DEEP{0.105f, 0.345f, 0.49f}, EARTH{0.61f, 0.50f, 0.335f};
  const LandGrid roads(relief.field(WorldRelief::Field::ROAD, STEPS));
  const SoftNoise large(12, 41), small(5, 42);
  Pixels picture(SIDE, SIDE);
  for (int y = 0; y < SIDE; ++y) {
    for (int x = 0; x < SIDE; ++x) {
      const Vec2 point = LandGrid::point(x, y);
      const Color land = map_.color(x, y);
      const double light = land.g * 2, wet = shores_(x, y);
      const double tone = 0.7 * large.at(point) + 0.3 * small.at(point) + (light - 1) * 0.5;
      const auto amount = [](double from, double to, double value) {
        return float(ease(from, to, value));
      };
      Color color = GRASS.mix(LIGHT_GRASS, amount(0.56, 0.60, tone));
      color = DEEP_GRASS.mix(color, amount(0.38, 0.42, tone));
      color = color.mix(STRAW, 0.6f * amount(0.5, 2.2, relief.height(point)));
      color = color.mix(WOODS, 0.8f * amount(0.70, 0.74, land.a));
      color = color.mix(ROCK, amount(0.50, 0.58, land.b));
      const auto bright = float(0.25 + 0.75 * light);
      color = {color.r * bright, color.g * bright, color.b * bright};
      color = color.mix(SAND, amount(-0.75, -0.55, wet));
      color = color.mix(SHALLOW.mix(DEEP, amount(0.3, 1.9, wet)), amount(-0.1, 0.1, wet));
      color = color.mix(EARTH, 1 - amount(0.55, 0.85, roads(x, y)));
      picture.set_color(x, y, color);
    }
  }
  return picture;
}

}  // namespace kelbrin
