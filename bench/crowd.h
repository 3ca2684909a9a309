// A thousand players on the world map, where the server has them settle: on the sites of generals
// first, then between them.
#pragma once

#include <string>

#include "game/rules/free_ground.h"
#include "game/rules/world_map.h"
#include "shell/client.h"

namespace kelbrin {

inline void settle_crowd() {
  constexpr int PLAYERS = 1000;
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
  int settled = 0;
  for (const WorldSite& site : WorldMap::sites()) {
    if (site.kind == WorldSite::Kind::BASE) settled = settle(site.cell, site.id);
  }
  FreeGround free;
  while (settled < PLAYERS) {
    const Cell home = free.best();
    settled = settle(home, {});
    free.take(home);
  }
}

}  // namespace kelbrin
