// The sum of every percentage bonus of one key: research, running boosts, VIP, heroes, alliance
// technology and buildings. Values are fractions (0.1 = +10 %), except the keys store_hours
// (hours), march_size (soldiers) and march_queue (marches).
#pragma once

#include "game/catalogue/bonuses.h"

namespace kelbrin {

class GameCore;

namespace Bonus {

double value(const GameCore& core, BonusId bonus);
// The seconds a job takes with that speed bonus; a negative bonus slows nothing down.
double duration(const GameCore& core, BonusId bonus, double seconds);
// Seconds left of a running boost, 0 when none runs.
double boost_left(const GameCore& core, BonusId bonus);

}  // namespace Bonus
}  // namespace kelbrin
