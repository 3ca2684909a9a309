// Timed events: when they run, what scores, what they give. Players' progress lies in their game
// state.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/failure.h"
#include "core/messages.h"
#include "core/value.h"

namespace kelbrin {

struct ModuleRecord;

enum class EventBlock : uint8_t { POINTS, DAILY_THEMES, LOGIN_STREAK };

struct EventPoints {
  std::vector<std::pair<std::string, int64_t>> actions;  // counted action → points each time

  int64_t of(std::string_view action) const;  // 0 when it does not count
  bool empty() const { return actions.empty(); }
};

struct EventTheme {
  Text name;
  EventPoints points;
};

struct EventGoal {
  int64_t points = 0;
  View<> items;  // item id → whole count
};

// A button that opens a page.
struct EventLink {
  std::string page;
  Text label;
  View<> params;
};

struct EventKind {
  std::string id;
  Text name, about, how;
  std::string icon;  // file name, see `Modules::file`
  EventBlock block = EventBlock::POINTS;

  // Either weekdays (0 = Sunday) or the first and last day, as days since 1970-01-01.
  std::vector<int> weekdays;
  int64_t from_day = -1, to_day = -1;

  std::optional<EventLink> go;
  EventPoints points;
  std::array<EventTheme, 7> themes;  // by weekday; empty ones have no name
  std::vector<EventGoal> goals;      // ascending
  std::vector<View<>> rewards;       // day by day: item id → whole count; copy before storing

  bool active_on_day(int64_t day) const;
};

struct EventTable {
  std::vector<EventKind> kinds;

  const EventKind* find(std::string_view id) const;
};

// Questions about the events in use now. References hold until the next `Modules::rescan`.
namespace Events {

struct Action {
  std::string_view id;
  MessageId label;
};
extern const std::array<Action, 20> ACTIONS;
// Short names, 0 = Sunday.
inline constexpr std::array<MessageId, 7> WEEKDAYS = {"Sun"_t, "Mon"_t, "Tue"_t, "Wed"_t,
                                                      "Thu"_t, "Fri"_t, "Sat"_t};

const std::vector<EventKind>& list();
// An event that is not there is an empty one that never runs.
const EventKind& get(std::string_view id);
bool has(std::string_view id);
// Its name, or the id when there is no such event.
Text name_of(std::string_view id);
// The first event with a login streak, or "".
std::string login_id();

// "Days: Thu, Fri" or "Dates: 24.12 – 26.12", in the interface language.
std::string days_text(const EventKind& event);
// Days since 1970-01-01 of "YYYY-MM-DD"; -1 when that is no date after it.
int64_t date_day(std::string_view text);

Failure validate(const View<>& data);
EventTable make_table(const std::vector<const ModuleRecord*>& modules);

}  // namespace Events
}  // namespace kelbrin
