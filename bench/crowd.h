// A thousand players on the world map, where the server has them settle: on the sites of generals
// first, then wherever most room is left, the nearest to the middle first.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "core/projection.h"
#include "game/rules/world_map.h"
#include "game/rules/world_relief.h"
#include "shell/client.h"

namespace kelbrin {

inline void settle_crowd() {
  constexpr int PLAYERS = 1000, EDGE = 6, STEPS = 8;  // steps of room that count as equal
  constexpr Vec2 PICTURE{320, 208};                   // of a base, in px
  struct Place {
    Cell cell;
    double unevenness, room = 1;
  };
  constexpr double SHORE = 3;  // cells to the nearest water
  const WorldRelief& land = WorldMap::relief();
  std::vector<Place> places;
  for (int y = EDGE; y < WorldMap::SIZE - EDGE; y += 2) {
    for (int x = EDGE; x < WorldMap::SIZE - EDGE; x += 2) {
      const Cell cell{x, y};
      if (land.water(cell.centre()) <= -SHORE) places.push_back({cell, land.unevenness(cell, 2)});
    }
  }
  const auto seen = [&](Cell cell) {
    return IsoV2Math::project(cell.centre(), land.height(cell.centre()));
  };
  const auto crowd = [&](Cell cell) {
    for (Place& place : places) {
      const Vec2 away = seen(place.cell) - seen(cell);
      place.room = std::min(place.room,
                            std::max(std::abs(away.x) / PICTURE.x, std::abs(away.y) / PICTURE.y));
    }
  };
  auto settle = [number = 0](Cell cell, std::string_view site) mutable {
    const std::string id = std::to_string(++number);
    net().others.players.set(id, Dict{{"id", id},
                                      {"name", "Player " + id},
                                      {"cell", List{cell.x, cell.y}},
                                      {"site", site},
                                      {"hq", 1 + number * 7 % 30},
                                      {"online", number % 3 == 0}});
    if (!site.empty()) game().claim_site(site, id);
    return number;
  };
  crowd(WorldMap::HOME);
  int settled = 0;
  for (const WorldSite& site : WorldMap::sites()) {
    crowd(site.cell);
    if (site.kind == WorldSite::Kind::BASE) settled = settle(site.cell, site.id);
  }
  while (settled < PLAYERS) {
    const Cell cell =
        std::ranges::max_element(places, {}, [](const Place& place) {
          return std::tuple(place.room > 0, std::floor(place.room * STEPS - place.unevenness * 2),
                            -place.cell.centre().distance(WorldMap::HOME.centre()));
        })->cell;
    settled = settle(cell, {});
    crowd(cell);
  }
}

}  // namespace kelbrin
