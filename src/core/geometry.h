// Points, rectangles, colours and affine maps in 64-bit reals, and the plane geometry the game
// needs.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <span>
#include <vector>

namespace kelbrin {

inline constexpr double PI = std::numbers::pi;
inline constexpr double TAU = 2 * std::numbers::pi;

struct Vec2 {
  double x = 0, y = 0;

  constexpr Vec2 operator+(Vec2 o) const { return {x + o.x, y + o.y}; }
  constexpr Vec2 operator-(Vec2 o) const { return {x - o.x, y - o.y}; }
  constexpr Vec2 operator-() const { return {-x, -y}; }
  constexpr Vec2 operator*(double k) const { return {x * k, y * k}; }
  constexpr Vec2 operator*(Vec2 o) const { return {x * o.x, y * o.y}; }
  constexpr Vec2 operator/(double k) const { return {x / k, y / k}; }
  constexpr Vec2& operator+=(Vec2 o) { return *this = *this + o; }
  constexpr Vec2& operator-=(Vec2 o) { return *this = *this - o; }
  constexpr Vec2& operator*=(double k) { return *this = *this * k; }
  constexpr bool operator==(const Vec2&) const = default;

  constexpr double dot(Vec2 o) const { return x * o.x + y * o.y; }
  constexpr double cross(Vec2 o) const { return x * o.y - y * o.x; }
  constexpr double length_squared() const { return dot(*this); }
  double length() const { return std::sqrt(length_squared()); }
  double distance(Vec2 o) const { return (*this - o).length(); }
  double angle() const { return std::atan2(y, x); }
  // Zero stays zero.
  Vec2 normalized() const {
    const double size = length();
    return size > 0 ? *this / size : Vec2{};
  }
  Vec2 rotated(double angle) const {
    const double c = std::cos(angle), s = std::sin(angle);
    return {x * c - y * s, x * s + y * c};
  }
  constexpr Vec2 lerp(Vec2 to, double t) const { return *this + (to - *this) * t; }
  static Vec2 from_angle(double angle) { return {std::cos(angle), std::sin(angle)}; }
};

struct Vec3 {
  double x = 0, y = 0, z = 0;
  constexpr Vec3 operator+(Vec3 o) const { return {x + o.x, y + o.y, z + o.z}; }
  constexpr Vec3 operator-(Vec3 o) const { return {x - o.x, y - o.y, z - o.z}; }
  constexpr Vec3 operator*(double k) const { return {x * k, y * k, z * k}; }
  constexpr bool operator==(const Vec3&) const = default;
  constexpr double dot(Vec3 o) const { return x * o.x + y * o.y + z * o.z; }
  constexpr Vec3 cross(Vec3 o) const {
    return {y * o.z - z * o.y, z * o.x - x * o.z, x * o.y - y * o.x};
  }
  double length() const { return std::sqrt(dot(*this)); }
  Vec3 normalized() const {
    const double size = length();
    return size > 0 ? *this * (1 / size) : Vec3{};
  }
};

struct Cell {
  int x = 0, y = 0;
  constexpr bool operator==(const Cell&) const = default;
  constexpr Cell operator+(Cell o) const { return {x + o.x, y + o.y}; }
  constexpr Cell operator-(Cell o) const { return {x - o.x, y - o.y}; }
  constexpr Vec2 centre() const { return {x + 0.5, y + 0.5}; }
  // Points from outside can lie anywhere, or nowhere: they get a cell that no field reaches.
  static Cell of(Vec2 point) { return {whole(point.x), whole(point.y)}; }

 private:
  static int whole(double v) {
    return static_cast<int>(std::floor(std::max(-1e8, std::min(v, 1e8))));
  }
};

// Half-open: the right and bottom edges do not belong to it.
struct Rect {
  double x = 0, y = 0, w = 0, h = 0;

  constexpr bool operator==(const Rect&) const = default;
  constexpr Vec2 position() const { return {x, y}; }
  constexpr Vec2 size() const { return {w, h}; }
  constexpr Vec2 centre() const { return {x + w / 2, y + h / 2}; }
  constexpr double right() const { return x + w; }
  constexpr double bottom() const { return y + h; }
  constexpr Vec2 end() const { return {x + w, y + h}; }
  constexpr bool empty() const { return w <= 0 || h <= 0; }
  constexpr bool contains(Vec2 p) const {
    return p.x >= x && p.y >= y && p.x < x + w && p.y < y + h;
  }
  // Borders may touch.
  constexpr bool encloses(const Rect& o) const {
    return o.x >= x && o.y >= y && o.right() <= right() && o.bottom() <= bottom();
  }
  // Touching does not count.
  constexpr bool overlaps(const Rect& o) const {
    return x < o.right() && o.x < right() && y < o.bottom() && o.y < bottom();
  }
  constexpr Rect grown(double by) const { return {x - by, y - by, w + 2 * by, h + 2 * by}; }
  constexpr Rect moved(Vec2 by) const { return {x + by.x, y + by.y, w, h}; }
  // An empty rectangle is neutral.
  constexpr Rect united(const Rect& o) const {
    if (empty()) return o;
    if (o.empty()) return *this;
    const double left = std::min(x, o.x), top = std::min(y, o.y);
    return {left, top, std::max(right(), o.right()) - left, std::max(bottom(), o.bottom()) - top};
  }
  constexpr Rect clipped(const Rect& o) const {
    const double left = std::max(x, o.x), top = std::max(y, o.y);
    const double w1 = std::min(right(), o.right()) - left,
                 h1 = std::min(bottom(), o.bottom()) - top;
    return w1 <= 0 || h1 <= 0 ? Rect{left, top, 0, 0} : Rect{left, top, w1, h1};
  }
  static constexpr Rect around(Vec2 centre, Vec2 size) {
    return {centre.x - size.x / 2, centre.y - size.y / 2, size.x, size.y};
  }
  static constexpr Rect between(Vec2 a, Vec2 b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::abs(a.x - b.x), std::abs(a.y - b.y)};
  }
};

struct CellRect {
  int x = 0, y = 0, w = 0, h = 0;
  constexpr bool operator==(const CellRect&) const = default;
  constexpr int right() const { return x + w; }
  constexpr int bottom() const { return y + h; }
  constexpr bool empty() const { return w <= 0 || h <= 0; }
  constexpr bool contains(Cell c) const {
    return c.x >= x && c.y >= y && c.x < x + w && c.y < y + h;
  }
  constexpr bool overlaps(const CellRect& o) const {
    return x < o.right() && o.x < right() && y < o.bottom() && o.y < bottom();
  }
  constexpr CellRect grown(int by) const { return {x - by, y - by, w + 2 * by, h + 2 * by}; }
  constexpr CellRect clipped(const CellRect& o) const {
    const int left = std::max(x, o.x), top = std::max(y, o.y);
    return {left, top, std::max(0, std::min(right(), o.right()) - left),
            std::max(0, std::min(bottom(), o.bottom()) - top)};
  }
  constexpr CellRect united(const CellRect& o) const {
    if (empty()) return o;
    if (o.empty()) return *this;
    const int left = std::min(x, o.x), top = std::min(y, o.y);
    return {left, top, std::max(right(), o.right()) - left, std::max(bottom(), o.bottom()) - top};
  }
  constexpr Rect real() const { return {double(x), double(y), double(w), double(h)}; }
  // Calls with every cell, row by row.
  template <class Call>
  constexpr void each(Call call) const {
    for (int row = y; row < bottom(); ++row) {
      for (int column = x; column < right(); ++column) call(Cell{column, row});
    }
  }
};

// Affine map of the plane: a point becomes x · p.x + y · p.y + origin.
struct Transform {
  Vec2 x{1, 0}, y{0, 1}, origin;

  constexpr bool operator==(const Transform&) const = default;
  constexpr Vec2 operator*(Vec2 p) const { return x * p.x + y * p.y + origin; }
  constexpr Vec2 direction(Vec2 v) const { return x * v.x + y * v.y; }
  constexpr Transform operator*(const Transform& inner) const {
    return {direction(inner.x), direction(inner.y), *this * inner.origin};
  }
  constexpr double determinant() const { return x.cross(y); }
  // A map that flattens the plane has no inverse; the answer is then all zero.
  constexpr Transform inverse() const {
    const double d = determinant();
    if (d == 0) return {{0, 0}, {0, 0}, {0, 0}};
    Transform back{{y.y / d, -x.y / d}, {-y.x / d, x.x / d}, {}};
    back.origin = -back.direction(origin);
    return back;
  }
  constexpr bool only_moves() const { return x == Vec2{1, 0} && y == Vec2{0, 1}; }
  static constexpr Transform move(Vec2 by) { return {{1, 0}, {0, 1}, by}; }
  static constexpr Transform scale(Vec2 by) { return {{by.x, 0}, {0, by.y}, {}}; }
  static Transform rotate(double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    return {{c, s}, {-s, c}, {}};
  }
  // The smallest upright rectangle around the mapped one.
  Rect bounds(const Rect& rect) const;
};

// Red, green, blue and opacity, usually 0 to 1 but never clamped here.
struct Color {
  float r = 1, g = 1, b = 1, a = 1;

  constexpr bool operator==(const Color&) const = default;
  constexpr Color operator*(const Color& o) const { return {r * o.r, g * o.g, b * o.b, a * o.a}; }
  constexpr Color lighten(float k) const {
    return {r + (1 - r) * k, g + (1 - g) * k, b + (1 - b) * k, a};
  }
  constexpr Color darken(float k) const { return {r * (1 - k), g * (1 - k), b * (1 - k), a}; }
  constexpr Color mix(const Color& o, float t) const {
    return {r + (o.r - r) * t, g + (o.g - g) * t, b + (o.b - b) * t, a + (o.a - a) * t};
  }
  constexpr Color with_opacity(float opacity) const { return {r, g, b, opacity}; }
  static constexpr Color rgb(uint32_t hex, float opacity = 1) {
    return {((hex >> 16) & 255) / 255.0f, ((hex >> 8) & 255) / 255.0f, (hex & 255) / 255.0f,
            opacity};
  }
  // Hue, saturation and value from 0 to 1.
  static Color hsv(float hue, float saturation, float value, float opacity = 1);
};

inline double clamp01(double v) {
  return std::clamp(v, 0.0, 1.0);
}
constexpr double lerp(double a, double b, double t) {
  return a + (b - a) * t;
}
// From 0 to 1 like t itself, but slowly at both ends.
constexpr double soft_step(double t) {
  return t * t * (3 - 2 * t);
}
// Nearest multiple of a step, halves upward. Steps like 0.05 divide by a whole number, which keeps
// the written number short.
inline double snapped(double value, double step) {
  const double parts = 1 / step;
  if (parts == std::round(parts)) return std::floor(value * parts + 0.5) / parts;
  return std::floor(value / step + 0.5) * step;
}
// Equal but for a rest of rounding.
inline bool nearly_equal(double a, double b) {
  const double difference = std::abs(a - b);
  return a == b || difference < 1e-5 || difference < 1e-5 * std::max(std::abs(a), std::abs(b));
}

// The shorter way from one direction to another, from -π to below π.
double angle_difference(double from, double to);
// The same direction from 0 to below 2π.
double positive_angle(double angle);

Vec2 nearest_on_segment(Vec2 point, Vec2 a, Vec2 b);
double segment_distance(Vec2 point, Vec2 a, Vec2 b);
struct SegmentPair {
  Vec2 on_first, on_second;
};
SegmentPair nearest_between_segments(Vec2 a0, Vec2 a1, Vec2 b0, Vec2 b1);

// A rectangle turned about its centre: half sizes along its own axes.
struct TurnedRect {
  Vec2 centre, half;
  double angle = 0;
  bool contains(Vec2 point) const;
  std::array<Vec2, 4> corners() const;
  // 0 when the segment touches it.
  double segment_distance(Vec2 a, Vec2 b) const;
};

// Any winding; a point on the border gives either answer.
bool point_in_polygon(Vec2 point, std::span<const Vec2> polygon);
// Indices into the given points, three a triangle; none for an outline without area or one that
// crosses itself.
std::vector<uint32_t> triangulate(std::span<const Vec2> polygon);
// The pieces of a segment inside a polygon, also a concave one, in order from a to b.
std::vector<std::array<Vec2, 2>> clip_to_polygon(Vec2 a, Vec2 b, std::span<const Vec2> polygon);
// Where a ray from inside a rectangle leaves it.
Vec2 border_point(const Rect& rect, Vec2 from, Vec2 direction);

}  // namespace kelbrin
