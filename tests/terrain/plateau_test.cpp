// Outlines, ramps and cliffs of plateaus, and what of them closes cells.
#include <cmath>

#include <gtest/gtest.h>

#include "core/projection.h"
#include "terrain/cubes.h"
#include "terrain/grid_plateau.h"
#include "terrain/maps.h"
#include "terrain/terrain.h"

namespace kelbrin {

void PrintTo(const Vec2& point, std::ostream* out) {
  *out << "(" << point.x << ", " << point.y << ")";
}

namespace {

using enum CubeZone::Kind;
using Part = TierTile::Part;

double area(std::span<const Vec2> polygon) {
  double twice = 0;
  for (size_t i = 0; i < polygon.size(); ++i) {
    twice += polygon[i].cross(polygon[(i + 1) % polygon.size()]);
  }
  return std::abs(twice) / 2;
}

TEST(PlateauCases, regions_cover_the_quarters_of_their_corners) {
  for (int kind = 0; kind < 16; ++kind) {
    SCOPED_TRACE(kind);
    const std::vector<Vec2> region = PlateauCases::region(kind);
    const bool saddle = kind == 5 || kind == 10;
    EXPECT_EQ(area(region), saddle ? 3 : __builtin_popcount(unsigned(kind)));
    const bool edge = kind != 0 && kind != 15 && !saddle;
    EXPECT_EQ(PlateauCases::edge_ends(kind) != nullptr, edge);
    EXPECT_NEAR(PlateauCases::case_normal(kind).length(), edge, 1e-9);
  }
  EXPECT_EQ(PlateauCases::region(7),
            (std::vector<Vec2>{{0, 0}, {2, 0}, {2, 2}, {1, 2}, {1, 1}, {0, 1}}));
  EXPECT_EQ(PlateauCases::case_normal(3), (Vec2{0, 1}));
}

TEST(PlateauTier, built_in_plateau_has_four_ramps_and_one_outline) {
  const IsoV2PlateauTier tier(1, IsoV2GridPlateau::built_in());
  ASSERT_EQ(tier.ramps().size(), 4u);
  const TierRamp& north = tier.ramps()[0];
  EXPECT_EQ(north.letter, 'n');
  EXPECT_EQ(north.u0, -57);
  EXPECT_EQ(north.u1, -53);
  const double x = 70;
  EXPECT_EQ(tier.height({x, 53}), 0);
  EXPECT_EQ(tier.height({x, 55}), 1.5);
  EXPECT_EQ(tier.height({x, 57.5}), 3);
  EXPECT_TRUE(tier.on_ramp({x, 55}));
  EXPECT_FALSE(tier.on_top({x, 55}));

  ASSERT_EQ(tier.loops().size(), 1u);
  EXPECT_EQ(tier.tile({-1, 9})->part, Part::FULL) << "closed over the border of the layer";
  EXPECT_EQ(tier.ends().size(), 8u) << "two walls for each ramp";
  for (const RampEndGroup& group : tier.ends()) {
    EXPECT_EQ(group.key.size(), 4u);
    for (const TierTile* tile : group.tiles) EXPECT_EQ(tile->part, Part::END);
  }
  EXPECT_LT(tier.distance({72, 65}), -3);
  EXPECT_NEAR(tier.distance({50, 62}), 7, 1e-9);
}

TEST(PlateauTier, cliffs_run_down_along_ramps) {
  const IsoV2PlateauTier inner(1, {{1, 1}, {"XXXXX", "XXXXX", "XXeee", "XXeee", "XXXXX"}}),
      outer(1, {{1, 1}, {"XX...", "XXEEE", "XXEEE", "XX..."}});
  // Side walls of the inner one grow toward its foot, those of the outer one shrink.
  const TierTile& wall = *inner.tile({3, 1});
  EXPECT_EQ(wall.part, Part::END);
  EXPECT_LT(wall.cliff[0], wall.cliff[2]);
  EXPECT_EQ(inner.tile({1, 2})->part, Part::NONE) << "the upper end is level with the top";
  const TierTile& side = *outer.tile({3, 0});
  EXPECT_EQ(side.part, Part::END);
  EXPECT_GT(side.cliff[0], side.cliff[2]);
  EXPECT_EQ(outer.tile({4, 1})->part, Part::NONE) << "the foot is level with the ground";
}

TEST(PlateauTier, ramp_without_walls_is_level_ground) {
  const IsoV2PlateauTier tier(2, {{1, 1}, {"...", ".n.", "..."}});
  ASSERT_EQ(tier.ramps().size(), 1u);
  EXPECT_FALSE(tier.ramps()[0].bounded());
  EXPECT_EQ(tier.height({4, 4}), 3);
  EXPECT_EQ(tier.cubes().heights[Cell(4, 4)], CubeModel::NO_HEIGHT);
  EXPECT_EQ(tier.distance({0, 0}), std::numeric_limits<double>::infinity());
}

TEST(PlateauTier, hides_what_stands_behind_it) {
  const IsoV2PlateauTier tier(1, {{11, 11}, {"XX", "XX"}});
  const auto hides = [&tier](Vec2 point, double lift) {
    return tier.hides(IsoV2Math::project(point, lift), lift);
  };
  EXPECT_TRUE(hides({9.5, 9.5}, 0));
  EXPECT_FALSE(hides({7, 7}, 0));
  EXPECT_FALSE(hides({16, 16}, 0));
  EXPECT_FALSE(hides({9.5, 9.5}, 3));
}

TEST(PlateauTier, pieces_round_a_picture_lie_where_the_cliff_is) {
  const IsoV2PlateauTier tier(1, {{11, 11}, {"XXX", "XXX", "XXX"}});
  const TierTile &front = *tier.tile({1, 2}), &back = *tier.tile({1, -1});
  ASSERT_EQ(front.kind, 3);
  const std::vector<Quad> wall = tier.backing(front, PlateauCases::case_normal(3));
  ASSERT_EQ(wall.size(), 1u);
  EXPECT_EQ(wall[0][0], IsoV2Math::project(front.a, 3));
  EXPECT_EQ(wall[0][3], IsoV2Math::project(front.a + Vec2{0, 0.7}, 0));
  EXPECT_EQ(tier.face_rims(front).size(), 1u);
  EXPECT_TRUE(tier.turf(front).empty());
  EXPECT_TRUE(tier.face_rims(back).empty());
  EXPECT_EQ(tier.turf(back).size(), 1u);
  EXPECT_TRUE(tier.occluders(front).empty()) << "nothing of the plateau lies before its front";
}

// ── Cubes ──

TEST(Cubes, one_square_with_its_cliff) {
  const TerrainRef terrain =
      ground_of({{"plateau", layer({10, 10}, {"X"})}, {"water", layer({0, 0}, {})}});
  const CubeModel& cubes = terrain->plateau.tier(1)->cubes();
  EXPECT_EQ(cubes.heights[Cell(11, 11)], 3);
  EXPECT_EQ(cubes.zones[Cell(10, 11)], (CubeZone{3, 4, TOP}));
  EXPECT_EQ(cubes.zones[Cell(8, 13)], (CubeZone{0, 1, LOW}));
  EXPECT_EQ(cubes.zones[Cell(7, 10)], CubeZone{});
  EXPECT_EQ(IsoV2Cubes::closed_cells(terrain->plateau).size(), 36u);
  EXPECT_EQ(IsoV2Cubes::height_at(terrain->plateau, {10, 10}), 3);
  EXPECT_EQ(IsoV2Cubes::height_at(terrain->plateau, {9, 10}), -1);
}

TEST(Cubes, ramps_are_open_from_end_to_end) {
  const TerrainRef terrain =
      ground_of({{"plateau", layer({21, 21}, {"XXXXXXXX", "XXXXXXXX", "XXXXXeee", "XXXXXeee",
                                              "XXXXXeee", "XXXXXeee", "XXXXXXXX", "XXXXXXXX"})},
                 {"water", layer({0, 0}, {})}});
  const IsoV2PlateauTier& tier = *terrain->plateau.tier(1);
  std::string way, wall, steps;
  for (int x = 27; x < 41; ++x) {
    way += terrain->plateau.blocks(Cell{x, 28}.centre()) ? '#' : '.';
    wall += terrain->plateau.blocks(Cell{x, 25}.centre()) ? '#' : '.';
    steps += std::to_string(std::max(IsoV2Cubes::height_at(terrain->plateau, {x, 28}), 0));
  }
  EXPECT_EQ(way, "..............");
  EXPECT_EQ(steps, "33332211000000");
  EXPECT_NE(wall.find("#####"), wall.npos);
  const IsoV2Cubes::RampNoses noses =
      IsoV2Cubes::ramp_noses(tier, tier.ramps()[0], tier.cubes().heights);
  EXPECT_EQ(noses.ends.size(), 4u);
  EXPECT_EQ(noses.ends.at(0)[0].x, 37);
  // The smooth surface falls from one nose to the next.
  const CubeModel::Corners& corners = *tier.cubes().corners({33, 28});
  EXPECT_GT(corners[0], corners[1]);
}

TEST(Cubes, water_lies_lower_and_falls) {
  const TerrainRef terrain =
      ground_of({{"plateau", layer({21, 21}, {"XXXXX", "XXXXX", "XXXXX", "..#.."})},
                 {"water", layer({21, 21}, {"..W..", "..W..", "..W..", "..W..", "..W..", "..W.."})},
                 {"falls", layer({21, 21}, {"", "", "", "..F.."})}});
  const CubeModel& cubes = terrain->plateau.tier(1)->cubes();
  EXPECT_EQ(cubes.heights[Cell(25, 25)], 2);
  EXPECT_EQ(cubes.zones[Cell(25, 26)], (CubeZone{2, 4, FALL}));
  EXPECT_EQ(cubes.zones[Cell(25, 27)], (CubeZone{0, 4, FALL}));
  EXPECT_EQ(cubes.zones[Cell(25, 28)], (CubeZone{0, 4, FALL}));
  EXPECT_EQ(cubes.zones[Cell(25, 29)], (CubeZone{0, 1, FOAM}));
  EXPECT_EQ(cubes.zones[Cell(25, 31)].kind, NONE);
  EXPECT_FALSE(terrain->plateau.blocks(Cell{25, 30}.centre()));
  EXPECT_TRUE(terrain->plateau.tier(1)->falls_at({2, 2}));
  EXPECT_FALSE(terrain->plateau.tier(1)->falls_at({0, 2}));
}

TEST(Cubes, ridge_falls_by_steps_and_ends_at_its_walls) {
  const TerrainRef terrain = ground_of({{"plateau", layer({0, 0}, {})},
                                        {"ridge", layer({21, 21}, {"X#"})},
                                        {"water", layer({0, 0}, {})}});
  ASSERT_EQ(terrain->plateau.tiers().size(), 2u);
  const CubeModel& cubes = terrain->plateau.tier(2)->cubes();
  std::string row;
  for (int x = 17; x < 28; ++x) row += std::to_string(std::max<int>(cubes.heights[{x, 21}], 0));
  EXPECT_EQ(row, "00123300000");
  EXPECT_TRUE(cubes.band[Cell(18, 21)]);
  EXPECT_EQ(terrain->height_at({22, 22}), 0) << "a ridge adds no height";
  EXPECT_EQ(terrain->plateau.max_height(), 3);
}

TEST(Cubes, nothing_closes_under_a_bridge) {
  const TerrainRef terrain = ground_of({{"plateau", layer({21, 21}, {"XX", "XX"})},
                                        {"water", layer({0, 0}, {})},
                                        {"bridge", layer({25, 21}, {"B"})}});
  EXPECT_FALSE(terrain->plateau.blocks(Cell{25, 21}.centre()));
  EXPECT_TRUE(terrain->plateau.blocks(Cell{25, 23}.centre()));
}

}  // namespace
}  // namespace kelbrin
