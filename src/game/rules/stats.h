// The player's power, as shown on the profile and read by quests, rallies and the world map.
#pragma once

#include "core/value.h"

namespace kelbrin {

class GameCore;

namespace Stats {

int64_t power(const GameCore& core);
// By part, {"Buildings", "Troops", "Heroes", "Research"}: the texts "power.Buildings" and so on
// name them.
Dict parts(const GameCore& core);

}  // namespace Stats
}  // namespace kelbrin
