// The packaged map and what the grid makes of it.
#include <algorithm>

#include "duel/duel_table.h"
#include "duel/world3d_edge.h"
#include "duel/world3d_layer.h"
#include "duel/world3d_map.h"
#include "duel/world3d_objects.h"
#include "duel_fixture.h"

namespace kelbrin {
namespace {

class MapTest : public DuelTest {};

TEST_F(MapTest, the_packaged_field_is_sound) {
  EXPECT_TRUE(DuelTable::problems().empty());
  const DuelAtlas& atlas = World3dLayer::atlas();
  EXPECT_EQ(World3dEdge::map_errors(*map, atlas.edge_bands), std::vector<std::string>{});
  for (size_t n = 0; n < map->placed.size(); ++n) {
    const std::string& id = map->placed[n].id;
    EXPECT_EQ(map->mirror_row(map->mirror_row(static_cast<int>(n))), static_cast<int>(n)) << id;
    if (!World3dObjects::of(id).stages.empty()) EXPECT_GT(DuelTable::hp(id), 0) << id;
  }
  for (const DuelWeapon& weapon : tables->weapons) {
    EXPECT_EQ(DuelTable::charge(weapon.charge).id, weapon.charge) << weapon.id;
  }
  for (const Vec2 spot : map->item_spots)
    EXPECT_TRUE(map->grid->fits(spot, tables->largest_bound / 2)) << spot.x << " " << spot.y;
  for (const Vec2 spawn : map->spawn)
    EXPECT_TRUE(map->grid->fits(spawn, tables->largest_bound)) << spawn.x;
  // Both sides see the same field.
  for (double y = 0.25; y < map->size; y += 0.5) {
    for (double x = 0.25; x < map->size; x += 0.5) {
      ASSERT_EQ(map->grid->is_open({x, y}), map->grid->is_open({map->size - x, map->size - y}))
          << x << " " << y;
    }
  }
}

TEST_F(MapTest, every_plateau_can_be_reached) {
  GridSearch ways({0, 0, map->size, map->size});
  for (int y = 0; y < map->size; ++y) {
    for (int x = 0; x < map->size; ++x)
      ways.set_open({x, y}, map->grid->fits({x + 0.5, y + 0.5}, tables->largest_bound / 2));
  }
  for (const Vec2 spot : map->item_spots) {
    EXPECT_FALSE(ways.path(Cell::of(map->spawn[0]), Cell::of(spot)).empty())
        << spot.x << " " << spot.y;
  }
}

// Bots drive from cell centre to cell centre. A tank that squeezes into a lane between two cells
// would be safe from them.
TEST_F(MapTest, no_lane_hides_a_tank_from_bots) {
  const double radius = tables->largest_bound / 2;
  const auto holds_bot = [&](Cell cell) { return map->grid->fits(cell.centre(), radius); };
  for (double y = 0.5; y < map->size; y += 0.25) {
    for (double x = 0.5; x < map->size; x += 0.25) {
      if (!map->grid->fits({x, y}, radius)) continue;
      const Cell at = Cell::of({x, y});
      bool reached = false;
      for (int j = -1; j <= 1; ++j) {
        for (int i = -1; i <= 1; ++i) reached |= holds_bot(at + Cell{i, j});
      }
      EXPECT_TRUE(reached) << x << " " << y;
    }
  }
}

TEST_F(MapTest, laying_a_piece_anew_equals_laying_everything) {
  // A ruin blocks nothing, so the ground must look as if the building had never stood there.
  Dict data = *parse_json_dict(*packaged_files().read("maps/isles/map.json"));
  const Views<> all = data.list("placed");
  for (size_t n = 0; n < map->placed.size(); ++n) {
    const auto& stages = World3dObjects::of(map->placed[n].id).stages;
    if (stages.empty()) continue;
    DuelGrid grid = *map->grid;
    grid.set_stage(static_cast<int>(n), static_cast<int>(stages.size()));
    List others = all.copy();
    others.remove(n);
    data.set("placed", others);
    const auto without = DuelMap::from_data(data);
    for (double y = 0.125; y < map->size; y += 0.25) {
      for (double x = 0.125; x < map->size; x += 0.25) {
        ASSERT_EQ(grid.cell({x, y}), without->grid->cell({x, y}))
            << map->placed[n].id << " " << x << " " << y;
        ASSERT_EQ(grid.shot_blocked({x, y}), without->grid->shot_blocked({x, y}));
      }
    }
    grid.set_stage(static_cast<int>(n), 0);
    for (double y = 0.125; y < map->size; y += 0.25) {
      for (double x = 0.125; x < map->size; x += 0.25)
        ASSERT_EQ(grid.cell({x, y}), map->grid->cell({x, y}));
    }
  }
}

TEST_F(MapTest, ground_marks) {
  const auto marks = [](const View<>& data) { return DuelMap::from_data(data)->ground; };
  const Views<> top{2, 2, 6, 6}, land{1, 1, 7, 7}, lake{0, 0, 8, 8};
  const View<> plain{{"size", 8},    {"level", 2},         {"placed", List{}},
                     {"lake", lake}, {"land", List{land}}, {"tops", List{top}}};
  EXPECT_EQ(marks(plain),
            "~~~~~~~~"
            "~^||||^~"
            "~|....|~"
            "~|....|~"
            "~|....|~"
            "~|....|~"
            "~^||||^~"
            "~~~~~~~~");
  Dict closed = plain.copy();
  closed.set("rim", 1);
  EXPECT_EQ(std::ranges::count(marks(closed), '.'), 4);
  EXPECT_EQ(DuelMap::from_data({{"size", 8}, {"level", 2}}), nullptr) << "no placed objects";
  EXPECT_EQ(DuelMap::from_data({{"size", 1e300}, {"level", 2}, {"placed", List{}}}), nullptr);
  EXPECT_EQ(DuelMap::named("../isles"), nullptr);
}

TEST_F(MapTest, points_outside_are_rock_but_let_shots_through) {
  for (const Vec2 at : {Vec2(-0.01, 5), Vec2(5, 64), Vec2(1e300, 0), Vec2(std::nan(""), 1)}) {
    EXPECT_EQ(map->grid->cell(at), DuelGrid::ROCK);
    EXPECT_FALSE(map->grid->shot_blocked(at));
  }
}

TEST_F(MapTest, moving_things_stay_on_their_side_of_a_building) {
  World3dMap::use(map);
  const auto barn = std::ranges::find(map->placed, "barn", &PlacedObject::id);
  const double key = barn->x + 2 + barn->y + 1.5;
  EXPECT_LE(World3dMap::sort_y({barn->x + 2.5, barn->y - 0.1}), (key - 1) * 16);
  EXPECT_GE(World3dMap::sort_y({barn->x + 0.5, barn->y + 3.1}), (key + 1) * 16);
}

TEST(BurnMapTest, paints_and_burns) {
  BurnMap map(20, 20);
  map.mask[9 * 20 + 9] = 1;
  EXPECT_EQ(map.paint({10, 10}, {10, 10}, 0.5, 0, 1, 0, 12),
            (std::vector{9 * 20 + 10, 10 * 20 + 9, 10 * 20 + 10}));
  EXPECT_EQ(map.at({10.5, 10.5}, 11.9), 10 * 20 + 10);
  EXPECT_NEAR(map.heat({10.5, 10.5}, 2, 0), 1 + 0.5 + 0.5, 1e-9);
  map.paint({10, 10}, {10, 10}, 0.5, 1, 2, 1, 8);  // later strokes win, also when they end earlier
  EXPECT_EQ(map.burning(7), 3);
  EXPECT_EQ(map.burning(8), 0);
  for (const Vec2 at : {Vec2(-1, 5), Vec2(5, 1e300), Vec2(std::nan(""), 5)})
    EXPECT_EQ(map.at(at, 0), -1);
  map.clear();
  EXPECT_EQ(map.burning(0), 0);
  EXPECT_EQ(map.mask[9 * 20 + 9], 1);
}

}  // namespace
}  // namespace kelbrin
