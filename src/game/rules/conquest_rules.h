// The conquest campaign: an endless chain of stages fought without losses, and the trophies that
// cleared stages bring while the player is away.
#pragma once

#include <string>
#include <string_view>

#include "core/value.h"
#include "game/command_result.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

namespace ConquestRules {

constexpr double LOOT_HOURS = 12;  // most hours of trophies that pile up
constexpr int64_t CHAPTER = 10;    // stages per chapter

// Shares of infantry, tanks and artillery in a computer army; number n uses row n mod 4.
constexpr double MIXES[4][3] = {{0.4, 0.3, 0.3}, {0.6, 0.2, 0.2}, {0.2, 0.6, 0.2}, {0.2, 0.2, 0.6}};

int64_t stage(const GameCore& core);
int64_t cleared(const GameCore& core);
std::string chapter_name(int64_t stage);
int64_t enemy_tier(int64_t stage);
// The enemy's side of the battle.
Edit<BattleSide> enemy(int64_t stage);
int64_t enemy_power(int64_t stage);
Dict first_reward(int64_t stage);
// Trophies per hour for so many cleared stages: resource id or "xp" → amount.
Dict loot_rate(int64_t cleared);
double loot_hours(const GameCore& core);
// When their number will read differently; 0: not before they are collected.
double loot_grows_at(const GameCore& core);
Dict loot_pending(const GameCore& core);

// Would the squad that can fight now win the stage?
bool wins(const GameCore& core);
CommandResult fight(GameCore& core);
CommandResult collect(GameCore& core);

}  // namespace ConquestRules
}  // namespace kelbrin
