// The player's base: levels of the plots, the build queue, production and collecting.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "game/catalogue/buildings.h"
#include "game/command_result.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

namespace BaseRules {

// A build with no more than this left may be finished for free (VIP adds to it).
constexpr double FREE_SECONDS = 300;

int64_t level(const GameCore& core, Buildings::PlotId slot);
// The highest level among the plots of a building type.
int64_t type_level(const GameCore& core, std::string_view type);
int64_t hq(const GameCore& core);
bool unlocked(const GameCore& core, Buildings::PlotId slot);

// The plot's running job, empty when none.
View<Job> build_of(const GameCore& core, Buildings::PlotId slot);
int64_t queue_limit(const GameCore& core);
bool queue_free(const GameCore& core);
// Why the plot cannot be upgraded now: the refusal, or ok when it can.
CommandResult check(const GameCore& core, Buildings::PlotId slot);
// The same as a finished text, empty when it can.
std::string block_reason(const GameCore& core, Buildings::PlotId slot);
// Where a free builder finds work: at the plot asked for, unless that is in work or finished, else
// at the lowest one that can rise. Empty when there is none.
std::string_view plot_to_build(const GameCore& core, std::string_view asked = "hq");
// Can anything still be begun, now or some day?
bool anything_to_build(const GameCore& core);
double build_seconds(const GameCore& core, Buildings::PlotId slot, int64_t level);
double remaining(const GameCore& core, const View<Job>& job);
// Price in diamonds of finishing that much time.
int64_t diamonds_for(double seconds);
double free_seconds(const GameCore& core);
int64_t instant_price(const GameCore& core, Buildings::PlotId slot);

CommandResult start(GameCore& core, Buildings::PlotId slot);
CommandResult finish_free(GameCore& core, Buildings::PlotId slot);
CommandResult finish_diamonds(GameCore& core, Buildings::PlotId slot);
CommandResult instant(GameCore& core, Buildings::PlotId slot);
// Completes every due build; the plots in the order completed.
std::vector<std::string> tick(GameCore& core);
// Moves the plot's job end earlier; false without a job.
bool speed(GameCore& core, Buildings::PlotId slot, double seconds);

// Production per hour, 0 for a plot that makes nothing.
double rate(const GameCore& core, Buildings::PlotId slot);
double rate(const GameCore& core, std::string_view type, int64_t level);
// Hours of production that a plot holds.
double stored_hours(const GameCore& core);
double capacity(const GameCore& core, Buildings::PlotId slot);
// What can be collected now, with fractions.
double pending(const GameCore& core, Buildings::PlotId slot);
// Answers the amount collected. A rest below one unit is lost.
int64_t collect(GameCore& core, Buildings::PlotId slot, bool counted = true);
// Collects every producer; resource id → amount.
Dict collect_all(GameCore& core);
double income_per_hour(const GameCore& core, std::string_view resource);
int64_t power(const GameCore& core);

}  // namespace BaseRules
}  // namespace kelbrin
