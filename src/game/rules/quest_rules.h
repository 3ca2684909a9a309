// The main quest chain, the daily missions and their chests.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "game/catalogue/quests.h"
#include "game/command_result.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

namespace QuestRules {

// Place of the current quest in the chain; quests that nobody is asked for are passed over.
int64_t main_index(const GameCore& core);
// Is this goal asked for? Not while its feature or its target is switched off, nor when hardly
// anybody would get there.
bool enabled(const QuestGoal& goal);
// None past the end of the chain.
std::optional<Quest> current(const GameCore& core);

struct Progress {
  int64_t have = 0;
  int64_t need = 1;
};
Progress progress(const GameCore& core, const QuestGoal& goal);
bool done(const GameCore& core, const QuestGoal& goal);
// Whether the current main quest can be claimed now.
bool main_done(const GameCore& core);
CommandResult claim_main(GameCore& core);

// Today's record: a fresh one on a new game day, which is not stored yet.
View<DailyRecord> daily(const GameCore& core);
// The same for what changes it: stored in the state.
Edit<DailyRecord> own_daily(GameCore& core);
int64_t daily_count(const GameCore& core, std::string_view counter);
// What can never be done again counts as done, so that the chests stay within reach.
Progress daily_progress(const GameCore& core, const DailyMission& mission);
bool daily_done(const GameCore& core, const DailyMission& mission);
int64_t daily_points(const GameCore& core);
CommandResult claim_daily(GameCore& core, std::string_view mission);
CommandResult claim_chest(GameCore& core, int64_t index);

// Should the quest button carry its mark?
bool has_claimable(const GameCore& core);
// Where the goal leads: "slot:" and a plot, a screen id, or a screen id, ":" and a tab; or nothing.
std::string goal_target(const QuestGoal& goal);
// The plot that the unfinished current quest points to, or nothing.
std::string main_slot(const GameCore& core);

}  // namespace QuestRules
}  // namespace kelbrin
