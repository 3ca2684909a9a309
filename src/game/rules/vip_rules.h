// VIP points, the VIP level they give and the daily VIP chest.
#pragma once

#include <cstdint>

#include "game/command_result.h"

namespace kelbrin {

class GameCore;

namespace VipRules {

int64_t points(const GameCore& core);
int64_t level(const GameCore& core);
// Points of the next level; the last threshold at the highest level.
int64_t next_points(const GameCore& core);
// Does the level bring the second builder, for good?
bool has_builder(const GameCore& core);
void add_points(GameCore& core, int64_t amount);
bool chest_ready(const GameCore& core);
CommandResult claim_chest(GameCore& core);

}  // namespace VipRules
}  // namespace kelbrin
