// The painted map: which cells are open, and what lies where.
#include <gtest/gtest.h>

#include "core/files.h"
#include "terrain/terrain.h"

namespace kelbrin {
namespace {

constexpr int SIDE = 12;

// A map of one ground with some cells changed: {x, y} → letter and level digit.
struct Change {
  Cell cell;
  char type, level;
};
IsoV2CellMap made(std::initializer_list<Change> changes) {
  std::string types(SIDE * SIDE, 'g'), levels(SIDE * SIDE, '3');
  for (const Change& change : changes) {
    types[change.cell.y * SIDE + change.cell.x] = change.type;
    levels[change.cell.y * SIDE + change.cell.x] = change.level;
  }
  IsoV2CellMap map;
  EXPECT_FALSE(map.load({{"w", SIDE}, {"h", SIDE}, {"types", types}, {"levels", levels}}, {}));
  return map;
}

int closed_cells(const IsoV2CellMap& map) {
  int count = 0;
  for (int y = 0; y < SIDE; ++y) {
    for (int x = 0; x < SIDE; ++x) count += !map.open({x, y});
  }
  return count;
}

TEST(PaintedMap, cells_close_by_what_the_picture_shows) {
  EXPECT_EQ(closed_cells(made({})), 0);
  EXPECT_EQ(closed_cells(made({{{5, 5}, 'w', '3'}})), 1);
  EXPECT_EQ(closed_cells(made({{{5, 5}, 'r', '3'}})), 9);

  // A cell two levels up hides the one behind it, and its sides count as stone.
  const IsoV2CellMap raised = made({{{5, 5}, 'g', '5'}});
  EXPECT_EQ(raised.seen({5, 5}), '|');
  EXPECT_FALSE(raised.open({5, 5}));
  EXPECT_FALSE(raised.open({4, 4}));
  EXPECT_FALSE(raised.open({3, 3}));
  EXPECT_TRUE(raised.open({7, 7}));
  EXPECT_TRUE(raised.open({1, 1}));
}

TEST(PaintedMap, refuses_what_is_no_map) {
  const std::string ground(4, 'g');
  for (const View<>& cells : {Dict{}, Dict{{"w", 2}, {"h", 2}, {"types", ground}},
                              Dict{{"w", -2}, {"h", -2}, {"types", ground}, {"levels", "3333"}},
                              Dict{{"w", 2}, {"h", 2}, {"types", ground}, {"levels", "33x3"}}}) {
    IsoV2CellMap map;
    EXPECT_TRUE(map.load(cells, {}));
    EXPECT_FALSE(map.open({0, 0}));
  }
}

TEST(PaintedMap, packaged_map_has_room_for_the_whole_base) {
  const TerrainRef terrain = IsoV2Terrain::painted();
  const IsoV2CellMap& map = *terrain->cell_map;
  EXPECT_TRUE(terrain->walkable(map.tank_start()));
  for (const auto& plot : terrain->layout.buildings()) {
    EXPECT_TRUE(terrain->layout.on_map(plot.slot)) << plot.slot;
    for (int y = plot.footprint.y; y < plot.footprint.bottom(); ++y) {
      for (int x = plot.footprint.x; x < plot.footprint.right(); ++x) {
        EXPECT_TRUE(map.open({x, y})) << plot.slot << " at " << x << ", " << y;
      }
    }
  }
  ASSERT_EQ(terrain->layout.drill_cells().size(), 1u);
  EXPECT_LT(terrain->layout.ore_distance(terrain->layout.ore()[0].centre), -2);

  // Once there is a game, only built plots count.
  const IsoV2Layout::BuiltSlots built{{"hq"}};
  EXPECT_TRUE(terrain->layout.slot_active("hq", built));
  EXPECT_FALSE(terrain->layout.slot_active("power", built));
  EXPECT_TRUE(terrain->layout.slot_active("power", {}));
}

TEST(PaintedMap, placement_numbers_are_the_same_everywhere) {
  EXPECT_EQ(IsoV2Layout::hash01({0, 0}, 0), 0);
  EXPECT_EQ(IsoV2Layout::hash01({1, 0}, 0), 0.3225203243902683);
  EXPECT_EQ(IsoV2Layout::hash01({159, 159}, 74), 0.5743727688169354);
}

}  // namespace
}  // namespace kelbrin
