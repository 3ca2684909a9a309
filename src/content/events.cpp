/*
 * Checks the data of event modules, builds the typed event table from it and answers questions
 * about the events in use. `validate` picks the check that fits the module's block, and `kind_of`
 * later reads the same fields, relying on what was checked. A schedule is either weekdays or a
 * span of days, and weekdays win wherever both are given. Days are counted as whole numbers since
 * 1970-01-01, with -1 for no date.
 */
#include "content/events.h"

#include <algorithm>

#include "content/module_data.h"
#include "content/modules.h"
#include "core/clock.h"
#include "core/format.h"
#include "core/message_id.h"
#include "core/messages.h"
#include "core/text.h"

namespace kelbrin {

namespace {

// Must keep the order of `EventBlock`: the position of a name here is cast to that enum, so
// "daily_themes" at 1 becomes DAILY_THEMES.
constexpr std::string_view BLOCKS[] = {"points", "daily_themes", "login_streak"};

// ── Checks: each answers "" or the reason ───────────────────────────────────────────────────────

Failure points_problem(const Value& value) {
  const View<> points = value.dict();
  if (points.empty()) return "points — {action: points}";
  for (const auto& [action, number] : points) {
    if (std::ranges::find(Events::ACTIONS, action, &Events::Action::id) == Events::ACTIONS.end()) {
      return fill("points: unknown action \"%s\"", {action});
    }
    if (number.whole() <= 0) return fill("points.%s — points above zero", {action});
  }
  return {};
}

Failure schedule_problem(const View<>& schedule) {
  // Once weekdays are given, from and to are not looked at, which matches
  // `EventKind::active_on_day`. An empty list is refused and does not fall back to the dates.
  if (schedule.has("weekdays")) {
    const Views<> days = schedule.list("weekdays");
    const auto fits = [](const Value& day) {
      return day.is_number() && day.whole(-1) >= 0 && day.whole(-1) <= 6;
    };
    return !days.empty() && std::ranges::all_of(days, fits) ? ""
                                                            : "schedule.weekdays — weekdays 0–6";
  }
  const int64_t from = Events::date_day(schedule.view("from")),
                to = Events::date_day(schedule.view("to"));
  // An unreadable date is -1. The first comparison refuses it for from, and the second then
  // refuses it for to as well. An event of a single day, with from equal to to, passes.
  if (from >= 0 && to >= from) return {};
  return "schedule: needs weekdays or from/to dates YYYY-MM-DD (to not before from)";
}

// Weekday of a theme's key, or -1.
int theme_day(std::string_view key) {
  // Exactly one digit counts: "3" gives 3, while "7", "03" and an empty key give -1.
  return key.size() == 1 && key[0] >= '0' && key[0] <= '6' ? key[0] - '0' : -1;
}

Failure themes_problem(const Value& value) {
  const View<> themes = value.dict();
  if (themes.empty()) return "themes — themes by weekday {\"1\": {name, points}}";
  for (const auto& [key, theme] : themes) {
    if (theme_day(key) < 0 || theme.dict().view("name").empty()) {
      return fill("themes.%s — weekday 0–6 with name and points", {key});
    }
    // A theme's points obey the same rules as those of a points block; the key is added so that
    // the reason tells which weekday is meant.
    if (const Failure problem = points_problem(theme.dict()["points"]))
      return problem.about(fill("themes.%s", {key}));
  }
  return {};
}

Failure rewards_problem(const Value& value) {
  const Views<> rewards = value.list();
  const auto filled = [](const Value& reward) { return !reward.dict().empty(); };
  return !rewards.empty() && std::ranges::all_of(rewards, filled)
             ? ""
             : "rewards — daily rewards [{item: count}, …]";
}

Failure goals_problem(const Value& value) {
  const Views<> goals = value.list();
  if (goals.empty()) return "goals — milestones [[points, {item: count}], …]";
  int64_t before = 0;
  for (const Value& goal : goals) {
    const Views<> pair = goal.list();
    const int64_t points = pair[0].whole();
    // Since `before` starts at 0, the first goal has to lie above zero too. Equal goals are
    // refused: 100, 300 passes, 100, 100 does not.
    if (pair.size() != 2 || points <= before || !pair[1].is_dict()) {
      return "goals — ascending milestones [[points, {item: count}], …]";
    }
    before = points;
  }
  return {};
}

Failure block_problem(EventBlock block, const View<>& data) {
  Failure problem;
  if (block == EventBlock::POINTS) problem = points_problem(data["points"]);
  if (block == EventBlock::DAILY_THEMES) problem = themes_problem(data["themes"]);
  // A login streak is judged by its rewards alone and needs no goals. The other two blocks need
  // goals, which are looked at once their points or themes are in order.
  if (block == EventBlock::LOGIN_STREAK) return rewards_problem(data["rewards"]);
  return problem ? problem : goals_problem(data["goals"]);
}

// ── Typed tables ────────────────────────────────────────────────────────────────────────────────

EventPoints points_of(const Value& value) {
  EventPoints points;
  const View<> source = value.dict();
  for (const auto& [action, number] : source) points.actions.emplace_back(action, number.whole());
  return points;
}

Dict items_of(const Value& value) {
  Dict items;
  const View<> source = value.dict();
  for (const auto& [item, count] : source) items.set(item, count.whole());
  return items;
}

EventKind kind_of(const ModuleRecord& module) {
  const View<>& data = module.data;
  EventKind kind{.id = module.id,
                 .name = module_data::message(data, "name"),
                 .about = module_data::message(data, "about"),
                 .how = module_data::message(data, "how"),
                 .icon = data.text("icon"),
                 .points = points_of(data["points"])};
  // Relies on `validate` having refused unknown names: one that is not found would give 3, which
  // is no `EventBlock`.
  kind.block = static_cast<EventBlock>(std::ranges::find(BLOCKS, data.view("block")) - BLOCKS);
  const View<> schedule = data.dict("schedule");
  for (const Value& day : schedule.list("weekdays"))
    kind.weekdays.push_back(static_cast<int>(day.whole()));
  // Without dates both ends become -1, which `active_on_day` and `days_text` take as no span.
  kind.from_day = Events::date_day(schedule.view("from"));
  kind.to_day = Events::date_day(schedule.view("to"));
  if (const View<> go = data.dict("go"); !go.empty()) {
    kind.go = {.page = go.text("page"),
               .label = module_data::message(go, "label"),
               .params = go.dict("params")};
  }
  const View<> themes = data.dict("themes");
  for (const auto& [key, theme] : themes) {
    // The key is tested again because `validate` looks at themes for the daily themes block alone,
    // and a key outside 0–6 would index past the array. Weekdays without a theme keep an empty
    // name.
    if (const int day = theme_day(key); day >= 0) {
      kind.themes[day] = {.name = module_data::message(theme.dict(), "name"),
                          .points = points_of(theme.dict()["points"])};
    }
  }
  for (const Value& goal : data.list("goals")) {
    kind.goals.push_back({.points = goal.list()[0].whole(), .items = items_of(goal.list()[1])});
  }
  for (const Value& reward : data.list("rewards")) kind.rewards.push_back(items_of(reward));
  return kind;
}

}  // namespace

int64_t EventPoints::of(std::string_view action) const {
  for (const auto& [name, points] : actions) {
    if (name == action) return points;
  }
  return 0;
}

bool EventKind::active_on_day(int64_t day) const {
  // With weekdays set the answer is final, even if the event has dates too.
  if (!weekdays.empty()) return std::ranges::find(weekdays, weekday_of(day)) != weekdays.end();
  // Both ends belong to the event. The test of `from_day` is needed for events without dates: with
  // -1 at both ends, day -1 would otherwise count as active.
  return from_day >= 0 && day >= from_day && day <= to_day;
}

const EventKind* EventTable::find(std::string_view id) const {
  return module_data::find(kinds, id);
}

namespace Events {

// These ids are also the keys that `points_problem` accepts, so a module that scores an action
// missing here fails its check. The array's size is part of its type and has to change with the
// entries, here and in the header.
const std::array<Action, 20> ACTIONS = {{
    {"build_done", "build finished"_t},
    {"speedups", "speedup"_t},
    {"research_done", "research level"_t},
    {"trained", "soldier trained"_t},
    {"healed", "soldier healed"_t},
    {"hero_levels", "hero level"_t},
    {"recruits", "recruit"_t},
    {"hero_stars", "hero star"_t},
    {"conquest_win", "conquest win"_t},
    {"camp_win", "camp destroyed"_t},
    {"raid_win", "successful raid on a general"_t},
    {"collect", "resources collected at base"_t},
    {"defense_win", "raid on base repelled"_t},
    {"rally_win", "alliance rally win"_t},
    {"rally_join", "joining a rally"_t},
    {"helps_given", "helping an ally"_t},
    {"donates", "alliance tech donation"_t},
    {"gathered", "squad returned from a field"_t},
    {"recruit_normal", "standard recruit"_t},
    {"recruit_elite", "special recruit"_t},
}};

const std::vector<EventKind>& list() {
  return Modules::content()->events.kinds;
}
bool has(std::string_view id) {
  return Modules::content()->events.find(id) != nullptr;
}

const EventKind& get(std::string_view id) {
  // Static, so that the reference returned for an unknown id stays valid. It has neither weekdays
  // nor dates and is therefore never active.
  static const EventKind NONE;
  const EventKind* kind = Modules::content()->events.find(id);
  return kind ? *kind : NONE;
}

Text name_of(std::string_view id) {
  const EventKind& kind = get(id);
  // An event that exists but has an empty name is shown by its id as well.
  return kind.name.empty() ? Text(id) : kind.name;
}

std::string login_id() {
  const auto& kinds = list();
  const auto found = std::ranges::find(kinds, EventBlock::LOGIN_STREAK, &EventKind::block);
  // Returned as a copy, so it stays usable after the table it came from is replaced. With several
  // login streaks the order of the modules decides.
  return found == kinds.end() ? std::string() : found->id;
}

std::string days_text(const EventKind& event) {
  // Weekdays are asked first, as in `active_on_day`, so the text shows the rule by which the event
  // runs.
  if (!event.weekdays.empty()) {
    std::vector<std::string> names;
    for (const int day : event.weekdays) names.push_back(tr(WEEKDAYS[day]));
    return tr("Days: "_t) + join(names, ", ");
  }
  if (event.from_day < 0) return {};
  const auto short_date = [](int64_t day) {
    // Days become seconds, 86400 to each: day 2 is 172800, which is 1970-01-03.
    const CalendarTime date = calendar_time(static_cast<double>(day) * 86400);
    return fill("%02d.%02d", {date.day, date.month});
  };
  return fill(messages().text("Dates: %s – %s"_t),
              {short_date(event.from_day), short_date(event.to_day)});
}

int64_t date_day(std::string_view text) {
  int64_t day = -1;
  // Day 0, 1970-01-01 itself, also counts as no date, so a valid result is at least 1.
  return read_date(text, day) && day > 0 ? day : -1;
}

Failure validate(const View<>& data) {
  for (const char* name : {"name", "about", "how", "icon"}) {
    if (trimmed(data.view(name)).empty()) return fill("missing field \"%s\"", {name});
  }
  const auto* block = std::ranges::find(BLOCKS, data.view("block"));
  // Has to come before the cast at the end, which turns the position found into an `EventBlock`.
  if (block == std::end(BLOCKS)) {
    return fill("unknown block \"%s\" (available: points, daily_themes, login_streak)",
                {data.text("block")});
  }
  if (!data["schedule"].is_dict()) return "no schedule";
  if (Failure problem = schedule_problem(data.dict("schedule"))) return problem;
  const View<> go = data.dict("go");
  // The link may be left out, but once present it needs a page and a label; params may be missing.
  if (data.has("go") && (go.view("page").empty() || go.view("label").empty()))
    return "go — {page, label, params}";
  return block_problem(static_cast<EventBlock>(block - BLOCKS), data);
}

EventTable make_table(const std::vector<const ModuleRecord*>& modules) {
  EventTable table;
  for (const ModuleRecord* module : modules) table.kinds.push_back(kind_of(*module));
  return table;
}

}  // namespace Events
}  // namespace kelbrin
