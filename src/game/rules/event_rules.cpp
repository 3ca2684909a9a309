#include "game/rules/event_rules.h"

#include <algorithm>

#include "core/message_id.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/game_days.h"

namespace kelbrin::EventRules {

namespace {

// Most days that a search along the calendar looks ahead or back.
constexpr int64_t RUN_LIMIT = 62;

double start_of(int64_t day) {
  return static_cast<double>(day) * GameDays::DAY;
}

bool active_today(const GameCore& core, const EventKind& event) {
  return event.active_on_day(GameDays::day(core));
}

// Walks day by day while the event keeps running.
int64_t run_border(const EventKind& event, int64_t day, int64_t step) {
  if (!event.active_on_day(day)) return -1;
  if (event.block == EventBlock::DAILY_THEMES) return day;
  for (int64_t i = 0; i < RUN_LIMIT && event.active_on_day(day + step); ++i) day += step;
  return day;
}

// The current run, stored in the state for what changes it.
Edit<EventRun> own_today(GameCore& core, std::string_view id) {
  EditMap<EventRun> runs = core.map<EventRun>("events");
  runs.set(id, today(core, id));
  return runs.own(id);
}

const EventPoints& points_today(const GameCore& core, const EventKind& event) {
  static const EventPoints NONE;
  if (event.block == EventBlock::POINTS) return event.points;
  return event.block == EventBlock::DAILY_THEMES ? event.themes[weekday(core)].points : NONE;
}

}  // namespace

int64_t weekday(const GameCore& core) {
  return GameDays::weekday_of(GameDays::day(core));
}

bool active(const GameCore& core, std::string_view event) {
  return active_today(core, Events::get(event));
}

int64_t run_start_of(std::string_view event, int64_t day) {
  return run_border(Events::get(event), day, -1);
}

int64_t run_last_of(std::string_view event, int64_t day) {
  return run_border(Events::get(event), day, 1);
}

double run_end(const GameCore& core, std::string_view event) {
  const int64_t last = run_last_of(event, GameDays::day(core));
  return last < 0 ? 0 : start_of(last + 1);
}

double next_start(const GameCore& core, std::string_view id) {
  const EventKind& event = Events::get(id);
  const int64_t today = GameDays::day(core);
  for (int64_t day = today + 1; day < today + 2 * RUN_LIMIT; ++day) {
    if (event.active_on_day(day) && !event.active_on_day(day - 1)) return start_of(day);
  }
  return 0;
}

View<EventRun> today(const GameCore& core, std::string_view id) {
  const EventKind& event = Events::get(id);
  const bool streak = event.block == EventBlock::LOGIN_STREAK;
  const int64_t day = GameDays::day(core);
  const int64_t key = streak ? day : run_border(event, day, -1);
  const View<EventRun> run = core.map<EventRun>("events")[id];
  if (run.whole("day", -2) == key) return run;
  if (!streak) return Edit<EventRun>{{"day", key}, {"points", 0}, {"claimed", List()}};
  Edit<EventRun> next(run.copy());
  next.set("day", key);
  return next;
}

int64_t points(const GameCore& core, std::string_view event) {
  return today(core, event).whole("points");
}

const EventPoints& point_table(const GameCore& core, std::string_view event) {
  return points_today(core, Events::get(event));
}

void on_count(GameCore& core, std::string_view action, int64_t amount) {
  for (const EventKind& event : Events::list()) {
    if (event.block == EventBlock::LOGIN_STREAK || !active_today(core, event)) continue;
    const int64_t each = points_today(core, event).of(action);
    if (each == 0) continue;
    Edit<EventRun> run = own_today(core, event.id);
    run.set("points", wrap_add(run.whole("points"), wrap_mul(each, amount)));
    core.touch(ChangeTopic::EVENTS);
  }
}

void on_recruit(GameCore& core, std::string_view mode, int64_t times) {
  on_count(core, "recruit_" + std::string(mode), times);
}

CommandResult claim(GameCore& core, std::string_view id, int64_t goal) {
  const EventKind& event = Events::get(id);
  if (!active_today(core, event)) return CommandResult::refused("The event is not running"_t);
  if (goal < 0 || goal >= static_cast<int64_t>(event.goals.size())) {
    return CommandResult::refused("No such reward"_t);
  }
  Edit<EventRun> run = own_today(core, id);
  List claimed = run.own_list("claimed");
  if (claimed.contains(goal)) return CommandResult::refused("Already claimed"_t);
  if (run.whole("points") < event.goals[goal].points) {
    return CommandResult::refused("Not reached yet"_t);
  }
  claimed.add(goal);
  core.grant(event.goals[goal].items, event.name.id());
  core.touch(ChangeTopic::EVENTS);
  return CommandResult::done();
}

int64_t claimable(const GameCore& core, std::string_view id) {
  const EventKind& event = Events::get(id);
  if (event.block == EventBlock::LOGIN_STREAK) return login_state(core).ready ? 1 : 0;
  if (!active_today(core, event)) return 0;
  const View<EventRun> run = today(core, id);
  const Views<> claimed = run.list("claimed");
  int64_t waiting = 0;
  for (size_t i = 0; i < event.goals.size(); ++i) {
    if (run.whole("points") >= event.goals[i].points && !claimed.contains(i)) ++waiting;
  }
  return waiting;
}

bool has_claimable(const GameCore& core) {
  const std::vector<EventKind>& events = Events::list();
  return std::any_of(events.begin(), events.end(),
                     [&](const EventKind& event) { return claimable(core, event.id) > 0; });
}

LoginState login_state(const GameCore& core) {
  const std::string id = Events::login_id();
  if (id.empty()) return {};
  const View<EventRun> run = today(core, id);
  LoginState state;
  state.days = std::max<int64_t>(1, static_cast<int64_t>(Events::get(id).rewards.size()));
  state.streak = run.whole("streak");
  state.ready = run.whole("claimed_day", -1) != GameDays::day(core);
  state.index = modulo(state.ready ? state.streak : state.streak - 1, state.days);
  return state;
}

CommandResult claim_login(GameCore& core) {
  const std::string id = Events::login_id();
  if (id.empty()) return CommandResult::refused("No login reward now"_t);
  const LoginState state = login_state(core);
  if (!state.ready) return CommandResult::refused("Already claimed today"_t);
  const EventKind& event = Events::get(id);
  Edit<EventRun> run = own_today(core, id);
  run.set("streak", state.streak + 1);
  run.set("claimed_day", GameDays::day(core));
  if (state.index < static_cast<int64_t>(event.rewards.size())) {
    core.grant(event.rewards[state.index],
               {"%s: day %d"_t, {MessageArg::message(event.name.id()), state.index + 1}});
  }
  core.touch(ChangeTopic::EVENTS);
  return CommandResult::done();
}

}  // namespace kelbrin::EventRules
