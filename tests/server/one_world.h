// What must hold between the games of all players of a server at any moment.
#pragma once

#include <gtest/gtest.h>

#include "game/rules/guild_rules.h"
#include "game/rules/world_map.h"
#include "server/game_server.h"

namespace kelbrin {

inline void expect_one_world(const GameServer& server) {
  const ViewMap<Guild>& guilds = server.guilds();
  const View<World>& world = server.world();
  std::map<std::string, int> memberships;
  for (auto [key, guild] : guilds) {
    for (auto [id, person] : guild.dict("people")) {
      ++memberships[std::string(id)];
      ASSERT_TRUE(server.game_of(std::string(id))) << id << " of guild " << key;
    }
  }
  std::map<std::string, std::string> homes;
  // Games are stepped one after the other: some have not noticed yet what has ended.
  double latest = 0;
  for (const std::string& id : server.player_ids())
    latest = std::max(latest, server.game_of(id)->now());
  for (const std::string& id : server.player_ids()) {
    const GameCore& core = *server.game_of(id);
    const View<Membership> alliance = core.section<Membership>("alliance");
    const std::string key = GuildRules::find(guilds, id);

    // Nobody is in two alliances, and both sides know of each membership.
    EXPECT_EQ(memberships[id], key.empty() ? 0 : 1) << id;
    if (!key.empty()) {
      EXPECT_EQ(std::to_string(alliance.whole("id", -1)), key) << id;
      EXPECT_TRUE(core.section<Guild>("guild").same(guilds[key])) << id;
    } else {
      EXPECT_LT(alliance.whole("id", -1), GuildRules::FIRST_KEY) << id;
      EXPECT_FALSE(core.section<Guild>("guild").has("people")) << id;
    }
    EXPECT_TRUE(core.section<World>("world").same(world)) << id;

    const std::string cell =
        std::to_string(core.home_cell.x) + "," + std::to_string(core.home_cell.y);
    EXPECT_TRUE(homes.emplace(cell, id).second) << id << " lives where " << homes[cell] << " does";

    for (auto [troop, count] : core.map("troops")) EXPECT_GE(count.whole(), 0) << id;
    for (const View<March> march : core.list<March>("marches")) {
      if (march.view("phase") != "work" || march.num("work_end") <= latest) continue;
      // Whoever gathers holds the field, unless he has been driven off and does not know it yet.
      const View<FieldHolder> holder = world.map<FieldHolder>("holders")[march.view("site")];
      const std::string march_key = id + ":" + std::to_string(march.whole("id"));
      EXPECT_TRUE((holder.view("who") == id && holder["id"] == march["id"]) ||
                  world.dict("evicted").has(march_key))
          << id << " at " << march.view("site");
    }
  }
  for (auto [site, left] : world.dict("fields")) {
    EXPECT_GE(left.whole(), 0);
    EXPECT_LE(left.whole(), WorldMap::field_amount(WorldMap::site(site)->level));
  }
  // Each squad in a rally counts once.
  for (auto [key, guild] : guilds) {
    for (const View<Rally> rally : guild.records<Rally>("rallies")) {
      int64_t squads = 0;
      for (auto [id, person] : guild.dict("people")) {
        const GameCore& core = *server.game_of(std::string(id));
        squads += core.section<Membership>("alliance")
                      .dict("rally_marches")
                      .has(std::to_string(rally.whole("id")));
      }
      EXPECT_EQ(rally.whole("in"), squads) << "rally " << rally.whole("id") << " of " << key;
    }
  }
}

}  // namespace kelbrin
