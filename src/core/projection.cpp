// Light factors and grid lines of the map projection.
#include "core/projection.h"

namespace kelbrin::IsoV2Math {

std::array<Vec2, 4> diamond(Cell cell) {
  const double x = cell.x, y = cell.y;
  return {project({x, y}), project({x + 1, y}), project({x + 1, y + 1}), project({x, y + 1})};
}

double polygon_distance(Vec2 point, std::span<const Vec2> polygon) {
  if (polygon.empty() || point_in_polygon(point, polygon)) return 0;
  double best = segment_distance(point, polygon.back(), polygon.front());
  for (size_t i = 0; i + 1 < polygon.size(); ++i) {
    best = std::min(best, segment_distance(point, polygon[i], polygon[i + 1]));
  }
  return best;
}

double shade_normal(Vec3 normal) {
  const Vec3 light = SHADE_LIGHT.normalized();
  const double facing = std::clamp(normal.normalized().dot(light) / light.z, 0.55, 1.2);
  return 1 + (facing - 1) * SHADE_STRENGTH;
}

double shade(Vec3 a, Vec3 b, Vec3 c) {
  Vec3 u = b - a, v = c - a;
  u.z *= SHADE_LEVEL;
  v.z *= SHADE_LEVEL;
  const Vec3 normal = u.cross(v);
  return shade_normal(normal.z < 0 ? normal * -1 : normal);
}

std::vector<GridLine> grid_inside(std::span<const Vec2> polygon) {
  if (polygon.empty()) return {};
  Vec2 low = polygon[0], high = polygon[0];
  for (const Vec2 p : polygon) {
    low = {std::min(low.x, p.x), std::min(low.y, p.y)};
    high = {std::max(high.x, p.x), std::max(high.y, p.y)};
  }
  std::vector<GridLine> lines;
  const auto add = [&](Vec2 from, Vec2 to, int line) {
    for (const auto& piece : clip_to_polygon(from, to, polygon))
      lines.push_back({piece[0], piece[1], line});
  };
  for (int k = static_cast<int>(std::floor(low.x)); k <= std::ceil(high.x); ++k) {
    add({double(k), low.y}, {double(k), high.y}, k);
  }
  for (int k = static_cast<int>(std::floor(low.y)); k <= std::ceil(high.y); ++k) {
    add({low.x, double(k)}, {high.x, double(k)}, k);
  }
  return lines;
}

}  // namespace kelbrin::IsoV2Math
