#include "battle/world3d_shore.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace kelbrin::World3dShore {

namespace {

constexpr Vec2 QUARTERS[] = {{1, 1}, {-1, 1}, {1, -1}, {-1, -1}};

// A cape beside a plateau is rounded less, or not at all: the plateau's slope needs the ground.
double room_for_cape(const DuelMap& map, Vec2 corner, Vec2 quarter) {
  double room = CAPE;
  for (const Rect& top : map.tops) {
    const Vec2 near{quarter.x > 0 ? top.x : top.right(), quarter.y > 0 ? top.y : top.bottom()};
    const Vec2 way = (near - corner) * quarter;
    if (way.x >= 0 && way.y >= 0 && way.x < 4 * CAPE && way.y < 4 * CAPE) {
      room = std::min({room, way.x, way.y});
    }
  }
  return room;
}

// What a fillet makes of a point; nothing when it lies outside its square or inside its circle.
std::optional<bool> wet_by(const Fillet& fillet, Vec2 point) {
  const Vec2 inside = (point - fillet.corner) * fillet.quarter;
  const bool in_square =
      inside.x >= 0 && inside.y >= 0 && inside.x <= fillet.radius && inside.y <= fillet.radius;
  if (!in_square || point.distance(fillet.centre()) <= fillet.radius) return {};
  return fillet.water;
}

}  // namespace

bool is_water(const DuelMap& map, Vec2 point) {
  return map.lake && map.lake->contains(point) &&
         std::ranges::none_of(map.land, [&](const Rect& land) { return land.contains(point); });
}

std::vector<Fillet> fillets(const DuelMap& map) {
  std::vector<Fillet> found;
  if (!map.lake) return found;
  std::vector<Rect> areas{*map.lake};
  areas.insert(areas.end(), map.land.begin(), map.land.end());
  std::vector<Vec2> seen;
  for (const Rect& area : areas) {
    for (const Vec2 corner :
         {area.position(), Vec2{area.right(), area.y}, area.end(), Vec2{area.x, area.bottom()}}) {
      if (std::ranges::find(seen, corner) != seen.end()) continue;
      seen.push_back(corner);
      int wet = 0;
      Vec2 sum, only;
      for (const Vec2 quarter : QUARTERS) {
        if (!is_water(map, corner + quarter / 2)) continue;
        ++wet;
        sum += quarter;
        only = quarter;
      }
      if (wet == 1) {
        found.push_back({corner, only, BAY, false});
      } else if (wet == 3) {
        const Vec2 dry = -sum;
        const double radius = room_for_cape(map, corner, dry);
        if (radius > 0) found.push_back({corner, dry, radius, true});
      }
    }
  }
  return found;
}

std::vector<Vec2> ring(const Fillet& fillet) {
  const int steps = std::clamp(int(std::ceil(1.5 * fillet.radius)), 3, 10);
  std::vector<Vec2> points{fillet.corner};
  for (int i = 0; i <= steps; ++i) {
    const Vec2 way = Vec2::from_angle(PI / 2 * i / steps);
    points.push_back(fillet.centre() - fillet.quarter * way * fillet.radius);
  }
  return points;
}

// Two passes over the picture, each taking the way to the shore over from neighbours already done.
Depths depth_image(const DuelMap& map, int px, double cells) {
  if (!map.lake) return {1, 1, {0}};
  const Rect lake = *map.lake;
  const int width = std::max(int(lake.w * px), 1), height = std::max(int(lake.h * px), 1);
  const double far = cells * px;
  const std::vector<Fillet> corners = fillets(map);

  const auto is_wet = [&](Vec2 point) {
    for (const Fillet& fillet : corners) {
      if (const auto wet = wet_by(fillet, point)) return *wet;
    }
    return is_water(map, point);
  };
  // A border of shore around the picture.
  const int stride = width + 2;
  std::vector<double> way(size_t(stride) * (height + 2));
  const auto at = [stride](int x, int y) { return size_t(y + 1) * stride + x + 1; };
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const Vec2 centre = lake.position() + Vec2{x + 0.5, y + 0.5} / px;
      way[at(x, y)] = is_wet(centre) ? far : 0;
    }
  }
  const auto pass = [&](int x, int y, int back) {
    double& here = way[at(x, y)];
    here = std::min({here, way[at(x + back, y)] + 1, way[at(x, y + back)] + 1,
                     way[at(x - 1, y + back)] + std::numbers::sqrt2,
                     way[at(x + 1, y + back)] + std::numbers::sqrt2});
  };
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) pass(x, y, -1);
  }
  Depths depths{width, height, std::vector<uint8_t>(size_t(width) * height)};
  for (int y = height - 1; y >= 0; --y) {
    for (int x = width - 1; x >= 0; --x) {
      pass(x, y, 1);
      const double share = std::max(way[at(x, y)] - 0.5, 0.0) / far;
      depths.bytes[size_t(y) * width + x] = uint8_t(std::lround(clamp01(share) * 255));
    }
  }
  return depths;
}

}  // namespace kelbrin::World3dShore
