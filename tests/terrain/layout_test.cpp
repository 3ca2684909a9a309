// Where plots, roads, woods and small things lie on the generated base world.
#include "terrain/layout.h"

#include <limits>
#include <set>

#include <gtest/gtest.h>

#include "fields/prop_art.h"
#include "terrain/cubes.h"
#include "terrain/grid_plateau.h"
#include "terrain/grid_water.h"
#include "terrain/maps.h"
#include "terrain/placement.h"
#include "terrain/terrain.h"

namespace kelbrin {
namespace {

constexpr double INFINITE = std::numeric_limits<double>::infinity();
using IsoV2Layout::Zone;

TEST(Layout, built_in_land_use) {
  const OwnMap map({});
  EXPECT_EQ(IsoV2Layout::slot_rect("hq"), (CellRect{70, 65, 5, 5}));
  EXPECT_EQ(IsoV2Layout::drill_cells()[0].cell, (Cell{45, 74}));
  EXPECT_EQ(IsoV2Layout::road_distance({73, 30}), -1);
  EXPECT_EQ(IsoV2Layout::paved_distance({73, 30}), -2);
  EXPECT_EQ(IsoV2Layout::zone_at({50, 67}), Zone::GRAVEL);
  EXPECT_EQ(IsoV2Layout::zone_at({60, 100}), Zone::MEADOW);
  EXPECT_EQ(IsoV2Layout::zone_at({20, 20}), Zone::NONE);
  IsoV2Layout::pads_follow_game = true;
  EXPECT_TRUE(IsoV2Layout::pad_rects().empty());
  EXPECT_EQ(IsoV2Layout::pad_distance({72, 67}, {}), INFINITE);
  EXPECT_LT(IsoV2Layout::slot_distance({72, 67}), 0) << "plots are kept free before they are used";
  IsoV2Layout::pads_follow_game = false;
  EXPECT_EQ(IsoV2Layout::pad_rects().size(), IsoV2Layout::buildings().size());
}

TEST(Layout, map_drawn_from_cells_lists_everything) {
  const OwnMap map({{"source", "cells"},
                    {"slots", Dict{{"hq", List{30, 40}}}},
                    {"roads", List{List{10, 10, 2, 20}}},
                    {"marks", List{List{50, 50, "t"}, List{52, 60, "s"}, List{53, 61, "S"}}},
                    {"plateau", layer({0, 0}, {})},
                    {"water", layer({0, 0}, {})}});
  EXPECT_TRUE(IsoV2Layout::on_map("hq"));
  EXPECT_EQ(IsoV2Layout::slot_rect("hq"), (CellRect{30, 40, 5, 5}));
  EXPECT_FALSE(IsoV2Layout::on_map("power"));
  EXPECT_TRUE(IsoV2Layout::ore().empty());
  EXPECT_EQ(IsoV2Layout::ore_distance({46, 75}), INFINITE);
  EXPECT_EQ(IsoV2Layout::road_distance({11, 15}), -1);
  ASSERT_EQ(IsoV2Layout::trees().size(), 1u);
  EXPECT_EQ(IsoV2Layout::trees()[0].cell, (Cell{50, 50}));
  EXPECT_EQ(IsoV2Layout::rocks().size(), 1u);
  EXPECT_EQ(IsoV2Layout::big_rocks().size(), 1u);
  EXPECT_TRUE(IsoV2Layout::decor().empty());
}

// Of what the rules place by themselves, nothing stands in the way of anything else.
TEST(Placement, things_keep_clear_of_each_other) {
  const OwnMap map({});
  std::set<std::pair<int, int>> taken;
  const auto take = [&taken](std::span<const Cell> cells, std::string_view what) {
    for (const Cell cell : cells) {
      EXPECT_TRUE(taken.emplace(cell.x, cell.y).second) << what << " " << cell.x << " " << cell.y;
      EXPECT_FALSE(IsoV2GridPlateau::blocks(cell.centre())) << what;
      EXPECT_GT(IsoV2Layout::road_distance(cell.centre()), 0) << what;
      EXPECT_GT(IsoV2Layout::slot_distance(cell.centre()), 0) << what;
    }
  };
  for (const auto& thing : IsoV2Layout::decor()) {
    take(IsoV2Layout::footprint_cells(thing.cell, thing.sprite), thing.sprite);
  }
  for (const auto& tree : IsoV2Layout::trees()) {
    take(tree.cells, tree.sprite);
    EXPECT_LT(IsoV2GridWater::water_depth(tree.cell.centre()), -1.8);
  }
  for (const auto& prop : IsoV2Layout::shore_props()) {
    const std::vector<Cell> cells = IsoV2Layout::footprint_cells(prop.cell, prop.sprite);
    take(cells, prop.sprite);
    EXPECT_LT(std::abs(IsoV2GridWater::water_depth(cells[0].centre())), 4) << prop.sprite;
  }
  EXPECT_GT(IsoV2Layout::trees().size(), 100u);
  EXPECT_GT(IsoV2Layout::decor().size(), 50u);
  EXPECT_GT(IsoV2Layout::shore_props().size(), 20u);
}

TEST(Placement, listed_things_replace_the_rules) {
  const OwnMap map({{"trees", List{List{5, 5, "tree_bush_1"}, List{6, 6, "no such tree"}}},
                    {"shore", List{List{7, 7, "reeds_0", true}}},
                    {"decor", List{List{8, 8, "flag", false}}}});
  EXPECT_EQ(IsoV2Layout::trees().size(), 1u);
  ASSERT_EQ(IsoV2Layout::shore_props().size(), 1u);
  EXPECT_TRUE(IsoV2Layout::shore_props()[0].wet);
  ASSERT_EQ(IsoV2Layout::decor().size(), 1u);
  EXPECT_FALSE(IsoV2Layout::decor()[0].blocks);
}

// A vehicle takes 2 × 2 cells. From the headquarters it can reach every plot of the packaged map.
TEST(BaseWorld, every_plot_can_be_reached) {
  IsoV2MapData::refresh();
  ASSERT_TRUE(IsoV2MapData::has("plateau2"));
  CellGrid<bool> closed(false), seen(false);
  for (const Cell cell : IsoV2Cubes::closed_cells()) closed.set(cell, true);
  for (const CellRect& pad : IsoV2Layout::pad_rects()) {
    for (int y = pad.y; y < pad.bottom(); ++y) {
      for (int x = pad.x; x < pad.right(); ++x) closed.set({x, y}, true);
    }
  }
  const auto open = [&closed](Cell seat) {
    for (const Cell part : IsoV2Cubes::CORNER) {
      const Cell cell = seat + part;
      if (closed[cell] || !IsoV2Terrain::walkable(cell.centre())) return false;
    }
    return true;
  };
  std::vector<Cell> seats{{72, 73}};
  ASSERT_TRUE(open(seats[0]));
  for (size_t i = 0; i < seats.size(); ++i) {
    for (const Cell step : IsoV2GridPlateau::SIDE_STEP) {
      const Cell next = seats[i] + step;
      if (seen[next] || !CellGrid<bool>::contains(next) || !open(next)) continue;
      seen.set(next, true);
      seats.push_back(next);
    }
  }
  for (const auto& building : IsoV2Layout::buildings()) {
    const CellRect around = building.footprint.grown(3);
    bool reached = false;
    for (int y = around.y; y < around.bottom(); ++y) {
      for (int x = around.x; x < around.right(); ++x) reached |= seen[{x, y}];
    }
    EXPECT_TRUE(reached) << building.slot;
  }
}

}  // namespace
}  // namespace kelbrin
