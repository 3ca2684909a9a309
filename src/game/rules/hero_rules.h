// Owned heroes, their levels and stars, the lineup and recruiting.
// A hero's tokens are the items "shard_" and the hero id.
#pragma once

#include <array>
#include <string_view>

#include "game/amounts.h"
#include "game/command_result.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

namespace HeroRules {

constexpr int64_t PITY = 10;           // every tenth special pull gives at least an epic hero
constexpr int64_t EPIC_SHARDS = 5;     // tokens of the epic-tokens outcome
constexpr int64_t UNLOCK_SHARDS = 10;  // tokens that recruit a hero outright

// What one pull can give: items, a hero of a rarity, or tokens of one epic hero.
struct RecruitOutcome {
  double weight = 0;
  Amounts items;
  std::string_view hero = {};  // a rarity or "epic_shards"
};
// What one pull brought: what "results" of a recruiting lists.
struct RecruitPull : Record {
  static constexpr Member MEMBERS[] = {
      {"hero", TEXT},  // a new one when there are no items
      {"items", MAP},
  };
};

struct RecruitMode {
  std::string_view id;
  std::string_view token;
  int64_t diamonds = 0;  // for one pull
  std::array<RecruitOutcome, 4> table;
};
// "normal" or "elite"; null for anything else.
const RecruitMode* recruit_mode(std::string_view mode);

bool owned(const GameCore& core, std::string_view hero);
// The hero's entry, empty when not owned.
View<HeroRecord> data(const GameCore& core, std::string_view hero);
int64_t level(const GameCore& core, std::string_view hero);
int64_t stars(const GameCore& core, std::string_view hero);
int64_t xp(const GameCore& core, std::string_view hero);
int64_t shards(const GameCore& core, std::string_view hero);

// True when the hero was new; an owned one turns into tokens.
bool give_hero(GameCore& core, std::string_view hero);
CommandResult recruit(GameCore& core, std::string_view mode, int64_t times);
// Not before there is a Recruitment Post.
bool free_ready(const GameCore& core);
double free_left(const GameCore& core);

CommandResult add_xp(GameCore& core, std::string_view hero, int64_t amount);
// Experience still needed to reach the level cap of the hero's stars.
int64_t xp_to_cap(const GameCore& core, std::string_view hero);
CommandResult star_up(GameCore& core, std::string_view hero);
CommandResult unlock(GameCore& core, std::string_view hero);

CommandResult set_squad(GameCore& core, const Views<>& heroes);
// The lineup: owned heroes in slot order.
List squad(const GameCore& core);
int64_t power(const GameCore& core);

}  // namespace HeroRules
}  // namespace kelbrin
