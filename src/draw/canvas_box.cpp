// Rounded, bordered, shadowed boxes with edges that are smooth where they bend and sharp where they
// are straight.
#include <algorithm>
#include <cmath>

#include "draw/canvas.h"

namespace kelbrin {

namespace {

// Points round a box, clockwise from the top left, each with its way outward. Corners have as many
// points in every outline of the same box, so that two outlines can be joined into a ring.
struct Outline {
  static constexpr int MOST = 4 * 18;
  // Plain numbers, which nobody clears first: pages have thousands of boxes.
  struct Point {
    double x, y, way_x, way_y;
    double share;  // how far from the first side to the second
    uint8_t side_before,
        side_after;  // as in Edges; on a corner's arc the two that meet there

    Vec2 at() const { return {x, y}; }
    Vec2 outward() const { return {way_x, way_y}; }
  };
  int count;
  Point points[MOST];
};

struct Corners {
  Vec2 radius[4];
};

// Directions along a quarter circle, worked out once for each number of pieces: pages have
// thousands of corners.
const Vec2* quarter_circle(int pieces) {
  static std::array<std::vector<Vec2>, Outline::MOST / 4> known;
  std::vector<Vec2>& points = known[pieces];
  for (int i = int(points.size()); i <= pieces; ++i) {
    points.push_back(Vec2::from_angle(PI / 2 * i / pieces));
  }
  return points.data();
}

Outline outline_of(const Rect& rect, const Corners& corners, const int steps[4]) {
  constexpr Vec2 DIRECTIONS[4] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
  constexpr uint8_t SIDES[5] = {0, 1, 2, 3, 0};  // left, top, right, bottom
  Outline outline;
  outline.count = 0;
  for (int corner = 0; corner < 4; ++corner) {
    const Vec2 out = DIRECTIONS[corner], radius = corners.radius[corner];
    const Vec2 tip{out.x < 0 ? rect.x : rect.right(), out.y < 0 ? rect.y : rect.bottom()};
    const Vec2 middle = tip - out * radius;
    // A sharp corner has one point for each of its sides, and moves outward along both at once.
    const int pieces = std::max(steps[corner], 1);
    const Vec2* arc = quarter_circle(pieces);
    for (int i = 0; i <= pieces; ++i) {
      // The arc turned to its corner: the first begins pointing left.
      const Vec2 along = arc[i], aside = {-along.y, along.x};
      const Vec2 turned = corner % 2 ? aside : along;
      const Vec2 way = !steps[corner] ? out : corner < 2 ? -turned : turned;
      const Vec2 at = steps[corner] ? middle + way * radius : middle;
      outline.points[outline.count++] = {
          at.x, at.y, way.x, way.y, double(i) / pieces, SIDES[corner], SIDES[corner + 1]};
    }
  }
  return outline;
}

// A colour that may change from the top to the bottom of a box.
struct Fill {
  Color top, bottom;
  double begin, height;
  Color at(double y) const {
    return height > 0 ? top.mix(bottom, float(clamp01((y - begin) / height))) : top;
  }
};

class BoxMaker {
 public:
  BoxMaker(double pixel, Triangles& out) : half_(pixel / 2), out_(out) {}

  // Filled, with an edge that fades over one pixel.
  void fill(const Outline& outline, const Fill& fill) {
    const uint32_t base = start(outline.count * 2);
    for (int i = 0; i < outline.count; ++i) {
      const Vec2 at = outline.points[i].at(), out = outline.points[i].outward() * half_;
      const Color color = fill.at(at.y);
      add(at - out, color);
      add(at + out, color.with_opacity(0));
    }
    fan(base, 2, outline.count);
    join(base, 2, 0, outline.count);
  }

  // The band between two outlines, both edges fading. Sides without a border have no band.
  void ring(const Outline& outer, const Outline& inner, const Color& color, const float width[4]) {
    const uint32_t base = start(outer.count * 4);
    for (int i = 0; i < outer.count; ++i) {
      const Outline::Point& point = outer.points[i];
      const double across = lerp(width[point.side_before], width[point.side_after], point.share);
      const Color seen =
          color.with_opacity(color.a * float(std::clamp(across / (2 * half_), 0.0, 1.0)));
      const Vec2 from = point.at(), to = inner.points[i].at(), apart = to - from;
      Vec2 out = point.outward() * half_;
      // Where a side has no border its two outlines are one, and the band ends there without a
      // ramp.
      if (std::abs(apart.x) < 1e-6) out.x = 0;
      if (std::abs(apart.y) < 1e-6) out.y = 0;
      add(from + out, seen.with_opacity(0));
      add(from - out, seen);
      add(to + out, seen);
      add(to - out, seen.with_opacity(0));
    }
    for (uint32_t band = 0; band < 3; ++band) join(base, 4, band, outer.count);
  }

  // Fades outward over a width, fast at first.
  void shadow(const Outline& outline, const Color& color, double width) {
    constexpr int STEPS = 5;
    const uint32_t base = start(outline.count * (STEPS + 1));
    for (int i = 0; i < outline.count; ++i) {
      for (int k = 0; k <= STEPS; ++k) {
        const double t = double(k) / STEPS, left = 1 - t;
        add(outline.points[i].at() + outline.points[i].outward() * (width * t),
            color.with_opacity(color.a * float(left * left)));
      }
    }
    fan(base, STEPS + 1, outline.count);
    for (uint32_t band = 0; band < STEPS; ++band) join(base, STEPS + 1, band, outline.count);
  }

 private:
  uint32_t start(size_t more) {
    const size_t base = out_.vertices.size();
    out_.vertices.resize(base + more);
    next_ = out_.vertices.data() + base;
    return uint32_t(base);
  }
  void add(Vec2 point, const Color& color) {
    *next_++ = {float(point.x), float(point.y), NO_PICTURE, 0, color};
  }
  // A convex area, from one vertex of each point.
  void fan(uint32_t base, uint32_t stride, int count) {
    uint32_t* out = indices(3 * (count - 2));
    for (uint32_t i = 1; i + 1 < uint32_t(count); ++i) {
      *out++ = base;
      *out++ = base + i * stride;
      *out++ = base + (i + 1) * stride;
    }
  }
  // Quads between two neighbouring vertices of each point, all the way round.
  void join(uint32_t base, uint32_t stride, uint32_t first, int count) {
    uint32_t* out = indices(6 * count);
    uint32_t a = base + uint32_t(count - 1) * stride + first, b = base + first;
    for (int i = 0; i < count; ++i, a = b, b += stride) {
      for (const uint32_t index : {a, a + 1, b + 1, a, b + 1, b}) *out++ = index;
    }
  }
  uint32_t* indices(size_t count) {
    out_.indices.resize(out_.indices.size() + count);
    return out_.indices.data() + out_.indices.size() - count;
  }

  double half_;
  Triangles& out_;
  Vertex* next_ = nullptr;  // the next one to be written
};

}  // namespace

void Canvas::box(const Rect& rect, const BoxLook& look) {
  if (rect.empty()) return;
  // One that is thinner than half a pixel leaves a record without area: what grows later must have
  // something that can be outgrown.
  const Rect outer = on_pixels(rect);
  const bool upright = transform_.x.y == 0 && transform_.y.x == 0;
  const float width[4] = {
      float(whole_pixels(look.border.left)), float(whole_pixels(look.border.top)),
      float(whole_pixels(look.border.right)), float(whole_pixels(look.border.bottom))};
  const bool bordered = look.border_color.a > 0 && *std::max_element(width, width + 4) > 0;
  const bool round = *std::max_element(look.radius.begin(), look.radius.end()) > 0;
  const bool shadowed = look.shadow_color.a > 0 && look.shadow_size > 0;
  const Rect inner{outer.x + width[0], outer.y + width[1],
                   std::max(0.0, outer.w - width[0] - width[2]),
                   std::max(0.0, outer.h - width[1] - width[3])};

  const Color below = look.fill_below.value_or(look.fill);
  const bool filled = look.fill.a > 0 || below.a > 0;
  if (!round && !shadowed && crisp_ && upright) {
    const Rect room = bordered ? inner : outer;
    if (look.fill_below) {
      quad({room.position(), {room.right(), room.y}, room.end(), {room.x, room.bottom()}},
           {look.fill, look.fill, below, below});
    } else if (filled) {
      this->rect(room, look.fill);
    }
    if (!bordered) return;
    const Color& color = look.border_color;
    this->rect({outer.x, outer.y, outer.w, inner.y - outer.y}, color);
    this->rect({outer.x, inner.bottom(), outer.w, outer.bottom() - inner.bottom()}, color);
    this->rect({outer.x, inner.y, inner.x - outer.x, inner.h}, color);
    this->rect({inner.right(), inner.y, outer.right() - inner.right(), inner.h}, color);
    return;
  }

  Corners corners;
  int steps[4];
  for (int i = 0; i < 4; ++i) {
    const double radius = std::clamp(double(look.radius[i]), 0.0, std::min(outer.w, outer.h) / 2);
    corners.radius[i] = {radius, radius};
    // At most a seventh of a pixel off the true arc, as discs are.
    steps[i] = radius > 0 ? std::clamp(int(std::sqrt(radius / pixel()) * 1.5), 3, 16) : 0;
  }
  static Triangles made;
  made.clear();
  BoxMaker maker(pixel(), made);
  const Outline edge = outline_of(outer, corners, steps);
  if (shadowed) {
    maker.shadow(outline_of(outer.moved(look.shadow_offset), corners, steps), look.shadow_color,
                 look.shadow_size);
  }
  // `share` of the border is cut off the box on every side.
  auto inset = [&](double share) {
    const double left = (inner.x - outer.x) * share, top = (inner.y - outer.y) * share;
    const double right = (outer.right() - inner.right()) * share;
    const double bottom = (outer.bottom() - inner.bottom()) * share;
    const Vec2 cuts[4] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
    Corners smaller;
    for (int i = 0; i < 4; ++i) {
      smaller.radius[i] = {std::max(0.0, corners.radius[i].x - cuts[i].x),
                           std::max(0.0, corners.radius[i].y - cuts[i].y)};
    }
    return outline_of({outer.x + left, outer.y + top, std::max(0.0, outer.w - left - right),
                       std::max(0.0, outer.h - top - bottom)},
                      smaller, steps);
  };
  if (filled) {
    // The fill reaches under an opaque border, so that nothing shines through between the two.
    const double share = look.border_color.a > 0.99f ? 0.5 : 1;
    maker.fill(bordered ? inset(share) : edge, {look.fill, below, inner.y, inner.h});
  }
  if (bordered) maker.ring(edge, inset(1), look.border_color, width);
  triangles(made);
}

}  // namespace kelbrin
