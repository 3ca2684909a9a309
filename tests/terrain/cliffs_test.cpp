// Which picture stands at every tile of a plateau's border, where it is drawn, and what the
// plateaus hide.
#include <map>

#include <gtest/gtest.h>

#include "core/projection.h"
#include "terrain/cube_audit.h"
#include "terrain/cube_look.h"
#include "terrain/maps.h"
#include "terrain/plateau_edges.h"

namespace kelbrin {
namespace {

// A set with pictures for the border toward the viewer's left only.
Dict module_of(Dict more = {}) {
  Dict module{{"case", 3}, {"file", "missing.png"}, {"foot", List{1, 1}}, {"normal", List{0, 1}}};
  module.merge(more);
  return module;
}
PlateauArtSet art_of(const View<>& edges, const View<>& pieces = {}) {
  return PlateauArtSet::read(Dict{{"scale", 0.5}, {"edges", edges}, {"pieces", pieces}}, "none/");
}

// The names of a tier's pictures by tile, and the layer of each.
struct Placed {
  std::string name;
  int behind;
  bool operator==(const Placed&) const = default;
};
std::map<std::pair<int, int>, Placed> placed(const TerrainRef& terrain, const PlateauArtSet& art,
                                             int level = 1) {
  std::map<std::pair<int, int>, Placed> result;
  for (const IsoObject& object :
       PlateauEdges::objects(*terrain, *terrain->plateau.tier(level), art)) {
    result[{object.tile.x, object.tile.y}] = {object.name, object.behind};
  }
  return result;
}

TEST(Cliffs, pictures_suit_the_ground_at_their_foot) {
  const std::vector<std::string> land = {".............", ".XXXXXXXXXXX.", ".XXXXXXXXXXX.",
                                         "............."};
  const TerrainRef terrain = ground_of(
      Dict{{"plateau", layer({40, 40}, land)},
           {"plateau2", layer({80, 40}, land)},
           {"water", layer({40, 40}, {"..........", "", "", "........WW"})},
           {"edges",
            Dict{{"t2_2", "wall"}, {"t3_2", "bushes"}, {"t4_2", "unknown"}, {"t8_2", "wall"}}}});
  const PlateauArtSet art =
      art_of(Dict{{"bushes", module_of({{"bush", true}})},
                  {"shore", module_of({{"water", true}})},
                  {"wall", module_of()},
                  {"wall_scree", module_of({{"scree", true}, {"scree_cells", List{List{0, 3}}}})}});
  auto names = placed(terrain, art);
  const auto name = [&names](int x) { return names[{x, 2}].name; };
  EXPECT_EQ(name(2), "wall_scree") << "the twin of what the map asks for";
  EXPECT_EQ(name(3), "wall_scree") << "what the map asks for does not suit";
  EXPECT_EQ(name(4), "wall_scree");
  EXPECT_EQ(name(8), "shore") << "by the water";
  EXPECT_FALSE(names.contains({0, 2})) << "no picture for a corner";

  // Stones would lie in the water, but the wall itself stands dry.
  const PlateauArtSet stony =
      art_of(Dict{{"wall", module_of()},
                  {"wall_scree", module_of({{"scree", true}, {"scree_cells", List{List{8, 1}}}})}});
  names = placed(terrain, stony);
  EXPECT_EQ(name(4), "wall");
  EXPECT_EQ(name(2), "wall_scree");

  names = placed(terrain, art, 2);
  for (int x = 1; x < 11; ++x) EXPECT_EQ(name(x), "wall_scree") << "no bushes and no lake up there";
}

TEST(Cliffs, runs_and_pieces_are_whole) {
  const std::string top(41, 'X');
  const TerrainRef terrain =
      ground_of(Dict{{"plateau", layer({20, 40}, {top, top, top})},
                     {"water", layer({0, 0}, {})},
                     {"pieces", List{List{5, 2, "arch"}, List{39, 2, "arch"}, List{7, 2, "?"}}}});
  const auto part = [](const char* run, int number) {
    return module_of({{"piece", run}, {"part", number}, {"parts", 3}});
  };
  Dict edges{{"wall", module_of()}};
  for (const char* run : {"ruin", "vine"}) {
    for (int i = 0; i < 3; ++i)
      edges.set(std::string(run) + "_p" + std::to_string(i), part(run, i));
  }
  const View<> arch{
      {"tiles", List{List{0, 0}, List{1, 0}}}, {"cases", List{3, 3}}, {"file", "missing.png"}};
  const auto names = placed(terrain, art_of(edges, Dict{{"arch", arch}}));

  EXPECT_EQ(names.at({5, 2}).name, "arch");
  EXPECT_FALSE(names.contains({6, 2})) << "covered by it";
  EXPECT_NE(names.at({39, 2}).name, "arch") << "one of its tiles is a corner";
  int runs = 0;
  std::string before = "wall";
  for (int x = 0; x < 40; ++x) {
    if (x == 5 || x == 6) continue;
    const std::string& name = names.at({x, 2}).name;
    SCOPED_TRACE(std::to_string(x) + ": " + name + " after " + before);
    const bool inside = before.ends_with("_p0") || before.ends_with("_p1");
    if (inside) {
      EXPECT_EQ(name, before.substr(0, before.size() - 1) + char(before.back() + 1));
    } else if (name != "wall") {
      ++runs;
      EXPECT_TRUE(name.ends_with("_p0"));
      EXPECT_NE(name.substr(0, 4), before.substr(0, 4)) << "a run never follows itself";
    }
    before = name;
  }
  EXPECT_GE(runs, 3);
}

// Tier 2 stands on tier 1, water falls over both, and a bridge leads to the foot of the lower one.
TEST(Cliffs, lie_in_the_layer_of_what_covers_them) {
  const TerrainRef terrain = ground_of(
      Dict{{"plateau", layer({40, 40}, {"XXXXXXXXXX", "XXXXXXXXXX", "XXXXXXXXXX", "XXXXXXXXXX",
                                        "XXXXXXXXXX", "XXXXXXXXXX", "..##......"})},
           {"plateau2", layer({40, 40}, {"..........", ".XXXXXX...", ".XXXXXX...", "..##......"})},
           {"falls", layer({40, 40}, {"", "", "", "..FF", "", "", "..FF"})},
           {"water", layer({0, 0}, {})},
           {"bridge", layer({40, 40}, {"", "", "", "", "", "", "........B"})}});
  const PlateauArtSet art = art_of(
      Dict{{"near", module_of()}, {"far", module_of({{"case", 12}, {"normal", List{0, -1}}})}});
  const auto lower = placed(terrain, art), upper = placed(terrain, art, 2);
  EXPECT_EQ(lower.at({4, 5}).behind, 0);
  EXPECT_EQ(lower.at({2, 5}).behind, 1) << "under its waterfall";
  EXPECT_EQ(lower.at({7, 5}).behind, IsoV2Objects::UNDER_DECK);
  EXPECT_EQ(lower.at({3, -1}).behind, 2) << "the far side, hidden by the upper tier";
  EXPECT_EQ(upper.at({4, 2}).behind, 0);
  EXPECT_EQ(upper.at({2, 2}).behind, 2);
}

// Of four ramps out of a plateau two run down behind it.
TEST(Cliffs, sides_of_ramps_behind_a_plateau_are_hidden_by_its_top) {
  const TerrainRef terrain =
      ground_of(Dict{{"plateau", layer({40, 40}, {"....NNN....", "....NNN....", "..XXXXXXX..",
                                                  "WWXXXXXXXEE", "WWXXXXXXXEE", "WWXXXXXXXEE",
                                                  "..XXXXXXX..", "....SSS....", "....SSS...."})},
                     {"water", layer({0, 0}, {})}});
  const PlateauArtSet art = art_of(
      Dict{{"left", module_of()}, {"right", module_of({{"case", 9}, {"normal", List{1, 0}}})}});
  const auto walls = placed(terrain, art);
  EXPECT_EQ(walls.at({6, 0}), (Placed{"right", 1})) << "to the north";
  EXPECT_EQ(walls.at({0, 5}), (Placed{"left", 1})) << "to the west";
  EXPECT_EQ(walls.at({9, 5}), (Placed{"left", 0})) << "to the east";
  EXPECT_EQ(walls.at({6, 7}), (Placed{"right", 0})) << "to the south";
}

// What is seen at a point of the screen is what the model says lies there.
TEST(Plateaus, answers_for_the_screen_agree_with_the_land) {
  const TerrainRef terrain = IsoV2Terrain::generated();
  const IsoV2GridPlateau& plateau = terrain->plateau;
  int seen = 0, hidden = 0, faces = 0;
  for (double y = 30.3; y < 110; y += 1.7) {
    for (double x = 40.4; x < 120; x += 1.9) {
      const Vec2 point{x, y};
      const double level = plateau.height(point);
      const Vec2 screen = IsoV2Math::project(point, level);
      const int cover = plateau.hides_level(screen, level);
      const std::optional<Vec2> found = plateau.surface_under(screen);
      SCOPED_TRACE(std::to_string(x) + ", " + std::to_string(y) + " at " + std::to_string(level));
      if (cover) {
        ++hidden;
        if (!found) {
          ++faces;
          continue;
        }
        EXPECT_GT(plateau.height(*found), level);
        EXPECT_GT(found->x, x);
      } else if (plateau.covers(point) && level > 0.1) {
        ++seen;
        ASSERT_TRUE(found);
        EXPECT_LT(found->distance(point), 0.1);
      } else if (!plateau.covers(point)) {
        EXPECT_FALSE(found);
      }
    }
  }
  EXPECT_GT(seen, 200);
  EXPECT_GT(faces, 20);
  EXPECT_GT(hidden - faces, 20);
}

TEST(Cubes, hide_what_stands_behind_them) {
  const IsoV2PlateauTier tier(1, {{10, 10}, {"X"}});
  const auto hides = [&tier](Vec2 point, double lift) {
    return IsoV2Cubes::hides(tier, IsoV2Math::project(point, lift), lift);
  };
  EXPECT_TRUE(hides({8.5, 8.5}, 0));
  EXPECT_FALSE(hides({8.5, 8.5}, 3)) << "as high as the cubes";
  EXPECT_FALSE(hides({12.5, 12.5}, 0)) << "in front of them";
  EXPECT_FALSE(hides({6.5, 6.5}, 0)) << "too far behind";
  EXPECT_TRUE(IsoV2Cubes::slope_lines(tier).empty()) << "without ramps there are no slopes";
}

TEST(Cubes, packaged_land_lies_on_whole_cells_and_levels) {
  const TerrainRef terrain = IsoV2Terrain::generated();
  const IsoV2Cubes::Audit audit = IsoV2Cubes::audit(terrain->plateau);
  EXPECT_EQ(audit.bad, 0) << audit.first_bad;
  EXPECT_GT(audit.points, 1000);
}

TEST(Cubes, ramps_are_described_with_their_stairs) {
  const TerrainRef terrain =
      ground_of(Dict{{"plateau", layer({21, 21}, {"XXXXXXXX", "XXXXXXXX", "XXXXXeee", "XXXXXeee",
                                                  "XXXXXeee", "XXXXXeee", "XXXXXXXX", "XXXXXXXX"})},
                     {"water", layer({0, 0}, {})}});
  const std::vector<std::string> ramps = IsoV2Cubes::ramp_report(terrain->plateau);
  ASSERT_EQ(ramps.size(), 1u);
  EXPECT_TRUE(ramps[0].starts_with("1e inner: 6 × 8")) << ramps[0];
}

}  // namespace
}  // namespace kelbrin
