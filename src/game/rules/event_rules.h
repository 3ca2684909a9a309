// Scoring of the timed events: runs, points, goal rewards and the login streak. The events
// themselves are content modules.
#pragma once

#include <string_view>

#include "content/events.h"
#include "core/value.h"
#include "game/command_result.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

namespace EventRules {

int64_t weekday(const GameCore& core);
bool active(const GameCore& core, std::string_view event);
// First and last day of the run that contains the day, -1 when the event does not run then.
int64_t run_start_of(std::string_view event, int64_t day);
int64_t run_last_of(std::string_view event, int64_t day);
// Game time at which the current run ends, 0 when not running.
double run_end(const GameCore& core, std::string_view event);
// Game time at which the next run begins, 0 when none is near.
double next_start(const GameCore& core, std::string_view event);

// The current run: a fresh one when the run changed, which is not stored yet.
View<EventRun> today(const GameCore& core, std::string_view event);
int64_t points(const GameCore& core, std::string_view event);
// Points for one action, as it counts today.
const EventPoints& point_table(const GameCore& core, std::string_view event);

void on_count(GameCore& core, std::string_view action, int64_t amount);
void on_recruit(GameCore& core, std::string_view mode, int64_t times);

CommandResult claim(GameCore& core, std::string_view event, int64_t goal);
int64_t claimable(const GameCore& core, std::string_view event);
bool has_claimable(const GameCore& core);

struct LoginState {
  int64_t index = 0;  // the reward that is ready, or the one taken today
  bool ready = false;
  int64_t streak = 0;
  int64_t days = 0;  // rewards in the cycle
};
LoginState login_state(const GameCore& core);
CommandResult claim_login(GameCore& core);

}  // namespace EventRules
}  // namespace kelbrin
