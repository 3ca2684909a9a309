// The map file: what is read from good and bad ones, and how it is written.
#include <filesystem>

#include <gtest/gtest.h>

#include "core/command_line.h"
#include "core/files.h"
#include "core/json.h"
#include "terrain/maps.h"

namespace kelbrin {
namespace {

// Everything that the game asks of a map, so that nothing in it may crash.
void ask_everything(const TerrainRef& terrain) {
  terrain->height_at({70, 70});
  for (const IsoV2PlateauTier& tier : terrain->plateau.tiers()) {
    tier.cubes();
    tier.ends();
    for (const TierTile& tile : tier.tiles()) {
      if (!tile.has_edge()) continue;
      tier.occluders(tile);
      tier.backing(tile, PlateauCases::case_normal(tile.kind));
    }
  }
  for (const Cell square : terrain->bridge.cells()) terrain->bridge.deck(square);
}

TEST(MapData, takes_any_file) {
  const std::string absurd[] = {
      "",
      "no json",
      "[1, 2]",
      "{}",
      R"({"plateau": 5, "water": [1], "roads": {}, "trees": "many", "slots": 3, "source": "cells"})",
      R"({"plateau": {"mask": 7, "origin": "here"}, "water": {"mask": []}, "bridge": {"mask": [3, null]}})",
      R"({"source": "cells", "slots": {"hq": [1e300, -1e300], "lab": [159, 159], "power": []},
          "roads": [[0, 0, 1e18, 1e18], [5, 5, -3, 2], [1], 7], "marks": [["a", 2, "t"], [1e99, 0, "S"], [3, 4]]})",
      R"({"rocks": [[1e300, 5, 2], [20, 20, -1e300], []], "trees": [[5, 5, "no such tree"], [1e9, 1, "tree_bush_1"]],
          "decor": [[1]], "shore": [[-5, -5, 3, 4]]})",
      R"({"plateau": {"origin": [1e18, -1e18], "mask": ["XXnn", "", "XX"]}, "water": {"origin": [0.5, null], "mask": ["W"]}})",
      R"({"plateau": {"origin": [41, 41], "mask": ["nnee", "nnww", "s#Xw", "SNEW"]},
          "plateau3": {"mask": ["X"]}, "ridge": {"origin": [60, 60], "mask": ["#X#", "XXX", "#n#"]},
          "falls": {"origin": [40, 40], "mask": ["FFFFFFFF", "FFFFFFFF", "FFFFFFFF"]},
          "bridge": {"origin": [40, 40], "mask": ["BBBBBBBB", "B"]}})",
  };
  const auto read = [](const char* name) {
    return std::make_shared<const IsoV2Terrain>(IsoV2MapData::read(user_files().full_path(name)));
  };
  for (const std::string& text : absurd) {
    SCOPED_TRACE(text);
    ASSERT_FALSE(user_files().write("map.json", text));
    ask_everything(read("map.json"));
  }
  const TerrainRef terrain = read("missing.json");
  ask_everything(terrain);
  EXPECT_TRUE(terrain->in_water({101.5, 91.5})) << "a map without water has the built-in lake";
  EXPECT_EQ(terrain->plateau.tiers().size(), 1u);
}

TEST(MapData, a_chosen_file_is_looked_for_where_the_program_was_started) {
  ASSERT_FALSE(user_files().write("own.json", R"({"water": {"mask": ["W"]}})"));
  EXPECT_GT(IsoV2MapData::read().grid("water")->size().x, 1);
  const std::filesystem::path before = std::filesystem::current_path();
  std::filesystem::current_path(user_files().root());
  set_command_line(CommandLine({"--map-file=own.json"}));
  const IsoV2MapData chosen = IsoV2MapData::read();
  set_command_line({});
  std::filesystem::current_path(before);
  ASSERT_TRUE(chosen.grid("water"));
  EXPECT_EQ(chosen.grid("water")->size().x, 1);
}

TEST(MapData, layers_as_large_as_the_world_cost_no_more) {
  const std::vector<std::string> rows(5000, std::string(5000, 'n'));
  const TerrainRef terrain =
      ground_of({{"plateau", layer({0, 0}, rows)}, {"water", layer({0, 0}, rows)}});
  ask_everything(terrain);
  EXPECT_LE(terrain->map.grid("plateau")->size().y, 512);
}

TEST(MapData, is_written_for_people_and_read_back) {
  const View<> map{{"water", layer({3, 4}, {"W.", "."})},
                   {"edges", Dict{{"t2_1", "c09b"}, {"t-1_5@2", "c03a"}}},
                   {"rocks", List{List{1.0, 2.0, 0.5}, List{4, 5, 1}}},
                   {"source", "cells"}};
  const std::string first = user_files().full_path("first.json"),
                    second = user_files().full_path("second.json");
  ASSERT_FALSE(IsoV2MapData::save(map, first));
  const std::string text = *packaged_files().read(first);
  EXPECT_EQ(text, R"({
  "edges": {
    "t-1_5@2": "c03a",
    "t2_1": "c09b"
  },
  "rocks": [
    [1,2,0.5],
    [4,5,1]
  ],
  "source": "cells",
  "water": {
    "origin": [3,4],
    "mask": [
      "W.",
      "."
    ]
  }
}
)");
  EXPECT_EQ(*parse_json_dict(text), map);
  ASSERT_FALSE(IsoV2MapData::save(map, second));
  EXPECT_EQ(*packaged_files().read(second), text);
  EXPECT_TRUE(IsoV2MapData::save(map, "/proc/none/map.json"));
}

TEST(MapData, another_plateau_is_another_ground) {
  const TerrainRef before = ground_of({{"plateau", layer({11, 11}, {"XX", "XX"})},
                                       {"plateau2", layer({11, 11}, {"XX", "XX"})},
                                       {"rocks", List{List{30, 30, 1}}}});
  const IsoV2Terrain after(before->map.with_plateau({{21, 21}, {"XX", "XX"}}));
  EXPECT_EQ(before->height_at({13, 13}), 6);
  EXPECT_EQ(after.height_at({13, 13}), 0);
  EXPECT_EQ(after.height_at({23, 23}), 3);
  EXPECT_EQ(after.layout.rocks().size(), 1u);
}

TEST(GridWater, depth_and_corners) {
  const TerrainRef terrain = ground_of({{"water", layer({0, 0}, {"W"})}});
  EXPECT_EQ(terrain->water.water_depth({1, 1}), 1);
  EXPECT_EQ(terrain->water.water_depth({2.5, 1}), -0.5);
  EXPECT_EQ(terrain->water.water_depth({40, 40}), -6);
  EXPECT_EQ(terrain->water.water_depth({2, 1}), 0);
  std::string corners;
  for (const auto& [corner, quarters] : terrain->water.corners()) {
    corners += std::to_string(corner.x) + std::to_string(corner.y) + quarters + " ";
  }
  EXPECT_EQ(corners, "00b 10l 01r 11t ");
  // Vehicles keep half a cell away from the water, boats and planes do not.
  EXPECT_FALSE(terrain->walkable({2.4, 1}));
  EXPECT_TRUE(terrain->walkable({2.4, 1}, false));
  EXPECT_TRUE(terrain->walkable({2.5, 1}));
  EXPECT_FALSE(terrain->walkable({-1, 1}, false));
}

TEST(Bridge, lies_as_high_as_the_ground_it_meets) {
  const TerrainRef terrain = ground_of({{"plateau", layer({1, 1}, {"XX", "XX"})},
                                        {"water", layer({1, 1}, {".....", "..W..", "....."})},
                                        {"bridge", layer({1, 1}, {".", ".BBB.", "", "", "B"})}});
  EXPECT_EQ(terrain->bridge.deck({1, 1}), 3);
  EXPECT_EQ(terrain->bridge.deck({3, 1}), 3);
  EXPECT_EQ(terrain->height_at({8, 4}), 3);
  EXPECT_EQ(terrain->bridge.height({2, 10}), 0);
  EXPECT_EQ(terrain->bridge.height({2, 8}), -1);
  EXPECT_TRUE(terrain->walkable({6, 4})) << "over the water";
  EXPECT_EQ(terrain->bridge.span({2, 1}), (Cell{1, 0}));
}

TEST(Bridge, runs_between_its_two_banks) {
  const std::vector<std::string> bridge{"...", ".B.", "..."};
  const std::pair<std::vector<std::string>, Cell> cases[] = {
      {{".W.", "...", ".W."}, {1, 0}},
      {{"...", "W.W", "..."}, {0, 1}},
      {{".W.", "W.W", ".W."}, {1, 0}},
      {{"...", "...", "..."}, {1, 0}},
  };
  for (const auto& [water, span] : cases) {
    const TerrainRef terrain =
        ground_of({{"water", layer({1, 1}, water)}, {"bridge", layer({1, 1}, bridge)}});
    EXPECT_EQ(terrain->bridge.span({1, 1}), span);
  }
}

}  // namespace
}  // namespace kelbrin
