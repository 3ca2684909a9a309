// Fights between armies. A fight is a pure function of its two sides: no random numbers, no state,
// so a forecast is the fight itself.
#pragma once

#include <string_view>

#include "core/value.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

namespace Battle {

constexpr int ROUNDS = 8;
constexpr double DAMAGE_K = 2;  // factor on every hit

// Side a attacks, side b defends.
Edit<BattleReport> fight(const View<BattleSide>& a, const View<BattleSide>& b);
int64_t army_power(const View<>& troops);
// The player's side. It holds the given troops and heroes themselves: copy them before they are
// stored in a report or beside a field.
Edit<BattleSide> player_side(const GameCore& core, const View<>& troops, const Views<>& heroes,
                             std::string_view tank = {});

}  // namespace Battle
}  // namespace kelbrin
