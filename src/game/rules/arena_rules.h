// The arena ladder: stars, the twenty ladder bots and the daily challenges after them.
#pragma once

#include <string>
#include <string_view>

#include "core/value.h"

namespace kelbrin {

class GameCore;

namespace ArenaRules {

constexpr int64_t WIN = 10;  // stars against an equal foe
constexpr int64_t LOSS = 5;  // stars against an equal foe
constexpr int64_t MIN_WIN = 2;
constexpr double ELO_SCALE = 200;  // difference that makes the expected score 1 : 10
constexpr double BOT_WAIT = 6;     // seconds a searcher waits for a person before a bot steps in
constexpr int64_t TRIES_PER_DAY = 5;
constexpr int64_t BOT_COUNT = 20;
constexpr int64_t BOT_TOP = 1000;  // stars of the strongest bot

int64_t stars(const GameCore& core);
int64_t wins(const GameCore& core);
int64_t losses(const GameCore& core);

int64_t bot_stars(int64_t number);
std::string bot_id(int64_t number);
std::string bot_name(int64_t number);
std::string bot_tank(int64_t number);
// The ladder number of a bot's id, 0 for any other id.
int64_t bot_number(std::string_view id);

double expected(double mine, double foe);
int64_t change(int64_t mine, int64_t foe, bool win);
bool on_ladder(const GameCore& core);
int64_t next_bot(const GameCore& core);
int64_t tries_left(const GameCore& core);
// Applies one ranked result and answers the change of stars.
int64_t settle(GameCore& core, bool win, int64_t foe_stars, int64_t foe_bot = 0);

}  // namespace ArenaRules
}  // namespace kelbrin
