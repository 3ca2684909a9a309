#include "pages/events_page.h"

#include <algorithm>

#include "engine/tree.h"
#include "game/i18n.h"
#include "game/rules/event_rules.h"
#include "kit/countdown.h"
#include "kit/module_art.h"
#include "kit/page_parts.h"
#include "kit/view_shape.h"
#include "pages/event_timeline.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;
using Chrome::grouped_number;

namespace {

TextureRef icon_of(const EventKind& event) {
  return ModuleArt::texture("events", event.id, event.icon);
}

// Those that run come first, then the one that begins next.
std::vector<std::string> in_order() {
  const GameCore& core = game().core;
  std::vector<std::pair<double, std::string>> events;
  for (const EventKind& event : Events::list()) {
    const bool runs = EventRules::active(core, event.id);
    events.emplace_back(runs ? 0 : EventRules::next_start(core, event.id), event.id);
  }
  std::ranges::stable_sort(events, {}, &std::pair<double, std::string>::first);
  std::vector<std::string> ids;
  for (auto& [start, id] : events) ids.push_back(std::move(id));
  return ids;
}

void show_reward(Row* line, const RewardBundle& items, bool taken) {
  constexpr double TILE = 64, TAKEN = 0.45;
  line->add(tiles_flow(items, TILE))->opacity(taken ? TAKEN : 1)->expand_x();
}

std::string time_until(double moment) {
  return duration_text(std::max(moment - game().now(), 0.0));
}

// What the list tells about an event.
std::string note_of(const EventKind& event) {
  const GameCore& core = game().core;
  if (event.block == EventBlock::LOGIN_STREAK) {
    const EventRules::LoginState login = EventRules::login_state(core);
    return I18n::fmt(
        "Day %d of %d · %s"_t,
        {login.index + 1, login.days, tr(login.ready ? "reward waiting"_t : "claimed today"_t)});
  }
  if (!EventRules::active(core, event.id)) {
    const double next = EventRules::next_start(core, event.id);
    if (next <= 0) return {};
    return I18n::fmt("Starts in %s · %s"_t, {time_until(next), event.how.shown()});
  }
  const int64_t points = EventRules::points(core, event.id);
  std::string note = I18n::fmt("Points: %s · %s left"_t,
                               {points, time_until(EventRules::run_end(core, event.id))});
  const auto goal = std::ranges::find_if(
      event.goals, [points](const EventGoal& one) { return one.points > points; });
  if (goal != event.goals.end()) {
    note += I18n::fmt(" · %s to reward"_t, {goal->points - points});
  }
  return note;
}

}  // namespace

Text EventsPage::info_text() const {
  return "Events run on weekdays or dates (UTC) and last one or more days: in the calendar an "
         "event is a bar across its days. Points add up for the whole event; milestone rewards "
         "can be claimed while it runs."_t;
}

void EventsPage::on_ready() {
  body_ = add<PageBody>([this] { fill(); });
  body_->refresh_on(game().changed, {ChangeTopic::EVENTS, ChangeTopic::ITEMS, ChangeTopic::ALL});
  const std::string wanted = params.text("tab");
  body_->open(Events::has(wanted) ? wanted : std::string());
}

bool EventsPage::go_back() {
  return body_->back_to("");
}

void EventsPage::fill() {
  // An update may have taken the open event away.
  Events::has(body_->view()) ? show_event(Events::get(body_->view())) : show_calendar();
}

// ── The week ─────────────────────────────────────────────────────────────────────────────────────

void EventsPage::show_calendar() {
  title_changed("Events"_t);
  const std::vector<std::string> events = in_order();
  Column* week = card(body_->side(), GAP_TIGHT);
  week->add<EventTimeline>(events)->selected.connect(
      *this, [this](const std::string& event) { body_->enter(event); });
  week->add(remark("Red bar — running now, steel — upcoming. Tap an event."_t, DIM));

  for (const bool running : {true, false}) {
    std::vector<std::string> shown = events;
    std::erase_if(shown, [running](const std::string& event) {
      return EventRules::active(game().core, event) != running;
    });
    if (running || !shown.empty()) {
      body_->column()->add(heading(running ? "Running now"_t : "Soon"_t));
    }
    if (shown.empty()) continue;
    Column* rows = list(body_->column());
    for (const std::string& event : shown) add_entry(rows, event, running);
  }
}

void EventsPage::add_entry(Element* place, const std::string& id, bool runs) {
  constexpr Color LATER{0.82f, 0.85f, 0.9f};
  const EventKind& event = Events::get(id);
  const auto claimable = static_cast<int>(EventRules::claimable(game().core, id));
  Button* entry = place->add(list_button(icon_of(event), event.name, note_of(event), claimable));
  entry->tint(runs ? Color() : LATER)->on_press(id, [this](const auto& id) { body_->enter(id); });
  if (auto* note = entry->find<Label>("Note"))
    keep_current(note, [id] { return note_of(Events::get(id)); });
}

// ── One event ────────────────────────────────────────────────────────────────────────────────────

void EventsPage::show_event(const EventKind& event) {
  const double icon_side = is_low(tree()->view_size()) ? 64 : 96;
  const GameCore& core = game().core;
  title_changed(event.name);
  CardHead head{.title = event.name, .about = Events::days_text(event)};
  if (TextureRef picture = icon_of(event)) head.picture = icon(std::move(picture), icon_side);
  Column* about = head_card(body_->side(), std::move(head));
  about->add(label(event.about, 22, TEXT, true));
  if (event.block == EventBlock::LOGIN_STREAK) return show_days(event);

  if (EventRules::active(core, event.id)) {
    about->add(pair("Points"_t, grouped_number(EventRules::points(core, event.id))));
    count_down(about->add(pair("Ends in"_t, {}, TEXT))->value(), core,
               EventRules::run_end(core, event.id), duration_text);
  } else if (const double next = EventRules::next_start(core, event.id); next > 0) {
    count_down(about->add(pair("Starts in"_t, {}, TEXT))->value(), core, next, duration_text);
  }
  show_scoring(event);
  show_goals(event);
  if (event.go) {
    body_->decide(event.go->label, GREEN)
        ->on_press(event.go->page, event.go->params, [this](const auto& to, const auto& params) {
          const PageName page = PageName::find(to);
          const PlaceName place = PlaceName::find(to);
          if (!page.empty()) page_requested(page, params);
          if (!place.empty()) place_requested(place);
        });
  }
}

void EventsPage::show_scoring(const EventKind& event) {
  const GameCore& core = game().core;
  Column* rows = section(body_->more(), "How to score"_t);
  if (event.block == EventBlock::DAILY_THEMES && EventRules::active(core, event.id)) {
    const Text& theme = event.themes[EventRules::weekday(core)].name;
    rows->add(label(I18n::fmt("Today's theme: %s"_t, {theme.shown()}), 22, GOLD, true))
        ->font(Font::bold());
  }
  const EventPoints& table = EventRules::point_table(core, event.id);
  for (const auto& [action, points] : table.actions) {
    const auto known = std::ranges::find(Events::ACTIONS, action, &Events::Action::id);
    const Text name = known == Events::ACTIONS.end() ? Text(action) : Text(known->label);
    rows->add(pair(name, "+" + grouped_number(points)));
  }
  if (table.empty()) {
    rows->add(label("The theme changes daily; no event today."_t, 22, DIM, true));
  }
}

void EventsPage::show_goals(const EventKind& event) {
  const GameCore& core = game().core;
  const bool runs = EventRules::active(core, event.id);
  const int64_t score = runs ? EventRules::points(core, event.id) : 0;
  const Views<> claimed = EventRules::today(core, event.id).list("claimed");
  body_->column()->add(heading("Point rewards"_t));
  int64_t index = 0;
  for (const EventGoal& goal : event.goals) {
    const bool taken = claimed.contains(index), ready = runs && !taken && score >= goal.points;
    const int64_t reached = std::min(score, goal.points);
    Column* rows = card(body_->column(), GAP_TIGHT);
    rows->add(progress(static_cast<double>(reached), static_cast<double>(goal.points),
                       I18n::fmt("%s / %s"_t, {reached, goal.points})));
    Row* line = rows->add(row());
    show_reward(line, goal.items, taken);
    line->add(small_button(taken ? Text("✓") : Text("Claim"_t), ready ? GOLDEN : DARK))
        ->disabled(!ready)
        ->on_press(event.id, index, [](const auto& id, const auto& index) {
          game().act("event_claim", {{"event", id}, {"index", index}});
        });
    ++index;
  }
}

void EventsPage::show_days(const EventKind& event) {
  const EventRules::LoginState login = EventRules::login_state(game().core);
  const int64_t taken = login.ready ? login.index : login.index + 1;
  Column* days = body_->column()->add<Column>()->gap(GAP_TIGHT);
  int64_t day = 0;
  for (const View<>& reward : event.rewards) {
    const bool today = login.ready && day == login.index, gone = day < taken;
    Row* line = days->add<Panel>()
                    ->look(today ? "DayCardToday" : "DayCard")
                    ->add<Margins>(Edges{16, 2, 12, 2})
                    ->add(row());
    line->add(label(I18n::fmt("Day %d"_t, {day + 1}), 22, today ? GOLD : TEXT))
        ->font(Font::bold())
        ->least({90, 0});
    show_reward(line, reward, gone);
    if (gone) line->add(label("✓", 28, OK))->font(Font::bold());
    if (today) {
      line->add(small_button("Claim"_t, GOLDEN))->on_press([] { game().act("login_claim"); });
    }
    ++day;
  }
}

}  // namespace kelbrin
