// Using items of the bag, speeding up timers and buying missing resources.
//
// Every running job is a timer, by a name that commands know.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/record.h"
#include "core/value.h"
#include "game/command_result.h"

namespace kelbrin {

class GameCore;

namespace ItemRules {

// Names of timers: these with a plot or a troop building behind them …
inline constexpr std::string_view BUILD_TIMER = "build:", TRAIN_TIMER = "train:";
// … and these as they are.
inline constexpr std::string_view HEAL_TIMER = "heal", RESEARCH_TIMER = "research";
inline std::string build_timer(std::string_view slot) {
  return std::string(BUILD_TIMER) + std::string(slot);
}
inline std::string train_timer(std::string_view building) {
  return std::string(TRAIN_TIMER) + std::string(building);
}

// The target is a timer for speed-ups, a hero for experience.
CommandResult use(GameCore& core, std::string_view item, int64_t count,
                  std::string_view target = {});
// Can this player do anything with that reward now? Shops offer nothing else.
bool is_of_use(const GameCore& core, std::string_view reward);

struct TimerState {
  double left = 0;   // seconds
  double total = 0;  // seconds; 0 when no job runs
};
TimerState timer_state(const GameCore& core, std::string_view timer);
// False for an idle or malformed timer.
bool speed_timer(GameCore& core, std::string_view timer, double seconds);
// The owned speed-up items that fit the timer, the shortest first.
std::vector<std::string> speed_items_for(const GameCore& core, std::string_view timer);
CommandResult finish_diamonds(GameCore& core, std::string_view timer);

// Price in diamonds of missing gold, steel and oil.
int64_t lack_diamonds(const View<>& lack);
CommandResult buy_lack(GameCore& core, const View<>& lack);

}  // namespace ItemRules
}  // namespace kelbrin
