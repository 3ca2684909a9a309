// Drawing the calendar of events.
#include "pages/event_timeline.h"

#include <algorithm>

#include "content/events.h"
#include "engine/button.h"
#include "game/rules/event_rules.h"
#include "game/rules/game_days.h"
#include "game/time_text.h"
#include "kit/module_art.h"
#include "kit/ui_kit.h"
#include "shell/client.h"

namespace kelbrin {

namespace {

using UiKit::DIM;
using UiKit::GOLD;

constexpr Color RULE = Chrome::LINE.with_opacity(0.14f);

TextStyle bold(int size) {
  return {.font = &Font::bold(), .size = static_cast<float>(size)};
}

// When it ends, or begins again.
std::string when(const EventKind& event) {
  const GameCore& core = game().core;
  if (event.block == EventBlock::LOGIN_STREAK) return tr("every day"_t);
  if (EventRules::active(core, event.id)) {
    return tr("left "_t) + duration_text(EventRules::run_end(core, event.id) - core.now());
  }
  const double next = EventRules::next_start(core, event.id);
  return next > 0 ? tr("in "_t) + duration_text(next - core.now()) : std::string();
}

}  // namespace

EventTimeline::EventTimeline(const std::vector<std::string>& events) {
  double top = HEAD;
  for (const std::string& event : events) {
    rows_.push_back({event, ModuleArt::texture("events", event, Events::get(event).icon)});
    // Hears the taps on what is drawn here.
    Link* row = add<Link>()->anchors({0, 0, 1, 0});
    row->offsets({0, float(top), 0, float(top + ROW)})->on_press(event, [this](const auto& event) {
      selected(event);
    });
    top += ROW;
  }
  least({0, top + 4});
  every(1, [this] { redraw(); });  // it tells how long events still last
}

void EventTimeline::on_draw(Canvas& canvas) {
  draw_days(canvas);
  double top = HEAD;
  for (const Row& row : rows_) {
    if (top > HEAD) canvas.rect({0, top, size().x, 1}, RULE);
    draw_title(canvas, row, top);
    draw_bars(canvas, row, top);
    top += ROW;
  }
}

void EventTimeline::draw_days(Canvas& canvas) const {
  constexpr double APART = 6;
  const double width = size().x / DAYS;
  const int64_t today = GameDays::day(game().core);
  canvas.box({0, 0, width, size().y},
             {.fill = GOLD.with_opacity(0.09f), .radius = {10, 10, 10, 10}});
  for (int i = 0; i < DAYS; ++i) {
    const double x = i * width;
    if (i > 0) canvas.rect({x, 8, 1, size().y - 12}, RULE);
    const auto write = [&](const std::string& text, double baseline, int size) {
      // In a narrow calendar letters get smaller instead of running into the next day.
      const int fitting = fitting_size(size, text_size(text, bold(size)).x, width - APART);
      canvas.text_line(text, {x, baseline}, bold(fitting), i == 0 ? GOLD : DIM, TextAlign::CENTRE,
                       static_cast<float>(width));
    };
    write(tr(i == 0 ? "Today"_t : Events::WEEKDAYS[GameDays::weekday_of(today + i)]), 26, 19);
    write(GameDays::date_text(today + i), 50, 17);
  }
  canvas.rect({0, HEAD - 4, size().x, 2}, Chrome::LINE_DIM);
}

void EventTimeline::draw_title(Canvas& canvas, const Row& row, double top) const {
  constexpr double NAME_SHARE = 0.62, BASELINE = 22;
  const bool runs = EventRules::active(game().core, row.event);
  const double split = size().x * NAME_SHARE, left = PAD + 2;
  canvas.text_line(Events::name_of(row.event).shown(), {left, top + BASELINE}, bold(20),
                   UiKit::TEXT, TextAlign::LEFT, static_cast<float>(split - left));
  canvas.text_line(when(Events::get(row.event)), {split, top + BASELINE}, bold(18),
                   runs ? GOLD : DIM, TextAlign::RIGHT, static_cast<float>(size().x - PAD - split));
}

void EventTimeline::draw_bars(Canvas& canvas, const Row& row, double top) const {
  constexpr double BELOW_TITLE = 32, GAP = 3, ICON = 36;
  constexpr std::array<float, 4> ROUND = {8, 8, 8, 8};
  constexpr Color STEEL{0.2f, 0.3f, 0.4f}, STEEL_EDGE{0.5f, 0.6f, 0.7f}, PAST{0, 0, 0, 0.28f};
  const EventKind& event = Events::get(row.event);
  const int64_t today = GameDays::day(game().core);
  const double width = size().x / DAYS;
  for (int first = 0; first < DAYS; ++first) {
    if (!event.active_on_day(today + first)) continue;
    int end = first + 1;
    while (end < DAYS && event.active_on_day(today + end)) ++end;
    const Rect bar{first * width + GAP, top + BELOW_TITLE, (end - first) * width - 2 * GAP, BAR};
    const bool now = first == 0;
    canvas.box(bar, {.fill = now ? Chrome::RED : STEEL,
                     .fill_below = now ? Chrome::RED_DEEP : STEEL.darken(0.3f),
                     .border_color = now ? Chrome::RED_EDGE : STEEL_EDGE,
                     .border = Edges::all(2),
                     .radius = ROUND});
    if (now) {
      const double passed = 1 - GameDays::day_left(game().core) / GameDays::DAY;
      const double dark = std::max(width * passed - GAP, 0.0);
      canvas.box({bar.x, bar.y, dark, BAR}, {.fill = PAST, .radius = {8, 0, 0, 8}});
    }
    if (row.icon) canvas.picture(row.icon, Rect{bar.x + 4, bar.y - 3, ICON, ICON});
    first = end;
  }
}

}  // namespace kelbrin
