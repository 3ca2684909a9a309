// The main quest chain, the daily missions and their chests.
//
// State: "quests" {main: chain index}; "daily" {day, counters, claimed, chests}.
#pragma once

#include <string>
#include <string_view>

#include "core/value.h"
#include "game/catalogue/quests.h"
#include "game/command_result.h"

namespace kelbrin {

class GameCore;

namespace QuestRules {

// Place of the current quest in the chain; quests of switched-off features are passed over.
int64_t main_index(GameCore& core);
// Are the feature and the target of this goal switched on?
bool enabled(const QuestGoal& goal);
Quest current(GameCore& core);

struct Progress {
  int64_t have = 0;
  int64_t need = 1;
};
Progress progress(GameCore& core, const QuestGoal& goal);
bool done(GameCore& core, const QuestGoal& goal);
// Whether the current main quest can be claimed now.
bool main_done(GameCore& core);
CommandResult claim_main(GameCore& core);

// Today's section, started afresh on a new game day.
Dict daily(GameCore& core);
int64_t daily_count(GameCore& core, std::string_view counter);
bool daily_done(GameCore& core, const DailyMission& mission);
int64_t daily_points(GameCore& core);
CommandResult claim_daily(GameCore& core, std::string_view mission);
CommandResult claim_chest(GameCore& core, int64_t index);

// Should the quest button carry its mark?
bool has_claimable(GameCore& core);
// Where the goal leads: "slot:" and a plot, a screen id, or a screen id, ":" and a tab; or nothing.
std::string goal_target(const QuestGoal& goal);
// The plot that the unfinished current quest points to, or nothing.
std::string main_slot(GameCore& core);

}  // namespace QuestRules
}  // namespace kelbrin
