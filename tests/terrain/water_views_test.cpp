// Waterfalls, bridges and what the lake's shaders are told: the numbers behind the pictures.
#include <gtest/gtest.h>

#include "core/files.h"
#include "draw/pixels.h"
#include "terrain/bridge.h"
#include "terrain/grid_plateau.h"
#include "terrain/maps.h"
#include "terrain/terrain.h"
#include "terrain/views/bridge_view.h"
#include "terrain/views/falls.h"
#include "terrain/views/lake_maps.h"
#include "terrain/views/shore.h"
#include "terrain/views/waterline.h"

namespace kelbrin {
namespace {

// Whatever the length: no gap, the picture runs on where slices meet, and both ends are its own.
TEST(Falls, slices_cover_every_length) {
  const Falls::Span picture{0, 40, 360, 400};
  for (const double length : {20.0, 180.0, 320.0, 321.0, 500.0, 2048.0}) {
    SCOPED_TRACE(length);
    const std::vector<Falls::Slice> slices = Falls::slices(picture, length, 24);
    EXPECT_EQ(slices.front().from, picture.start);
    EXPECT_EQ(slices.front().at, -40);
    EXPECT_EQ(slices.back().to, picture.end);
    EXPECT_NEAR(slices.back().end, length + 40, 1e-9);
    for (size_t i = 0; i + 1 < slices.size(); ++i) {
      const Falls::Slice &one = slices[i], &next = slices[i + 1];
      EXPECT_NEAR(one.to - one.from, one.end - one.at, 1e-9);
      if (next.seen_from == 0) {  // fades in over the one before
        EXPECT_LE(next.end, one.end + 1e-9);
      } else {
        EXPECT_NEAR(next.at, one.end, 1e-9);
        EXPECT_NEAR(next.from, one.to, 1e-9);
      }
    }
  }
  EXPECT_EQ(Falls::slices(picture, 320, 24).size(), 1u);
  const auto stretched = Falls::slices({0, 0, 50, 50}, 500, 24);  // too narrow to repeat
  ASSERT_EQ(stretched.size(), 1u);
  EXPECT_EQ(stretched[0].end, 500);
}

TEST(Falls, faces_join_to_chains) {
  const auto face = [](Vec2 a, Vec2 b, bool away = true) {
    return Falls::Face{.a = a, .b = b, .normal = {0, away ? -1.0 : 1.0}, .top = 3, .away = away};
  };
  // Given out of order and one of them the wrong way round; a ring, and one that faces the viewer.
  const Falls::Face faces[] = {face({2, 0}, {3, 0}),       face({0, 0}, {1, 0}),
                               face({2, 0}, {1, 0}),       face({9, 9}, {10, 9}),
                               face({10, 9}, {9, 10}),     face({9, 10}, {9, 9}),
                               face({3, 0}, {4, 0}, false)};
  const std::vector<Falls::Face> chained = Falls::chains(faces);
  ASSERT_EQ(chained.size(), std::size(faces));
  for (int i = 0; i < 3; ++i) {
    EXPECT_NEAR(chained[size_t(i)].u0, i / 3.0, 1e-9);
    EXPECT_NEAR(chained[size_t(i)].u1, (i + 1) / 3.0, 1e-9);
    EXPECT_EQ(chained[size_t(i)].run, 3);
    if (i) EXPECT_EQ(chained[size_t(i)].a, chained[size_t(i) - 1].b);
  }
  EXPECT_EQ(chained.back().b, chained[chained.size() - 3].a) << "the ring closes";
  EXPECT_EQ(Falls::runs(chained).size(), 1u);
}

TEST(Bridges, rails_and_piers_stand_on_the_outer_sides) {
  const TerrainRef terrain = ground_of({{"water", layer({20, 20}, {".WW.", ".WW."})},
                                        {"bridge", layer({20, 20}, {"BBBB", "BBBB"})}});
  EXPECT_EQ(terrain->bridge.span({1, 0}), (Cell{1, 0}));
  struct Case {
    Cell cell;
    size_t front, back, piers;
  };
  for (const Case& c : {Case{{0, 0}, 0, 2, 0}, {{1, 0}, 0, 2, 1}, {{2, 1}, 2, 0, 1}}) {
    EXPECT_EQ(IsoV2BridgeView::rails_of(terrain->bridge, c.cell, true).size(), c.front) << c.cell.x;
    EXPECT_EQ(IsoV2BridgeView::rails_of(terrain->bridge, c.cell, false).size(), c.back) << c.cell.x;
    EXPECT_EQ(IsoV2BridgeView::piers_of(terrain->bridge, c.cell).size(), c.piers) << c.cell.x;
  }
}

TEST(LakeMaps, every_px_finds_the_nearest_seed) {
  const Rect place{10, 20, 12, 8};
  const Cell size{48, 32};
  const Vec2 seeds[] = {{11.1, 21.2}, {20.9, 22.3}, {15.5, 27.9}, {99, 99}};
  const std::vector<float> found = IsoV2Shore::seed_distances(seeds, place, size, 4);
  double most_off = 0;
  for (int y = 0; y < size.y; ++y) {
    for (int x = 0; x < size.x; ++x) {
      double least = 1e9;
      for (const Vec2 seed : std::span(seeds).first(3)) {
        least = std::min(least, ((seed - place.position()) * 4).distance(Cell{x, y}.centre()));
      }
      most_off = std::max(most_off, std::abs(found[size_t(y * size.x + x)] - least));
    }
  }
  EXPECT_LT(most_off, 1) << "px";
  EXPECT_GT(IsoV2Shore::seed_distances({}, place, size, 4)[0], 1e4);
}

// The packaged pictures belong to the packaged map; another one gets a shore of its own.
TEST(LakeMaps, lakes_lie_where_the_map_has_water) {
  const TerrainRef lands[] = {
      IsoV2Terrain::generated(),
      ground_of({{"plateau", layer({0, 0}, {})},
                 {"water", layer({41, 31}, {"WWWW....", "WWWW....", "WWWWWWWW", "....WWWW"})}})};
  for (const TerrainRef& terrain : lands) {
    const auto lake = IsoV2Shore::lake_field(*terrain);
    ASSERT_TRUE(lake);
    int wet = 0, dry = 0;
    for (int y = 0; y < IsoV2Terrain::SIZE.y; ++y) {
      for (int x = 0; x < IsoV2Terrain::SIZE.x; ++x) {
        const Vec2 point = Cell{x, y}.centre();
        const double depth = terrain->water.water_depth(point);
        if (std::abs(depth) < 0.9 || terrain->plateau.covers(point)) continue;
        EXPECT_EQ(lake->depth_at(point) > 0, depth > 0) << x << ", " << y;
        ++(depth > 0 ? wet : dry);
      }
    }
    EXPECT_GT(wet, 20);
    EXPECT_GT(dry, 1000);
  }
  EXPECT_FALSE(IsoV2Shore::lake_field(*ground_of({{"water", layer({0, 0}, {})}})));
}

TEST(Waterline, columns_stand_on_their_lowest_px) {
  const TerrainRef terrain = IsoV2Terrain::generated();
  IsoV2Waterline waterline(*terrain);
  Pixels picture(4, 300);
  for (int y = 0; y < 300; ++y) picture.set(0, y, {9, 9, 9, 255});
  for (int y = 100; y <= 206; ++y) picture.set(1, y, {9, 9, 9, 255});
  for (int y = 100; y <= 207; ++y) picture.set(2, y, {9, 9, 9, 200});
  IsoObject object{.kind = "rock", .texture = Texture::from_pixels(picture)};
  EXPECT_EQ(waterline.mask_for(object)->bottoms, (std::vector{299, 206, 207, -1}));
  // Of a cliff only what reaches well below its rim counts.
  object.kind = "edge";
  object.face_rims = {{Vec2{0, 200}, Vec2{4, 200}}};
  EXPECT_EQ(waterline.mask_for(object)->bottoms, (std::vector{299, -1, 207, -1}));
  EXPECT_EQ(waterline.contact_points(object, 1).size(), 2u);
}

}  // namespace
}  // namespace kelbrin
