#include "game/rules/free_ground.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "core/projection.h"
#include "game/rules/world_map.h"
#include "game/rules/world_relief.h"

namespace kelbrin {

namespace {

Vec2 seen_at(Cell cell) {
  return IsoV2Math::project(cell.centre(), WorldMap::relief().height(cell.centre()));
}

bool can_settle(Cell cell) {
  constexpr double SHORE = 3, ROAD = 3;  // cells from the middle of a home
  constexpr double RIDGE = 1.2, SLOPE = 1.2;
  constexpr int HALF = 2;  // cells of a home's own ground on each side
  const WorldRelief& land = WorldMap::relief();
  const Vec2 middle = cell.centre();
  return land.water(middle) <= -SHORE && land.road(middle) >= ROAD && land.ridge(middle) <= RIDGE &&
         land.unevenness(cell, HALF) <= SLOPE;
}

}  // namespace

FreeGround::FreeGround() {
  constexpr int EDGE = 6;                     // cells that stay empty at the map's border
  const int step = WorldMap::flat() ? 2 : 1;  // lakes and hills leave less
  for (int y = EDGE; y < WorldMap::SIZE - EDGE; y += step) {
    for (int x = EDGE; x < WorldMap::SIZE - EDGE; x += step) {
      if (can_settle({x, y})) places_.push_back({{x, y}, seen_at({x, y})});
    }
  }
  for (const WorldSite& site : WorldMap::sites()) take(site.cell);
  take(WorldMap::HOME);
}

void FreeGround::take(Cell home) {
  constexpr Vec2 PICTURE{320, 208};  // of a player's base, in field px
  const Vec2 there = seen_at(home);
  for (Place& place : places_) {
    const Vec2 away = place.seen - there;
    place.room =
        std::min(place.room, std::max(std::abs(away.x) / PICTURE.x, std::abs(away.y) / PICTURE.y));
  }
}

Cell FreeGround::best() const {
  constexpr double STEPS = 8;  // of room: less of a difference does not count
  return std::ranges::max_element(
             places_, {},
             [](const Place& place) {
               return std::tuple(place.room > 0, std::floor(std::min(place.room, 1.0) * STEPS),
                                 -place.cell.centre().distance(WorldMap::HOME.centre()));
             })
      ->cell;
}

}  // namespace kelbrin
