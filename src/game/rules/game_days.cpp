/*
 * Turns the game clock's seconds into whole day numbers and derives from them the time left, the
 * date text and the player's day of service.
 */
#include "game/rules/game_days.h"

#include <algorithm>

#include "core/clock.h"
#include "core/format.h"
#include "game/game_core.h"

namespace kelbrin::GameDays {

int64_t day(const GameCore& core) {
  return day_of(core.now());
}

double day_left(const GameCore& core) {
  return DAY - (core.now() - DAY * static_cast<double>(day(core)));
}

int64_t weekday_of(int64_t day) {
  return kelbrin::weekday_of(day);
}

std::string date_text(int64_t day) {
  const CalendarTime date = calendar_time(static_cast<double>(day) * DAY);
  return fill("%02d.%02d", {date.day, date.month});
}

// Counts calendar days, not 24-hour spans: a game created at 23:59 is on day 2 a minute later.
// Without a stored creation time it is day 1.
int64_t account_day(const GameCore& core) {
  const int64_t created = day_of(core.section<Profile>("profile").num("created", core.now()));
  return wrap_add(wrap_sub(day(core), created), 1);
}

BotDays for_bots(const GameCore& core) {
  return {.today = day(core), .played = std::max<int64_t>(0, account_day(core) - 1)};
}

}  // namespace kelbrin::GameDays
