// Game days: whole days of the game clock, counted from the unix epoch, turning at 00:00 UTC. Daily
// missions, events, the login streak and the daily offers all count in them.
#pragma once

#include <cstdint>
#include <string>

namespace kelbrin {

class GameCore;

namespace Clock {

constexpr double DAY = 86400;  // seconds

// Short weekday names (message ids), 0 = Sunday.
extern const char* const WEEKDAYS[7];

int64_t day(const GameCore& core);
// Seconds until the next game day.
double day_left(const GameCore& core);
int64_t weekday_of(int64_t day);
// "dd.mm" of the day's start.
std::string date_text(int64_t day);
// The player's day of service, 1 on the day the game was created.
int64_t account_day(GameCore& core);

}  // namespace Clock
}  // namespace kelbrin
