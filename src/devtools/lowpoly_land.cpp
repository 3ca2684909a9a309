#include "devtools/lowpoly_land.h"

#include <algorithm>
#include <cmath>

namespace kelbrin::LowpolyLand {

namespace {

constexpr double PLATEAU = 4.0, LOW = 0.8;  // heights of the land
constexpr double RIVER_LEVEL = 3.7, LAKE_LEVEL = 0.5;
constexpr double CLIFF = 0.8;   // `edge` from the middle of the cliff to its ends
constexpr int WATER_SUB = 2;    // parts of a water cell, each way
constexpr double FLOOR = -2.0;  // where the land is cut off below

constexpr Color GRASS{0.4f, 0.58f, 0.24f}, GRASS_DARK{0.33f, 0.5f, 0.21f},
    ROCK{0.52f, 0.47f, 0.42f}, SAND{0.78f, 0.7f, 0.49f}, BED{0.47f, 0.42f, 0.33f},
    SKIRT{0.36f, 0.29f, 0.22f}, PINE{0.16f, 0.36f, 0.2f};
constexpr Cell NEIGHBOURS[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}};

// Distance from the middle of the river.
double river(Vec2 p) {
  return std::abs(p.y - (8 + 1.2 * std::sin(0.35 * p.x)));
}
// Below 1 inside the lake, and in the pool that joins the falls to it.
double lake(Vec2 p) {
  const Vec2 pool = (p - Vec2{23.2, 9.6}) / 2.1;
  return std::min(Vec2{(p.x - 31) / 7.5, (p.y - 9.5) / 6}.length_squared(), pool.length_squared());
}
// From 0 to below 1, always the same for the same numbers.
double rnd(double i, double j) {
  const double wave = std::sin(127.1 * i + 311.7 * j) * 43758.5453;
  return wave - std::floor(wave);
}
double smooth(double from, double to, double x) {
  return soft_step(clamp01((x - from) / (to - from)));
}

double ground_height(int i, int j) {
  const Vec2 p{double(i), double(j)};
  const double e = edge(p), t = clamp01((e + 0.7) / 1.4);
  double h = lerp(LOW, PLATEAU, t);
  h += 0.22 * rnd(i, j) + 1.2 * (rnd(j, i) - 0.5) * t * (1 - t);
  if (e > -CLIFF) {
    constexpr double BANKS = 2.2;
    if (river(p) < BANKS) h -= (1 - river(p) / BANKS) * 1.1;
  } else {
    constexpr double BOTTOM = -0.5;
    h = lerp(BOTTOM, h, smooth(0.55, 1.4, lake(p)));
  }
  return h;
}

bool is_water(Cell cell) {
  const Vec2 p = cell.centre();
  return (edge(p) > -CLIFF && river(p) < 1.5) || lake(p) < 1;
}
bool has_water_beside(Cell cell) {
  return std::ranges::any_of(NEIGHBOURS, [&](Cell step) { return is_water(cell + step); });
}
double water_level(Vec2 p, double bed) {
  if (edge(p) >= CLIFF) return RIVER_LEVEL;
  return edge(p) <= -CLIFF ? LAKE_LEVEL : bed + 0.3;
}
float water_kind(Vec2 p) {
  if (std::abs(edge(p)) < CLIFF) return 1;
  return edge(p) > 0 ? 0.5f : 0;
}

Color lit(Vec3 a, Vec3 b, Vec3 c, const Color& color) {
  const Vec3 light = Vec3{-0.6, -0.3, 0.75}.normalized();
  const auto flat = [](Vec3 v) { return Vec3{v.x, v.y, v.z * ZS}; };
  Vec3 normal = flat(b - a).cross(flat(c - a)).normalized();
  if (normal.z < 0) normal = normal * -1;
  const float bright = float(0.6 + 0.55 * std::max(normal.dot(light), 0.0));
  return color * Color{bright, bright, bright};
}

class Builder {
 public:
  Builder() {
    for (int j = 0; j <= N; ++j) {
      for (int i = 0; i <= N; ++i) heights_.push_back(float(ground_height(i, j)));
    }
  }
  Triangles build();

 private:
  struct Corners {
    Vec3 top, right, bottom, left;
    double lowest() const { return std::min({top.z, right.z, bottom.z, left.z}); }
    double rise() const { return std::max({top.z, right.z, bottom.z, left.z}) - lowest(); }
    double middle() const { return (top.z + right.z + bottom.z + left.z) / 4; }
  };
  Vec3 ground(int i, int j) const {
    return {double(i), double(j), heights_[size_t(j) * (N + 1) + size_t(i)]};
  }
  Corners corners(Cell c) const {
    return {ground(c.x, c.y), ground(c.x + 1, c.y), ground(c.x + 1, c.y + 1), ground(c.x, c.y + 1)};
  }

  void add_ground(Cell cell);
  void add_water(Cell cell);
  void add_pine(Cell cell);
  void add_skirt();
  bool has_pine(Cell cell) const;

  void vertex(Vec3 point, Vec2 uv, const Color& color) {
    const Vec2 at = project(point);
    made_.indices.push_back(uint32_t(made_.vertices.size()));
    made_.vertices.push_back({float(at.x), float(at.y), float(uv.x), float(uv.y), color});
  }
  void triangle(Vec3 a, Vec3 b, Vec3 c, const Color& color) {
    for (const Vec3& point : {a, b, c}) vertex(point, {-1, -1}, color);
  }
  void lit_triangle(Vec3 a, Vec3 b, Vec3 c, const Color& color) {
    triangle(a, b, c, lit(a, b, c, color));
  }

  std::vector<float> heights_;  // of the cells' corners, row by row
  Vec2 foot_ = falls_foot();
  Triangles made_;
};

void Builder::add_ground(Cell cell) {
  const Corners at = corners(cell);
  const float r = float(rnd(cell.x + 0.3, cell.y + 0.7));
  Color color = GRASS.mix(GRASS_DARK, r);
  if (is_water(cell)) {
    color = BED;
  } else if (at.rise() > 1) {
    color = ROCK.darken(0.15f * r);
  } else if (has_water_beside(cell) && at.lowest() < RIVER_LEVEL + 0.2) {
    color = SAND.darken(0.08f * r);
  }
  lit_triangle(at.top, at.right, at.left, color);
  lit_triangle(at.left, at.right, at.bottom, color.darken(0.03f));
}

void Builder::add_water(Cell cell) {
  constexpr double SIDE = 1.0 / WATER_SUB, SPLASH = 3.5;  // cells
  const Corners at = corners(cell);
  const auto point = [&](double x, double y) {
    const Vec2 p = Vec2{double(cell.x), double(cell.y)} + Vec2{x, y};
    const double bed = lerp(lerp(at.top.z, at.right.z, x), lerp(at.left.z, at.bottom.z, x), y);
    const double level = water_level(p, bed);
    const double splash = edge(p) > -CLIFF ? 0 : clamp01(1 - p.distance(foot_) / SPLASH);
    vertex({p.x, p.y, level}, p,
           {float(clamp01((level - bed) / 1.2)), water_kind(p), float(splash), float(level / 8)});
  };
  for (int diagonal = 0; diagonal <= 2 * (WATER_SUB - 1); ++diagonal) {
    for (int a = 0; a < WATER_SUB; ++a) {
      const int b = diagonal - a;
      if (b < 0 || b >= WATER_SUB) continue;
      const double x = a * SIDE, y = b * SIDE;
      point(x, y), point(x + SIDE, y), point(x, y + SIDE);
      point(x, y + SIDE), point(x + SIDE, y), point(x + SIDE, y + SIDE);
    }
  }
}

bool Builder::has_pine(Cell cell) const {
  const bool in_wood = std::sin(0.5 * cell.x) * std::sin(0.6 * cell.y + 1) > 0.4;
  return corners(cell).rise() <= 0.6 && !has_water_beside(cell) &&
         rnd(1.7 * cell.x, 2.3 * cell.y) < (in_wood ? 0.35 : 0.05);
}

void Builder::add_pine(Cell cell) {
  constexpr int SIDES = 5;
  const double size = 0.8 + 0.5 * rnd(cell.y, cell.x), turn = 2 * rnd(cell.x, cell.y);
  const Vec2 centre = cell.centre();
  const Vec3 foot{centre.x, centre.y, corners(cell).middle()};
  constexpr double TRUNK = 0.06;
  lit_triangle(foot + Vec3{-TRUNK, 0, 0}, foot + Vec3{TRUNK, 0, 0},
               foot + Vec3{0, TRUNK, 0.8 * size}, SKIRT);
  for (int tier = 0; tier < 2; ++tier) {
    const Vec3 middle = foot + Vec3{0, 0, (0.8 + 1.3 * tier) * size};
    const auto ring = [&](int k) {
      const Vec2 p = Vec2::from_angle(TAU * k / SIDES + turn) * ((0.42 - 0.12 * tier) * size);
      return middle + Vec3{p.x, p.y, 0};
    };
    std::array<std::array<Vec3, 2>, SIDES> faces;
    for (int k = 0; k < SIDES; ++k) faces[size_t(k)] = {ring(k), ring(k + 1)};
    std::ranges::sort(faces, {}, [](const std::array<Vec3, 2>& face) {
      return face[0].x + face[1].x + face[0].y + face[1].y;
    });
    for (const auto& [a, b] : faces) lit_triangle(middle + Vec3{0, 0, 2.2 * size}, a, b, PINE);
  }
}

// The cut through the land at its two near sides.
void Builder::add_skirt() {
  const auto wall = [this](Vec3 a, Vec3 b, const Color& color) {
    const Vec3 below_a{a.x, a.y, FLOOR}, below_b{b.x, b.y, FLOOR};
    triangle(a, b, below_a, color);
    triangle(below_a, b, below_b, color);
  };
  for (int i = 0; i < N; ++i) {
    wall(ground(i, N), ground(i + 1, N), SKIRT);
    wall(ground(N, i), ground(N, i + 1), SKIRT.darken(0.2f));
  }
}

Triangles Builder::build() {
  for (int diagonal = 0; diagonal <= 2 * (N - 1); ++diagonal) {
    std::vector<Cell> pines;
    for (int x = std::max(0, diagonal - N + 1); x <= std::min(diagonal, N - 1); ++x) {
      const Cell cell{x, diagonal - x};
      add_ground(cell);
      if (is_water(cell)) {
        add_water(cell);
      } else if (has_pine(cell)) {
        pines.push_back(cell);
      }
    }
    for (const Cell cell : pines) add_pine(cell);
  }
  add_skirt();
  return std::move(made_);
}

}  // namespace

Vec2 project(Vec3 point) {
  return {(point.x - point.y) * CELL.x, (point.x + point.y) * CELL.y - point.z * LEVEL_PX};
}

double edge(Vec2 p) {
  const double east = 22 + 1.5 * std::sin(0.45 * p.y) + 0.8 * std::sin(1.3 * p.y + 1) - p.x;
  return std::min(east, 28 + 1.5 * std::sin(0.4 * p.x + 2) - p.y);
}

Vec2 falls_foot() {
  for (int k = 0; k < 400; ++k) {
    const double x = 15 + 0.05 * k;
    const Vec2 p{x, 8 + 1.2 * std::sin(0.35 * x)};
    if (edge(p) < -CLIFF) return p;
  }
  return {};
}

Triangles triangles() {
  return Builder().build();
}

}  // namespace kelbrin::LowpolyLand
