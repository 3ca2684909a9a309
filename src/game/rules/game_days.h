// Game days: whole days of the game clock, counted from the unix epoch, turning at 00:00 UTC. Daily
// missions, events, the login streak and the daily offers all count in them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "game/catalogue/bots.h"

namespace kelbrin {

class GameCore;

namespace GameDays {

constexpr double DAY = 86400;  // seconds

int64_t day(const GameCore& core);
// Seconds until the next game day.
double day_left(const GameCore& core);
int64_t weekday_of(int64_t day);
// "dd.mm" of the day's start.
std::string date_text(int64_t day);
// The player's day of service, 1 on the day the game was created.
int64_t account_day(const GameCore& core);
// For the simulated people.
BotDays for_bots(const GameCore& core);

}  // namespace GameDays
}  // namespace kelbrin
