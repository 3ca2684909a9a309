// What goes behind and over the picture of a plateau's edge.
#include <algorithm>
#include <bit>
#include <cmath>

#include "core/projection.h"
#include "terrain/grid_plateau.h"
#include "terrain/plateau_tier.h"

namespace kelbrin {

using namespace PlateauCases;

// One straight piece of an edge, with its rim at the height of the cliff there.
struct IsoV2PlateauTier::Face {
  Vec2 a, b;
  double ha, hb;
  Vec2 along;   // unit vectors
  Vec2 normal;  // away from the tier

  bool seen() const { return !faces_away(normal); }
  Vec2 rim_a() const { return IsoV2Math::project(a, ha); }
  Vec2 rim_b() const { return IsoV2Math::project(b, hb); }
};

// Points of the map on the screen, as high as the top.
Quad IsoV2PlateauTier::at_top(const Quad& points) const {
  Quad screen;
  std::ranges::transform(points, screen.begin(),
                         [this](Vec2 point) { return IsoV2Math::project(point, top()); });
  return screen;
}

std::vector<IsoV2PlateauTier::Face> IsoV2PlateauTier::faces(const TierTile& tile) const {
  const std::vector<Vec2> path = edge_path(tile);
  const auto [first, middle, last] = tile.cliff;
  const double heights[] = {first, path.size() == 3 ? middle : last, last};
  std::vector<Face> faces;
  for (size_t i = 0; i + 1 < path.size(); ++i) {
    Face face{path[i], path[i + 1], base_ + heights[i], base_ + heights[i + 1]};
    face.along = (face.b - face.a).normalized();
    face.normal = {face.along.y, -face.along.x};
    if (covers((face.a + face.b) / 2 + face.normal * 0.2)) face.normal = -face.normal;
    faces.push_back(face);
  }
  return faces;
}

std::vector<Quad> IsoV2PlateauTier::backing(const TierTile& tile, Vec2 normal) const {
  // Where three corners are high the picture's own rock fills the bend.
  constexpr int INNER[] = {7, 11, 13, 14};
  if (std::ranges::find(INNER, tile.kind) != std::end(INNER)) return {};
  std::vector<Face> faces = this->faces(tile);
  for (Face& face : faces) {
    face.normal = {face.along.y, -face.along.x};
    if (face.normal.dot(normal) < 0) face.normal = -face.normal;
  }
  // A point's foot moves out with all faces that meet there and can be seen.
  const auto outward = [&faces](size_t point) {
    Vec2 sum;
    if (point > 0 && faces[point - 1].seen()) sum += faces[point - 1].normal;
    if (point < faces.size() && faces[point].seen()) sum += faces[point].normal;
    return sum * DROP;
  };
  std::vector<Quad> quads;
  for (size_t i = 0; i < faces.size(); ++i) {
    const Face& face = faces[i];
    if (!face.seen()) continue;
    quads.push_back({face.rim_a(), face.rim_b(), IsoV2Math::project(face.b + outward(i + 1), base_),
                     IsoV2Math::project(face.a + outward(i), base_)});
  }
  return quads;
}

std::vector<std::array<Vec2, 2>> IsoV2PlateauTier::face_rims(const TierTile& tile) const {
  std::vector<std::array<Vec2, 2>> rims;
  for (const Face& face : faces(tile)) {
    if (face.seen()) rims.push_back({face.rim_a(), face.rim_b()});
  }
  return rims;
}

// The turf of a picture stands out over the edge, and its corners are round.
std::vector<Quad> IsoV2PlateauTier::turf(const TierTile& tile) const {
  constexpr double RIM = 0.28, BEND = 0.5, ROUND = 0.5;  // cells
  const int high_corners = std::popcount(unsigned(tile.kind));
  const Vec2 middle = tile.origin + Vec2{1, 1};
  std::vector<Quad> quads;
  for (const Face& face : faces(tile)) {
    if (face.seen()) continue;
    const auto end = [&](Vec2 point, Vec2 inward) {
      return high_corners == 1 && point == middle ? point + inward * ROUND : point;
    };
    const Vec2 a = end(face.a, face.along), b = end(face.b, -face.along), out = face.normal * RIM;
    quads.push_back(at_top({a, b, b + out, a + out}));
  }
  if (high_corners == 3) {
    const Vec2 normal = case_normal(tile.kind);
    const Vec2 x{std::copysign(BEND, normal.x), 0}, y{0, std::copysign(BEND, normal.y)};
    quads.push_back(at_top({middle, middle + x, middle + x + y, middle + y}));
  }
  return quads;
}

std::vector<OccluderTriangle> IsoV2PlateauTier::occluders(const TierTile& tile) const {
  constexpr double AHEAD = 6, SIDE = 5;  // cells before a cliff, and past its ends
  std::vector<OccluderTriangle> triangles;
  if (flat_) return triangles;
  std::vector<Face> lines = faces(tile);
  std::erase_if(lines, [](const Face& face) { return !face.seen(); });
  if (lines.empty()) return triangles;

  const auto ahead = [&lines](std::span<const Vec2> polygon) {
    return std::ranges::any_of(lines, [&](const Face& line) {
      const double length = line.a.distance(line.b);
      bool before = false;
      for (const Vec2 point : polygon) {
        const double d = (point - line.a).dot(line.normal), s = (point - line.a).dot(line.along);
        if (d <= -0.01 || d >= AHEAD || s <= -SIDE || s >= length + SIDE) return false;
        before |= d > 0.01;
      }
      return before;
    });
  };
  const auto add = [&triangles](std::span<const Vec2> polygon, std::span<const double> heights,
                                std::span<const double> lights) {
    const std::vector<uint32_t> corners = triangulate(polygon);
    for (size_t i = 0; i + 2 < corners.size(); i += 3) {
      OccluderTriangle triangle;
      for (size_t k = 0; k < 3; ++k) {
        const uint32_t corner = corners[i + k];
        triangle.map[k] = polygon[corner];
        triangle.screen[k] = IsoV2Math::project(polygon[corner], heights[corner]);
        triangle.light[k] = lights[corner];
      }
      triangles.push_back(triangle);
    }
  };

  // 1. Tops.
  for (const TierTile& other : tiles_) {
    if (other.top.size() < 3 || !ahead(other.top)) continue;
    add(other.top, std::vector(other.top.size(), top()), std::vector(other.top.size(), 1.0));
  }
  // 2. Ramps, lit by their slope except where they are level with the ground.
  for (const TierRamp& ramp : ramps_) {
    for (const Cell cell : ramp.cells) {
      const Cell at = layer_.corner(cell);
      Vec2 square[4];
      double heights[4], lights[4];
      for (int k = 0; k < 4; ++k) {
        square[k] = CORNER_AT[k] + Vec2{double(at.x), double(at.y)};
        heights[k] = ramp_floor(ramp, square[k]);
      }
      if (!ahead(square)) continue;
      const auto raised = [&](int k) { return Vec3{square[k].x, square[k].y, heights[k]}; };
      const double slope = IsoV2Math::shade(raised(0), raised(1), raised(2));
      for (int k = 0; k < 4; ++k) {
        lights[k] = heights[k] == top() || heights[k] == base_ ? 1 : slope;
      }
      add(square, heights, lights);
    }
  }
  return triangles;
}

}  // namespace kelbrin
