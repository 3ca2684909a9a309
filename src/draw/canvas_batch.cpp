// The tessellation of smooth lines, arcs and discs.
#include "draw/canvas_batch.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "draw/canvas.h"

namespace kelbrin {

namespace {

// The unit vector of a direction, turned a quarter; zero for a line without length.
Vec2 side_of(Vec2 from, Vec2 to) {
  const Vec2 along = (to - from).normalized();
  return {along.y, -along.x};
}

bool coincide(Vec2 a, Vec2 b) {
  // Compares with a tolerance because the last point of a full circle, worked out from its angle,
  // misses the first by a rounding error.
  return nearly_equal(a.x, b.x) && nearly_equal(a.y, b.y);
}

void add_quad(std::vector<uint32_t>& indices, uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
  // The corners must come in order round the quad, since both triangles share the diagonal from a
  // to c.
  indices.insert(indices.end(), {a, b, c, a, c, d});
}

}  // namespace

uint32_t IsoV2CanvasBatch::add(Vec2 point, const Color& color) {
  triangles_.vertices.push_back({float(point.x), float(point.y), NO_PICTURE, 0, color});
  return uint32_t(triangles_.vertices.size() - 1);
}

void IsoV2CanvasBatch::polygon(std::span<const Vec2> points, const Color& color) {
  const std::vector<Color> colors(points.size(), color);
  shaded(points, colors);
}

void IsoV2CanvasBatch::shaded(std::span<const Vec2> points, std::span<const Color> colors,
                              std::span<const Vec2> uvs) {
  // Triangulated before any vertex is added, so an outline that fails, or has too few colours,
  // leaves the batch as it was.
  const std::vector<uint32_t> indices = triangulate(points);
  if (indices.empty() || colors.size() < points.size()) return;
  const auto base = uint32_t(triangles_.vertices.size());
  for (size_t i = 0; i < points.size(); ++i) {
    add(points[i], colors[i]);
    // A point without a texture coordinate keeps NO_PICTURE and isn't counted, which makes draw()
    // drop the texture for the whole batch.
    if (i >= uvs.size()) continue;
    triangles_.vertices.back().u = float(uvs[i].x);
    triangles_.vertices.back().v = float(uvs[i].y);
    ++uv_count_;
  }
  for (uint32_t index : indices) triangles_.indices.push_back(base + index);
}

void IsoV2CanvasBatch::line(Vec2 a, Vec2 b, const Color& color, double width) {
  const Vec2 side = side_of(b, a) * (width / 2);
  polygon(std::array{a + side, b + side, b - side, a - side}, color);
}

void IsoV2CanvasBatch::stroke(std::span<const Vec2> points, const Color& color, double width) {
  const size_t count = points.size();
  if (count < 2) return;
  // Half the ramp, which is centred on the line's edge and shrinks with lines thinner than a
  // pixel. With width 4 and pixel 1 it is 0.625: full colour reaches 1.375 from the middle, and
  // the fade ends at 2.625.
  const double feather = FEATHER * std::min(width / pixel_, 1.0) / 2 * pixel_;
  const double opaque = width / 2 - feather, clear = width / 2 + feather;
  const Color faded = color.with_opacity(0);
  const bool closed = coincide(points.front(), points.back());
  const Vec2 first = side_of(points[0], points[1]);
  const auto base = uint32_t(triangles_.vertices.size());

  // In a closed line the first point joins onto the last segment and the last point onto the
  // first, so both ends get the same corner and meet without a notch.
  Vec2 before = closed ? side_of(points[count - 2], points[0]) : first;
  for (size_t i = 0; i < count; ++i) {
    Vec2 after = before;
    if (i + 1 < count) {
      after = side_of(points[i], points[i + 1]);
    } else if (closed) {
      after = first;
    }
    Vec2 join = (before + after).normalized();
    // Lengthening the join keeps the width constant round a corner: a right angle gives 1 / 0.707,
    // about 1.41. Turns sharper than 120 degrees stop at 2, or their spikes would grow without
    // limit.
    join = join / std::max(join.dot(after), MITER_MIN);
    before = after;
    add(points[i] + join * clear, faded);
    add(points[i] + join * opaque, color);
    add(points[i] - join * opaque, color);
    add(points[i] - join * clear, faded);
  }
  // Three bands between neighbouring points: soft, full, soft.
  for (uint32_t i = 0; i + 1 < count; ++i) {
    for (uint32_t band = 0; band < 3; ++band) {
      // Each point owns four vertices, so v + 4 is the same edge at the next point.
      const uint32_t v = base + 4 * i + band;
      add_quad(triangles_.indices, v, v + 1, v + 5, v + 4);
    }
  }
}

void IsoV2CanvasBatch::segment(Vec2 a, Vec2 b, const Color& color, double width) {
  stroke(std::array{a, b}, color, width);
}

void IsoV2CanvasBatch::arc(Vec2 centre, double radius, double from, double to, int count,
                           const Color& color, double width) {
  // Also keeps the division by count - 1 below from dividing by zero.
  if (count < 2) return;
  const double sweep = std::clamp(to - from, -TAU, TAU);
  std::vector<Vec2> points(count);
  for (int i = 0; i < count; ++i) {
    points[i] = centre + Vec2::from_angle(from + sweep * i / (count - 1)) * radius;
  }
  stroke(points, color, width);
}

void IsoV2CanvasBatch::disc(Vec2 centre, double radius, const Color& color, int sides) {
  // Capped before the cast, so a huge radius can't overflow the int. Radius 40 at pixel 0.5 gives
  // 80 sides.
  if (sides <= 0) sides = int(std::min(radius / pixel_, 1000.0));
  sides = std::max(sides, DISC_MIN_SIDES);
  const double ramp = FEATHER * pixel_ / 2;
  const double inner = std::max(radius - ramp, 0.0), outer = radius + ramp;
  const uint32_t middle = add(centre, color);
  for (int i = 0; i < sides; ++i) {
    const Vec2 direction = Vec2::from_angle(TAU * i / sides);
    add(centre + direction * inner, color);
    add(centre + direction * outer, color.with_opacity(0));
    // Inner and outer vertices alternate after the centre; the modulo leads the last side back to
    // the first pair.
    const uint32_t a = middle + 1 + 2 * i, b = middle + 1 + 2 * ((i + 1) % sides);
    triangles_.indices.insert(triangles_.indices.end(), {middle, a, b});
    add_quad(triangles_.indices, a, a + 1, b + 1, b);
  }
}

void IsoV2CanvasBatch::draw(Canvas& canvas, const TextureRef& texture) {
  if (!triangles_.indices.empty()) {
    if (!texture || uv_count_ != triangles_.vertices.size()) {
      for (Vertex& vertex : triangles_.vertices) vertex.u = NO_PICTURE;
    }
    canvas.triangles(triangles_, texture);
  }
  triangles_.clear();
  // Must return to zero along with the vertices, as draw() compares the two counts.
  uv_count_ = 0;
}

}  // namespace kelbrin
