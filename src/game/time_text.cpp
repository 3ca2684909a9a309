#include "game/time_text.h"

#include <algorithm>
#include <cmath>

#include "core/format.h"
#include "game/i18n.h"

namespace kelbrin {
namespace {

constexpr int64_t MINUTE = 60;
constexpr int64_t HOUR = 60 * MINUTE;
constexpr int64_t DAY = 24 * HOUR;

int64_t whole_seconds(double seconds) {
  return std::max<int64_t>(0, to_whole(std::ceil(seconds)));
}

// A unit with the next smaller one, which is dropped when it is zero.
std::string two_units(int64_t large, int64_t small, MessageId both, MessageId alone) {
  return small > 0 ? I18n::fmt(both, {large, small}) : I18n::fmt(alone, {large});
}

}  // namespace

std::string duration_text(double seconds) {
  const int64_t total = whole_seconds(seconds);
  if (total >= DAY) return two_units(total / DAY, total % DAY / HOUR, "%dd %dh"_t, "%dd"_t);
  if (total >= HOUR) return two_units(total / HOUR, total % HOUR / MINUTE, "%dh %dm"_t, "%dh"_t);
  if (total >= MINUTE) return two_units(total / MINUTE, total % MINUTE, "%dm %ds"_t, "%dm"_t);
  return I18n::fmt("%ds"_t, {total});
}

std::string clock_text(double seconds) {
  const int64_t total = whole_seconds(seconds);
  if (total >= DAY) return duration_text(seconds);
  return fill("%02d:%02d:%02d", {total / HOUR, total % HOUR / MINUTE, total % MINUTE});
}

}  // namespace kelbrin
