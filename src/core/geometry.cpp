// Plane geometry.
#include "core/geometry.h"

#include <limits>

namespace kelbrin {

Rect Transform::bounds(const Rect& rect) const {
  const Vec2 corners[] = {*this * rect.position(), *this * Vec2{rect.right(), rect.y},
                          *this * rect.end(), *this * Vec2{rect.x, rect.bottom()}};
  Vec2 low = corners[0], high = corners[0];
  for (const Vec2 c : corners) {
    low = {std::min(low.x, c.x), std::min(low.y, c.y)};
    high = {std::max(high.x, c.x), std::max(high.y, c.y)};
  }
  return Rect::between(low, high);
}

Color Color::hsv(float hue, float saturation, float value, float opacity) {
  const auto part = [&](float n) {
    const float k = std::fmod(n + hue * 6, 6.0f);
    return value - value * saturation * std::max(0.0f, std::min({k, 4 - k, 1.0f}));
  };
  return {part(5), part(3), part(1), opacity};
}

double angle_difference(double from, double to) {
  double turn = std::fmod(to - from, TAU);
  if (turn < -PI) turn += TAU;
  if (turn >= PI) turn -= TAU;
  return turn;
}

double positive_angle(double angle) {
  double turned = std::fmod(angle, TAU);
  if (turned < 0) turned += TAU;
  return turned >= TAU ? 0 : turned;  // a tiny negative angle rounds up to the full turn
}

Vec2 nearest_on_segment(Vec2 point, Vec2 a, Vec2 b) {
  const Vec2 along = b - a;
  const double size = along.length_squared();
  if (size <= 0) return a;
  return a + along * clamp01((point - a).dot(along) / size);
}

double segment_distance(Vec2 point, Vec2 a, Vec2 b) {
  return point.distance(nearest_on_segment(point, a, b));
}

SegmentPair nearest_between_segments(Vec2 a0, Vec2 a1, Vec2 b0, Vec2 b1) {
  const Vec2 a = a1 - a0, b = b1 - b0;
  const double cross = a.cross(b);
  if (cross != 0) {
    const double s = (b0 - a0).cross(b) / cross, t = (b0 - a0).cross(a) / cross;
    if (s >= 0 && s <= 1 && t >= 0 && t <= 1) {
      const Vec2 point = a0 + a * s;
      return {point, point};
    }
  }
  // Without a crossing one end is among the nearest points.
  const SegmentPair pairs[] = {{a0, nearest_on_segment(a0, b0, b1)},
                               {a1, nearest_on_segment(a1, b0, b1)},
                               {nearest_on_segment(b0, a0, a1), b0},
                               {nearest_on_segment(b1, a0, a1), b1}};
  const SegmentPair* best = pairs;
  for (const SegmentPair& pair : pairs) {
    if ((pair.on_first - pair.on_second).length_squared() <
        (best->on_first - best->on_second).length_squared()) {
      best = &pair;
    }
  }
  return *best;
}

bool TurnedRect::contains(Vec2 point) const {
  const Vec2 own = (point - centre).rotated(-angle);
  return std::abs(own.x) <= half.x && std::abs(own.y) <= half.y;
}

std::array<Vec2, 4> TurnedRect::corners() const {
  const Vec2 along = Vec2::from_angle(angle) * half.x;
  const Vec2 across = Vec2{-std::sin(angle), std::cos(angle)} * half.y;
  return {centre - along - across, centre + along - across, centre + along + across,
          centre - along + across};
}

double TurnedRect::segment_distance(Vec2 a, Vec2 b) const {
  if (contains(a) || contains(b)) return 0;
  const auto points = corners();
  double best = std::numeric_limits<double>::max();
  for (size_t i = 0; i < 4; ++i) {
    const auto pair = nearest_between_segments(a, b, points[i], points[(i + 1) % 4]);
    best = std::min(best, pair.on_first.distance(pair.on_second));
  }
  return best;
}

bool point_in_polygon(Vec2 point, std::span<const Vec2> polygon) {
  bool inside = false;
  for (size_t i = 0, j = polygon.size() - 1; i < polygon.size(); j = i++) {
    const Vec2 a = polygon[i], b = polygon[j];
    if ((a.y > point.y) != (b.y > point.y) &&
        point.x < (b.x - a.x) * (point.y - a.y) / (b.y - a.y) + a.x) {
      inside = !inside;
    }
  }
  return inside;
}

std::vector<uint32_t> triangulate(std::span<const Vec2> polygon) {
  const auto count = static_cast<uint32_t>(polygon.size());
  if (count < 3) return {};
  double area = 0;
  for (uint32_t i = 0; i < count; ++i) area += polygon[i].cross(polygon[(i + 1) % count]);
  if (!(std::abs(area) > 1e-12)) return {};

  // Cut off ears: corners that bulge outward and hold no other point.
  std::vector<uint32_t> left(count), triangles;
  for (uint32_t i = 0; i < count; ++i) left[i] = area > 0 ? i : count - 1 - i;
  triangles.reserve((count - 2) * 3);
  size_t at = 0, without_ear = 0;
  while (left.size() > 3) {
    if (without_ear > left.size()) return {};  // the outline crosses itself
    const size_t size = left.size();
    at %= size;
    const uint32_t ia = left[(at + size - 1) % size], ib = left[at], ic = left[(at + 1) % size];
    const Vec2 a = polygon[ia], b = polygon[ib], c = polygon[ic];
    const double turn = (b - a).cross(c - b);
    bool ear = turn > 0;
    if (turn == 0) {
      // A corner on a straight line adds no area: drop it.
      left.erase(left.begin() + static_cast<std::ptrdiff_t>(at));
      without_ear = 0;
      continue;
    }
    for (size_t i = 0; ear && i < size; ++i) {
      const uint32_t other = left[i];
      if (other == ia || other == ib || other == ic) continue;
      const Vec2 p = polygon[other];
      if (p == a || p == b || p == c) continue;
      ear = !((b - a).cross(p - a) >= 0 && (c - b).cross(p - b) >= 0 && (a - c).cross(p - c) >= 0);
    }
    if (!ear) {
      ++at, ++without_ear;
      continue;
    }
    triangles.insert(triangles.end(), {ia, ib, ic});
    left.erase(left.begin() + static_cast<std::ptrdiff_t>(at));
    without_ear = 0;
  }
  const double rest =
      (polygon[left[1]] - polygon[left[0]]).cross(polygon[left[2]] - polygon[left[1]]);
  if (rest < 0) return {};  // the outline crosses itself
  if (rest > 0) triangles.insert(triangles.end(), left.begin(), left.end());
  return triangles;
}

std::vector<std::array<Vec2, 2>> clip_to_polygon(Vec2 a, Vec2 b, std::span<const Vec2> polygon) {
  // Cut the segment wherever it meets an edge, then keep the pieces whose middle lies inside.
  std::vector<double> cuts{0, 1};
  const Vec2 along = b - a;
  for (size_t i = 0, j = polygon.size() - 1; i < polygon.size(); j = i++) {
    const Vec2 edge = polygon[i] - polygon[j];
    const double cross = along.cross(edge);
    if (cross == 0) continue;
    const double s = (polygon[j] - a).cross(edge) / cross,
                 t = (polygon[j] - a).cross(along) / cross;
    if (s > 0 && s < 1 && t >= 0 && t <= 1) cuts.push_back(s);
  }
  std::sort(cuts.begin(), cuts.end());
  std::vector<std::array<Vec2, 2>> pieces;
  double open = -1;  // where the piece in the making began
  for (size_t i = 0; i + 1 < cuts.size(); ++i) {
    if (cuts[i + 1] - cuts[i] < 1e-12) continue;
    const bool inside = point_in_polygon(a + along * ((cuts[i] + cuts[i + 1]) / 2), polygon);
    if (inside && open < 0) open = cuts[i];
    if (!inside && open >= 0) {
      pieces.push_back({a + along * open, a + along * cuts[i]});
      open = -1;
    }
  }
  if (open >= 0) pieces.push_back({a + along * open, b});
  return pieces;
}

Vec2 border_point(const Rect& rect, Vec2 from, Vec2 direction) {
  double reach = std::numeric_limits<double>::max();
  if (direction.x != 0) {
    reach = std::min(reach, ((direction.x > 0 ? rect.right() : rect.x) - from.x) / direction.x);
  }
  if (direction.y != 0) {
    reach = std::min(reach, ((direction.y > 0 ? rect.bottom() : rect.y) - from.y) / direction.y);
  }
  return direction == Vec2{} ? from : from + direction * std::max(0.0, reach);
}

}  // namespace kelbrin
