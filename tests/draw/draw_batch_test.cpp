// The numbers behind smooth lines, arcs and discs.
#include <gtest/gtest.h>

#include "draw/canvas_batch.h"

namespace kelbrin {
namespace {

using Batch = IsoV2CanvasBatch;
constexpr Color RED{1, 0, 0, 1};

TEST(DrawBatch, strokes_are_full_in_the_middle_and_fade_over_their_ramp) {
  struct Case {
    double width, clear, opaque;
  };
  // The ramps of a hair line overlap across its middle.
  for (const Case& c :
       {Case{2, 1.625, 0.375}, {1, 1.125, -0.125}, {0.5, 0.5625, -0.0625}, {10, 5.625, 4.375}}) {
    Batch batch;
    batch.segment({0, 0}, {10, 0}, RED, c.width);
    const auto& v = batch.triangles().vertices;
    ASSERT_EQ(v.size(), 8u);
    EXPECT_EQ(batch.triangles().indices.size(), 18u);
    EXPECT_FLOAT_EQ(v[0].y, float(-c.clear)) << c.width;
    EXPECT_FLOAT_EQ(v[1].y, float(-c.opaque));
    EXPECT_FLOAT_EQ(v[3].y, float(c.clear));
    EXPECT_EQ(v[0].color, (Color{1, 0, 0, 0}));
    EXPECT_EQ(v[1].color, RED);
  }
}

TEST(DrawBatch, joins_are_mitred_up_to_twice_the_width) {
  Batch batch;
  const Vec2 corner[] = {{0, 0}, {10, 0}, {10, 10}};
  batch.stroke(corner, RED, 2);
  const auto& v = batch.triangles().vertices;
  EXPECT_NEAR(v[4].x, 10 + 1.625, 1e-5);
  EXPECT_NEAR(v[4].y, -1.625, 1e-5);

  Batch sharp;
  const Vec2 spike[] = {{0, 0}, {10, 0}, {0, 1}};
  sharp.stroke(spike, RED, 2);
  const Vertex& tip = sharp.triangles().vertices[4];
  EXPECT_NEAR(std::hypot(tip.x - 10, tip.y), 2 * 1.625, 1e-3);

  Batch back;
  const Vec2 there_and_back[] = {{0, 0}, {10, 0}, {2, 0}};
  back.stroke(there_and_back, RED, 2);
  for (int i = 4; i < 8; ++i) EXPECT_FLOAT_EQ(back.triangles().vertices[i].x, 10);
}

TEST(DrawBatch, closed_outlines_meet_without_a_gap) {
  Batch batch;
  batch.arc({5, 5}, 20, 0, 3 * PI, 33, RED, 3);  // never more than one full turn
  const auto& v = batch.triangles().vertices;
  ASSERT_EQ(v.size(), 33u * 4);
  for (size_t i = 0; i < 4; ++i) {
    EXPECT_NEAR(v[i].x, v[32 * 4 + i].x, 1e-4);
    EXPECT_NEAR(v[i].y, v[32 * 4 + i].y, 1e-4);
  }
}

TEST(DrawBatch, discs_have_at_least_twelve_sides) {
  for (const auto& [radius, sides] : {std::pair{0.0, 12}, {12.9, 12}, {50.9, 50}}) {
    Batch batch;
    batch.disc({0, 0}, radius, RED);
    EXPECT_EQ(batch.triangles().vertices.size(), size_t(1 + 2 * sides)) << radius;
    EXPECT_EQ(batch.triangles().indices.size(), size_t(9 * sides));
    EXPECT_NEAR(batch.triangles().vertices[2].x, radius + 0.625, 1e-4);
  }
}

TEST(DrawBatch, what_has_no_area_adds_nothing) {
  Batch batch;
  const Vec2 points[] = {{0, 0}, {5, 5}};
  const Vec2 flat[] = {{0, 0}, {5, 5}, {10, 10}};
  batch.polygon(points, RED);
  batch.polygon(flat, RED);
  batch.line({3, 3}, {3, 3}, RED, 4);
  batch.stroke(std::span(points, 1), RED, 2);
  batch.arc({0, 0}, 5, 0, 1, 1, RED, 2);
  EXPECT_TRUE(batch.empty());
  EXPECT_TRUE(batch.triangles().vertices.empty());
}

TEST(DrawBatch, ramps_keep_their_width_on_zoomed_maps) {
  Batch batch(0.5);  // two screen pixels a unit
  batch.segment({0, 0}, {10, 0}, RED, 4);
  const auto& v = batch.triangles().vertices;
  EXPECT_FLOAT_EQ(v[1].y - v[0].y, 0.625f);
}

}  // namespace
}  // namespace kelbrin
