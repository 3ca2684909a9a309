// The system's clocks and the calendar.
#include "core/clock.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <utility>

#include <time.h>

#include "core/format.h"
#include "core/text.h"
#include "core/value.h"

namespace kelbrin {

namespace {

double read_clock(clockid_t id) {
  timespec now{};
  clock_gettime(id, &now);
  return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
}

#ifdef __EMSCRIPTEN__
// In many browsers the steady clock stands still while the device sleeps. Then the calendar is
// ahead all at once. So it is when somebody sets it, which does no harm.
double slept(double steady) {
  constexpr double LEAST = 2;  // seconds; corrections are smaller
  static double ahead = read_clock(CLOCK_REALTIME) - steady, all = 0;
  const double before = std::exchange(ahead, read_clock(CLOCK_REALTIME) - steady);
  if (ahead - before >= LEAST) all += ahead - before;
  return all;
}
#endif

class SystemClock : public Clock {
 public:
  double unix_time() const override { return read_clock(CLOCK_REALTIME); }
  double steady() const override { return read_clock(CLOCK_MONOTONIC); }
  double awake() const override {
#ifdef __EMSCRIPTEN__
    const double now = steady();
    return now + slept(now);
#elif defined(CLOCK_BOOTTIME)
    return read_clock(CLOCK_BOOTTIME);
#else
    return read_clock(CLOCK_MONOTONIC);
#endif
  }
  int zone_offset(double unix_time) const override {
    const auto seconds = static_cast<time_t>(to_whole(std::floor(unix_time)));
    tm local{};
    return localtime_r(&seconds, &local) ? static_cast<int>(local.tm_gmtoff) : 0;
  }
};

SystemClock the_system_clock;
Clock* current = &the_system_clock;

constexpr double DAY = 86400;

}  // namespace

Clock& clock() {
  return *current;
}
const Clock& system_clock() {
  return the_system_clock;
}

ClockInUse::ClockInUse(Clock& clock) : before_(std::exchange(current, &clock)) {}
ClockInUse::~ClockInUse() {
  current = before_;
}

int64_t day_of(double unix_time) {
  return to_whole(std::floor(unix_time / DAY));
}
int weekday_of(int64_t day) {
  return static_cast<int>(modulo(day % 7 + 4, 7));
}

CalendarTime calendar_time(double unix_time) {
  // Dates far outside any calendar stop at its ends.
  const int64_t day = std::clamp<int64_t>(day_of(unix_time), -10'000'000, 10'000'000);
  const std::chrono::year_month_day date{std::chrono::sys_days{std::chrono::days{day}}};
  const auto second = static_cast<int>(
      std::clamp(to_whole(unix_time - static_cast<double>(day) * DAY), int64_t{0}, int64_t{86399}));
  return {static_cast<int>(date.year()),
          static_cast<int>(static_cast<unsigned>(date.month())),
          static_cast<int>(static_cast<unsigned>(date.day())),
          second / 3600,
          second / 60 % 60,
          second % 60,
          weekday_of(day)};
}

bool read_date(std::string_view text, int64_t& day) {
  if (text.size() != 10 || text[4] != '-' || text[7] != '-') return false;
  for (const int i : {0, 1, 2, 3, 5, 6, 8, 9}) {
    if (!is_digit(static_cast<unsigned char>(text[i]))) return false;
  }
  const std::chrono::year_month_day date{
      std::chrono::year{static_cast<int>(read_whole(text.substr(0, 4)))},
      std::chrono::month{static_cast<unsigned>(read_whole(text.substr(5, 2)))},
      std::chrono::day{static_cast<unsigned>(read_whole(text.substr(8, 2)))}};
  if (!date.ok()) return false;
  day = std::chrono::sys_days{date}.time_since_epoch().count();
  return true;
}

std::string date_text(int64_t day) {
  const CalendarTime time = calendar_time(static_cast<double>(day) * DAY);
  return fill("%04d-%02d-%02d", {time.year, time.month, time.day});
}

}  // namespace kelbrin
