// Refusals that several rules share. Their codes let pages offer to buy what is missing.
#pragma once

#include "game/amounts.h"
#include "game/command_result.h"

namespace kelbrin {

class GameCore;

namespace Refusals {

CommandResult diamonds_short();
// Also names what is missing of the cost.
CommandResult resources_short(const GameCore& core, const ResourceCost& cost);

}  // namespace Refusals
}  // namespace kelbrin
