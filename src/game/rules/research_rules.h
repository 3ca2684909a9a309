// The research tree: what can be researched, the one running research, its completion.
#pragma once

#include <string>
#include <string_view>

#include "game/command_result.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

namespace ResearchRules {

int64_t level(const GameCore& core, std::string_view node);
// The running job, empty when the Research Center is idle.
View<Job> active(const GameCore& core);
bool row_open(const GameCore& core, std::string_view branch, int64_t row);
// Why the next level cannot be started now: the refusal, or ok when it can.
CommandResult check(const GameCore& core, std::string_view node);
// Is the center idle, and is there anything left that it can take up?
bool can_start(const GameCore& core);
// The same as a finished text, empty when it can.
std::string block_reason(const GameCore& core, std::string_view node);
double seconds(const GameCore& core, std::string_view node, int64_t level);
// Can anything still be researched to its end, now or some day?
bool anything_to_research(const GameCore& core);

CommandResult start(GameCore& core, std::string_view node);
bool speed(GameCore& core, double seconds);
void tick(GameCore& core);
int64_t power(const GameCore& core);

}  // namespace ResearchRules
}  // namespace kelbrin
