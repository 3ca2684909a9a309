// Hashes, geometry, projection, noise, grid search and formulas.
#include <limits>

#include <gtest/gtest.h>

#include "core/expression.h"
#include "core/geometry.h"
#include "core/grid_search.h"
#include "core/hashes.h"
#include "core/noise.h"
#include "core/projection.h"
#include "core/random.h"

namespace kelbrin {
namespace {

TEST(Hashes, fixed_numbers) {
  EXPECT_EQ(next_state(12345), 1406932606);
  EXPECT_EQ(world_hash(0, 0), 1962891159044714849);
  EXPECT_EQ(world_hash(5000, 7), 7650443571332965039);
  EXPECT_NEAR(actor_unit(1, 2), 0.555873, 1e-6);
  EXPECT_EQ(hash01(1, 0, 0), 0.3225203243902683);
  EXPECT_EQ(hash01(159, 159, 74), 0.5743727688169354);
  EXPECT_EQ(terrain_hash(0, 0), 1662500873120536558);
  EXPECT_EQ(terrain_hash(1, 1), 1574731543797565417);
}

TEST(Geometry, triangulates_any_winding) {
  const std::vector<Vec2> shape{{0, 0}, {4, 0}, {4, 4}, {2, 1}, {0, 4}};
  std::vector<Vec2> turned(shape.rbegin(), shape.rend());
  for (const auto& polygon : {shape, turned}) {
    const auto triangles = triangulate(polygon);
    ASSERT_EQ(triangles.size(), 9u);
    double area = 0;
    for (size_t i = 0; i < triangles.size(); i += 3) {
      const Vec2 a = polygon[triangles[i]], b = polygon[triangles[i + 1]],
                 c = polygon[triangles[i + 2]];
      area += std::abs((b - a).cross(c - a)) / 2;
    }
    EXPECT_DOUBLE_EQ(area, 10);
  }
  EXPECT_TRUE(triangulate(std::vector<Vec2>{{0, 0}, {1, 1}, {2, 2}}).empty());
  EXPECT_TRUE(triangulate(std::vector<Vec2>{{0, 0}, {1, 1}}).empty());
  EXPECT_TRUE(triangulate(std::vector<Vec2>{{0, 0}, {4, 0}, {1, 2}, {3, 2}}).empty()) << "crosses";
  EXPECT_TRUE(triangulate(std::vector<Vec2>{{0, 0}, {4, 4}, {4, 0}, {0, 2}}).empty()) << "crosses";
}

TEST(Geometry, segments_and_turned_rectangles) {
  const auto crossing = nearest_between_segments({0, 0}, {2, 2}, {0, 2}, {2, 0});
  EXPECT_EQ(crossing.on_first, crossing.on_second);
  const auto apart = nearest_between_segments({0, 0}, {0, 0}, {3, -1}, {3, 5});
  EXPECT_EQ(apart.on_second, (Vec2{3, 0}));
  const TurnedRect rect{{0, 0}, {2, 1}, PI / 2};
  EXPECT_NEAR(rect.segment_distance({3, -5}, {3, 5}), 2, 1e-12);
  EXPECT_EQ(rect.segment_distance({-5, 0}, {5, 0}), 0);
}

TEST(Geometry, every_point_has_a_cell) {
  EXPECT_EQ(Cell::of({-0.1, 2.9}), Cell(-1, 2));
  const double odd[] = {1e300, -1e300, std::numeric_limits<double>::infinity(), std::nan("")};
  for (const double x : odd) EXPECT_GE(std::abs(Cell::of({x, 0}).x), 100'000'000) << x;
}

TEST(Geometry, angles) {
  EXPECT_NEAR(angle_difference(0.1, TAU - 0.1), -0.2, 1e-12);
  EXPECT_EQ(angle_difference(0, PI), -PI);
  EXPECT_EQ(positive_angle(-1e-20), 0);
}

TEST(Geometry, transform_inverse) {
  const Transform map = Transform::move({3, 4}) * Transform::rotate(0.7) * Transform::scale({2, 5});
  const Vec2 back = map.inverse() * (map * Vec2{7, -2});
  EXPECT_NEAR(back.x, 7, 1e-9);
  EXPECT_NEAR(back.y, -2, 1e-9);
}

TEST(Projection, points_and_light) {
  using namespace IsoV2Math;
  EXPECT_EQ(project({1, 0}), (Vec2{32, 16}));
  EXPECT_EQ(project({1, 1}, 1), (Vec2{0, 0}));
  const Vec2 back = unproject(project({3.25, 7.5}, 2), 2);
  EXPECT_EQ(back, (Vec2{3.25, 7.5}));
  EXPECT_DOUBLE_EQ(shade_normal({0, 0, 1}), 1);
  EXPECT_NEAR(shade_normal(SHADE_LIGHT), 1.11, 1e-9);
  EXPECT_NEAR(shade_normal({}), 0.7525, 1e-9);
  EXPECT_DOUBLE_EQ(shade({0, 0, 0}, {1, 0, 1}, {0, 1, 0}), shade({0, 0, 0}, {0, 1, 0}, {1, 0, 1}));
  const std::vector<Vec2> triangle{{0, 0}, {4, 0}, {0, 4}};
  EXPECT_DOUBLE_EQ(polygon_distance({-1, 2}, triangle), 1);
  const std::vector<Vec2> square{{0.5, 0.5}, {2.5, 0.5}, {2.5, 2.5}, {0.5, 2.5}};
  const auto lines = grid_inside(square);
  ASSERT_EQ(lines.size(), 4u);
  EXPECT_EQ(lines[1].line, 2);
  EXPECT_NEAR(lines[1].from.y, 0.5, 1e-12);
}

TEST(Geometry, snapped_numbers_stay_short) {
  EXPECT_EQ(snapped(0.1501, 0.05), 0.15);
  EXPECT_EQ(snapped(-7.4, 5), -5);
}

TEST(Noise, seamless_and_in_range) {
  const GradientNoise noise(7);
  EXPECT_NEAR(noise.octaves(0.3, 0.7, 3, 200), noise.octaves(200.3, 0.7, 3, 200), 1e-9);
  for (double y = 0; y < 4; y += 0.37) {
    EXPECT_NEAR(noise.octaves(0.01, y, 2, 4), noise.octaves(4.01, y, 2, 4), 1e-9);
    EXPECT_LE(std::abs(noise.at(y * 3.1, -y)), 1);
  }
}

TEST(GridSearch, ways_around_walls) {
  GridSearch grid({-2, -2, 20, 20});
  for (int y = -2; y < 17; ++y) grid.set_open({5, y}, false);
  const auto path = grid.path({0, 0}, {10, 0});
  ASSERT_FALSE(path.empty());
  EXPECT_EQ(path.front(), (Cell{0, 0}));
  EXPECT_EQ(path.back(), (Cell{10, 0}));
  for (size_t i = 1; i < path.size(); ++i) {
    const Cell step = path[i] - path[i - 1];
    EXPECT_TRUE(grid.is_open(path[i]));
    EXPECT_LE(std::abs(step.x), 1);
    EXPECT_LE(std::abs(step.y), 1);
    if (step.x && step.y) {
      EXPECT_TRUE(grid.is_open({path[i].x, path[i - 1].y}) &&
                  grid.is_open({path[i - 1].x, path[i].y}));
    }
  }
  grid.set_open({5, 17}, false);
  EXPECT_TRUE(grid.path({0, 0}, {10, 0}).empty());
  EXPECT_EQ(grid.path({0, 0}, {10, 0}, true).back(), (Cell{4, 0}));
  grid.flood({0, 0});
  EXPECT_EQ(grid.flooded({3, 4}), 4);
  EXPECT_EQ(grid.flooded({10, 0}), -1);
  EXPECT_TRUE(grid.path({100, 0}, {0, 0}).empty());
}

TEST(Expression, formulas) {
  const std::string_view names[] = {"base", "jet.near"};
  const double values[] = {10, 0.5};
  struct Case {
    const char* text;
    double expected;
  } cases[] = {{"base * (1 + jet.near) - 2", 13},
               {"-base + 4 / 2 * 3", -4},
               {"min(base, 3) + max(1, 2)", 5},
               {"min(base, 3, 2) + max(1, 2, 4, 3)", 6},
               {"lerp(0, base, jet.near)", 5},
               {"clamp(base, 0, 1)", 1},
               {"round(2.5) - floor(1.9) + ceil(0.1)", 3},
               {"abs(-3) - -2", 5},
               {"10 - 2 - 3", 5}};
  for (const auto& test : cases) {
    std::string reason;
    const auto formula = Expression::compile(test.text, names, &reason);
    ASSERT_TRUE(formula) << test.text << ": " << reason;
    EXPECT_DOUBLE_EQ(formula->evaluate(values), test.expected) << test.text;
  }
  EXPECT_EQ(Expression::compile("1 / 0", names)->evaluate(values),
            std::numeric_limits<double>::infinity());
  for (const char* text :
       {"", "1 +", "(1", "other", "sin(1)", "min(1)", "1 2", "2 ** 3", "system('x')"}) {
    std::string reason;
    EXPECT_FALSE(Expression::compile(text, names, &reason)) << text;
    EXPECT_FALSE(reason.empty());
  }
  EXPECT_FALSE(Expression::compile(std::string(201, '1'), names));
  EXPECT_TRUE(Expression::compile(std::string(100, '-') + "1", names));
}

}  // namespace
}  // namespace kelbrin
