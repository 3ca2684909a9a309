// Where many players settle between the sites of the world map.
#include "game/rules/free_ground.h"

#include <gtest/gtest.h>

#include "core/projection.h"
#include "game/rules/world_map.h"
#include "game/rules/world_relief.h"
#include "relief_world.h"

namespace kelbrin {
namespace {

class Settling : public InBothWorlds, public testing::Test {};
INSTANTIATE_TEST_SUITE_P(InBothWorlds, Settling, testing::Bool());

// Nobody's base covers half of another one as long as there is better ground anywhere.
TEST_P(Settling, uses_all_good_ground_and_no_other) {
  constexpr int HOMES = 150;
  constexpr Vec2 MOST_COVERED{115, 75};  // px between the middles of two bases
  const WorldRelief& land = WorldMap::relief();
  const auto seen = [&land](Cell cell) {
    return IsoV2Math::project(cell.centre(), land.height(cell.centre()));
  };
  std::vector<Cell> taken{WorldMap::HOME};
  for (const WorldSite& site : WorldMap::sites()) taken.push_back(site.cell);
  FreeGround free;
  for (int i = 0; i < HOMES; ++i) {
    const Cell home = free.best();
    free.take(home);
    SCOPED_TRACE(std::to_string(home.x) + "," + std::to_string(home.y));
    EXPECT_LE(land.water(home.centre()), -3);
    EXPECT_GT(land.road(home.centre()), 2.9);
    EXPECT_LT(land.rock(home.centre()), 0.3);
    EXPECT_LT(land.unevenness(home, 2), 1.25);
    for (const Cell other : taken) {
      const Vec2 away = seen(home) - seen(other);
      EXPECT_TRUE(std::abs(away.x) > MOST_COVERED.x || std::abs(away.y) > MOST_COVERED.y)
          << "covers " << other.x << "," << other.y;
    }
    taken.push_back(home);
  }
}

}  // namespace
}  // namespace kelbrin
