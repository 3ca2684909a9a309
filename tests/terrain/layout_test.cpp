// Where plots, roads, woods and small things lie on the generated base world.
#include "terrain/layout.h"

#include <limits>
#include <set>

#include <gtest/gtest.h>

#include "fields/prop_art.h"
#include "terrain/maps.h"

namespace kelbrin {
namespace {

constexpr double INFINITE = std::numeric_limits<double>::infinity();
using Zone = IsoV2Layout::Zone;

TEST(Layout, built_in_land_use) {
  const TerrainRef terrain = ground_of({});
  EXPECT_EQ(terrain->layout.slot_rect("hq"), (CellRect{70, 65, 5, 5}));
  EXPECT_EQ(terrain->layout.drill_cells()[0].cell, (Cell{45, 74}));
  EXPECT_EQ(terrain->layout.road_distance({73, 30}), -1);
  EXPECT_EQ(terrain->layout.paved_distance({73, 30}), -2);
  EXPECT_EQ(terrain->layout.zone_at({50, 67}), Zone::GRAVEL);
  EXPECT_EQ(terrain->layout.zone_at({60, 100}), Zone::MEADOW);
  EXPECT_EQ(terrain->layout.zone_at({20, 20}), Zone::NONE);
  EXPECT_TRUE(terrain->layout.pad_rects(IsoV2Layout::BuiltSlots::value_type()).empty());
  EXPECT_EQ(IsoV2Layout::pad_distance({72, 67}, {}), INFINITE);
  EXPECT_LT(terrain->layout.slot_distance({72, 67}), 0)
      << "plots are kept free before they are used";
  EXPECT_EQ(terrain->layout.pad_rects({}).size(), terrain->layout.buildings().size());
}

TEST(Layout, map_drawn_from_cells_lists_everything) {
  const TerrainRef terrain =
      ground_of({{"source", "cells"},
                 {"slots", Dict{{"hq", List{30, 40}}}},
                 {"roads", List{List{10, 10, 2, 20}}},
                 {"marks", List{List{50, 50, "t"}, List{52, 60, "s"}, List{53, 61, "S"}}},
                 {"plateau", layer({0, 0}, {})},
                 {"water", layer({0, 0}, {})}});
  EXPECT_TRUE(terrain->layout.on_map("hq"));
  EXPECT_EQ(terrain->layout.slot_rect("hq"), (CellRect{30, 40, 5, 5}));
  EXPECT_FALSE(terrain->layout.on_map("power"));
  EXPECT_TRUE(terrain->layout.ore().empty());
  EXPECT_EQ(terrain->layout.ore_distance({46, 75}), INFINITE);
  EXPECT_EQ(terrain->layout.road_distance({11, 15}), -1);
  ASSERT_EQ(terrain->layout.trees().size(), 1u);
  EXPECT_EQ(terrain->layout.trees()[0].cell, (Cell{50, 50}));
  EXPECT_EQ(terrain->layout.rocks().size(), 1u);
  EXPECT_EQ(terrain->layout.big_rocks().size(), 1u);
  EXPECT_TRUE(terrain->layout.decor().empty());
}

// Of what the rules place by themselves, nothing stands in the way of anything else.
TEST(Placement, things_keep_clear_of_each_other) {
  const TerrainRef terrain = ground_of({});
  std::set<std::pair<int, int>> taken;
  const auto take = [&](std::span<const Cell> cells, std::string_view what) {
    for (const Cell cell : cells) {
      EXPECT_TRUE(taken.emplace(cell.x, cell.y).second) << what << " " << cell.x << " " << cell.y;
      EXPECT_FALSE(terrain->plateau.blocks(cell.centre())) << what;
      EXPECT_GT(terrain->layout.road_distance(cell.centre()), 0) << what;
      EXPECT_GT(terrain->layout.slot_distance(cell.centre()), 0) << what;
    }
  };
  for (const auto& thing : terrain->layout.decor()) {
    take(IsoV2Layout::footprint_cells(thing.cell, thing.sprite), thing.sprite);
  }
  for (const auto& tree : terrain->layout.trees()) {
    take(tree.cells, tree.sprite);
    EXPECT_LT(terrain->water.water_depth(tree.cell.centre()), -1.8);
  }
  for (const auto& prop : terrain->layout.shore_props()) {
    const std::vector<Cell> cells = IsoV2Layout::footprint_cells(prop.cell, prop.sprite);
    take(cells, prop.sprite);
    EXPECT_LT(std::abs(terrain->water.water_depth(cells[0].centre())), 4) << prop.sprite;
  }
  EXPECT_GT(terrain->layout.trees().size(), 100u);
  EXPECT_GT(terrain->layout.decor().size(), 50u);
  EXPECT_GT(terrain->layout.shore_props().size(), 20u);
}

TEST(Placement, listed_things_replace_the_rules) {
  const TerrainRef terrain =
      ground_of({{"trees", List{List{5, 5, "tree_bush_1"}, List{6, 6, "no such tree"}}},
                 {"shore", List{List{7, 7, "reeds_0", true}}},
                 {"decor", List{List{8, 8, "flag", false}}}});
  EXPECT_EQ(terrain->layout.trees().size(), 1u);
  ASSERT_EQ(terrain->layout.shore_props().size(), 1u);
  EXPECT_TRUE(terrain->layout.shore_props()[0].wet);
  ASSERT_EQ(terrain->layout.decor().size(), 1u);
  EXPECT_FALSE(terrain->layout.decor()[0].blocks);
}

// A vehicle takes 2 × 2 cells. From the headquarters it can reach every plot of the packaged map.
TEST(BaseWorld, every_plot_can_be_reached) {
  const TerrainRef terrain = IsoV2Terrain::generated();
  ASSERT_TRUE(terrain->map.grid("plateau2"));
  CellGrid<bool> closed(false), seen(false);
  for (const Cell cell : IsoV2Cubes::closed_cells(terrain->plateau)) closed.set(cell, true);
  for (const CellRect& pad : terrain->layout.pad_rects({})) {
    for (int y = pad.y; y < pad.bottom(); ++y) {
      for (int x = pad.x; x < pad.right(); ++x) closed.set({x, y}, true);
    }
  }
  const auto open = [&](Cell seat) {
    for (const Cell part : IsoV2Cubes::CORNER) {
      const Cell cell = seat + part;
      if (closed[cell] || !terrain->walkable(cell.centre())) return false;
    }
    return true;
  };
  std::vector<Cell> seats{{72, 73}};
  ASSERT_TRUE(open(seats[0]));
  for (size_t i = 0; i < seats.size(); ++i) {
    for (const Cell step : PlateauCases::SIDE_STEP) {
      const Cell next = seats[i] + step;
      if (seen[next] || !CellGrid<bool>::contains(next) || !open(next)) continue;
      seen.set(next, true);
      seats.push_back(next);
    }
  }
  for (const auto& building : terrain->layout.buildings()) {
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
