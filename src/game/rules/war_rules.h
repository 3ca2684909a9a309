// Raids of bot generals on the player's base. They are sent offline only; one that is on its way
// always arrives.
#pragma once

#include "core/value.h"
#include "game/i18n.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

namespace WarRules {

constexpr int64_t NEWBIE_HQ = 6;  // no raids below this HQ level

bool newbie(const GameCore& core);
// Nobody raids bases in the shared world; a squad that is on its way still arrives.
bool peaceful(const GameCore& core);
double shield_left(const GameCore& core);
// Game time of the next raid, 0 when none is scheduled.
double next_attack(const GameCore& core);
Views<Raid> attacks(const GameCore& core);
int64_t tesla_power(const GameCore& core);
// A copy of the troops at home.
Dict defenders(const GameCore& core);
// Would the base hold with the troops that are at home now?
bool holds(const GameCore& core, const View<Raid>& raid);
// What meets this raid: the troops at home, and what the towers take off it. Classes and bonuses
// decide a fight, too: only `holds` tells how it ends.
int64_t defense_power(const GameCore& core, const View<Raid>& raid);
Message attacker_name(const GameCore& core, const View<Raid>& raid);

void tick(GameCore& core);
// Sends a raid now; a travel time of 0 means the real one.
CommandResult launch(GameCore& core, double travel = 0);

}  // namespace WarRules
}  // namespace kelbrin
