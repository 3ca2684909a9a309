// What goes behind and over the picture of a plateau's edge.
#include <algorithm>

#include "core/projection.h"
#include "terrain/grid_plateau.h"
#include "terrain/plateau_tier.h"

namespace kelbrin {

using namespace IsoV2GridPlateau;

// One straight piece of an edge, with its rim at the height of the cliff there.
struct IsoV2PlateauTier::Face {
  Vec2 a, b;
  double ha, hb;
  Vec2 along;   // unit vectors
  Vec2 normal;  // away from the tier

  bool seen() const { return !faces_away(normal); }
  // Moved outward by cells.
  Vec2 rim_a(double by = 0) const { return IsoV2Math::project(a + normal * by, ha); }
  Vec2 rim_b(double by = 0) const { return IsoV2Math::project(b + normal * by, hb); }
};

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

std::vector<Quad> IsoV2PlateauTier::top_backing(const TierTile& tile) const {
  constexpr double SOLID = 0.42, STRIP = 0.6;  // cells: how far the two bands reach
  std::vector<Quad> quads;
  for (const Face& face : faces(tile)) {
    if (face.seen()) continue;
    for (const auto [near, far] : {std::pair(0.0, SOLID), std::pair(SOLID, STRIP)}) {
      quads.push_back({face.rim_a(near), face.rim_b(near), face.rim_b(far), face.rim_a(far)});
    }
  }
  return quads;
}

std::vector<OccluderTriangle> IsoV2PlateauTier::occluders(const TierTile& tile) const {
  constexpr double AHEAD = 6, SIDE = 3;  // cells before a cliff, and past its ends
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
    if (other.top.size() < 3 || !ahead(other.top) || wet(other.origin)) continue;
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
