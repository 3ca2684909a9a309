#include "game/rules/refusals.h"

#include "core/message_id.h"
#include "game/game_core.h"

namespace kelbrin::Refusals {

CommandResult diamonds_short() {
  return CommandResult::refused("Not enough diamonds"_t, {{"code", "diamonds"}});
}

CommandResult resources_short(const GameCore& core, const ResourceCost& cost) {
  return CommandResult::refused("Not enough resources"_t,
                                {{"code", "lack"}, {"lack", core.lack(cost)}});
}

}  // namespace kelbrin::Refusals
