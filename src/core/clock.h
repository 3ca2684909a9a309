// All clocks come through one replaceable source, so that tests, the match host and simulations run
// on a time from outside.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace kelbrin {

class Clock {
 public:
  virtual ~Clock() = default;
  // Seconds since 1970 with fractions; may jump when the user sets the clock.
  virtual double unix_time() const = 0;
  // Seconds that only go forward; may stand still while the device sleeps.
  virtual double steady() const = 0;
  // Seconds that only go forward and go on while the device sleeps.
  virtual double awake() const = 0;
  // Offset of the local time zone at a moment, in seconds east of UTC.
  virtual int zone_offset(double unix_time) const = 0;
};

// The clock in use.
Clock& clock();
const Clock& system_clock();

// Puts another clock in place of the one in use, for as long as this lives.
class ClockInUse {
 public:
  explicit ClockInUse(Clock& clock);
  ~ClockInUse();
  ClockInUse(const ClockInUse&) = delete;
  ClockInUse& operator=(const ClockInUse&) = delete;

 private:
  Clock* before_;
};

// A clock that stands still until it is moved.
class ManualClock : public Clock {
 public:
  explicit ManualClock(double start = 1'700'000'000) : time_(start) {}
  double unix_time() const override { return time_; }
  double steady() const override { return time_; }
  double awake() const override { return time_; }
  int zone_offset(double) const override { return 0; }
  void advance(double seconds) { time_ += seconds; }

 private:
  double time_;
};

// Calendar parts of a moment in UTC; add the zone offset first for local time.
struct CalendarTime {
  int year, month, day;  // month and day from 1
  int hour, minute, second;
  int weekday;  // 0 = Sunday
};
CalendarTime calendar_time(double unix_time);
// Day number of a strict "YYYY-MM-DD" that names a real day; false otherwise.
bool read_date(std::string_view text, int64_t& day);
int64_t day_of(double unix_time);
// 0 = Sunday.
int weekday_of(int64_t day);
std::string date_text(int64_t day);  // "YYYY-MM-DD"

}  // namespace kelbrin
