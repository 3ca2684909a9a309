// Fights between armies. A fight is a pure function of its two sides: no random numbers, no state,
// so a forecast is the fight itself.
//
// A side is {troops: troop id → count, heroes: list of hero ids, levels: hero id → [level, stars],
// bonus: key → fraction, boss?: {atk, def, hp}}. The bonus keys are inf_, tank_, art_ and all_ with
// atk, def and hp, and atk_all.
//
// The report is {win, rounds, last_round, a_losses, b_losses, a_left, b_left, damage_a, damage_b};
// a round is {round, a, b, events: [{side, hero, skill, kind}]}.
#pragma once

#include <string_view>

#include "core/value.h"

namespace kelbrin {

class GameCore;

namespace Battle {

constexpr int ROUNDS = 8;
constexpr double DAMAGE_K = 2;  // factor on every hit

// Side a attacks, side b defends.
Dict fight(const Dict& a, const Dict& b);
int64_t army_power(const Dict& troops);
// The player's side. It holds the given troops and heroes themselves: copy them before they are
// stored in a report or beside a field.
Dict player_side(const GameCore& core, const Dict& troops, const List& heroes,
                 std::string_view tank = {});

}  // namespace Battle
}  // namespace kelbrin
