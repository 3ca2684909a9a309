#include "world/ground_point.h"

#include "core/projection.h"
#include "game/rules/world_map.h"
#include "game/rules/world_relief.h"

namespace kelbrin {

Vec2 on_ground(Vec2 point, double lift) {
  return IsoV2Math::project(point, WorldMap::relief().height(point) + lift);
}

std::vector<Vec2> way_on_ground(Vec2 from, Vec2 to, const std::function<double(Vec2)>& lift) {
  constexpr double STEP = 1;  // cells
  if (WorldMap::flat()) return {on_ground(from), on_ground(to)};
  const int parts = std::max(1, int(std::ceil(from.distance(to) / STEP)));
  std::vector<Vec2> ground;
  for (int i = 0; i <= parts; ++i) {
    const Vec2 point = from.lerp(to, double(i) / parts);
    ground.push_back(on_ground(point, lift ? lift(point) : 0));
  }
  // Rounds the edges between the facets of hills.
  std::vector<Vec2> way = ground;
  for (size_t i = 1; i + 1 < way.size(); ++i) {
    way[i] = (ground[i - 1] + ground[i] * 2 + ground[i + 1]) / 4;
  }
  return way;
}

// The highest lies nearest to the viewer: it is met first on the way down.
std::vector<Vec2> grounds_under(Vec2 field_point) {
  constexpr double HIGHEST = 5, STEP = 0.05;  // levels; ridges are sharp
  if (WorldMap::flat()) return {IsoV2Math::unproject(field_point)};
  const WorldRelief& land = WorldMap::relief();
  const auto in_the_air = [&](double height) {
    return height > land.height(IsoV2Math::unproject(field_point, height));
  };
  std::vector<Vec2> found;
  bool above = true;
  for (double height = HIGHEST; height > 0; height -= STEP) {
    double low = std::max(height - STEP, 0.0), high = height;
    if (in_the_air(low) == above) continue;
    for (int i = 0; i < 10; ++i) {
      const double middle = (low + high) / 2;
      (in_the_air(middle) == above ? high : low) = middle;
    }
    found.push_back(IsoV2Math::unproject(field_point, low));
    above = !above;
  }
  return found;
}

}  // namespace kelbrin
