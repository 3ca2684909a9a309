#include "battle/duel_end_panel.h"

#include <algorithm>
#include <cmath>

#include "battle/duel_bar.h"
#include "core/format.h"
#include "duel/duel_effects.h"
#include "engine/scroll_area.h"
#include "engine/tree.h"
#include "game/i18n.h"
#include "kit/button_spinner.h"
#include "kit/ui_kit.h"

namespace kelbrin {

namespace {

constexpr Color DIM{0.8f, 0.82f, 0.86f}, GOOD{0.45f, 1, 0.5f}, BAD{1, 0.45f, 0.4f},
    PLAIN{0.85f, 0.87f, 0.9f}, GOLD{1, 0.85f, 0.35f};

constexpr float PADDING = 32;
constexpr Vec2 GAPS{32, 18};

struct Reason {
  std::string_view why;
  MessageId won, lost;
};
const Reason REASONS[] = {
    {"hp", "Opponent's tank destroyed."_t, "Your tank was destroyed."_t},
    {"left", "The opponent left the battle."_t, "You left the battle."_t},
    {"gone", "The opponent went offline."_t, "Connection to the server was lost."_t},
    {"noshow", "The opponent didn't connect."_t, "The arena didn't load in time."_t}};

BoxRef rounded(const Color& color, float radius, const Edges& margin) {
  return std::make_shared<FlatBox>(
      BoxLook{.fill = color, .radius = {radius, radius, radius, radius}}, margin);
}

// What both sides did in one respect.
struct Numbers {
  const std::array<std::optional<View<>>, 2>& sides;
  int64_t at(int side, std::string_view key) const { return sides[side]->whole(key); }
  bool any(std::string_view key) const { return at(0, key) != 0 || at(1, key) != 0; }
  // Shots, shells, hits and damage at one star.
  std::array<int64_t, 4> by_star(int side, int star) const {
    const Views<> row = sides[side]->list("by")[star - 1].list();
    std::array<int64_t, 4> numbers{};
    for (size_t i = 0; i < numbers.size() && row.size() >= numbers.size(); ++i) {
      numbers[i] = row[int64_t(i)].whole();
    }
    return numbers;
  }
};

// Rows of a label and two values, every second one on a faint ground.
class Table {
 public:
  explicit Table(Column& column) : column_(column) {}

  void row(Text label, const std::array<std::string, 2>& values,
           const std::array<Color, 2>& colors = {}, int size = 22,
           const Font& font = Font::text()) {
    auto* panel = column_.add<Panel>();
    panel->own("panel", rounded({1, 1, 1, striped_ ? 0.06f : 0.0f}, 6, {10, 3, 6, 3}));
    striped_ = !striped_;
    auto* line = panel->add<Row>()->gap(8);
    line->add<Label>(std::move(label), size, DIM)->wrap()->expand_x();
    for (const int side : {0, 1}) {
      line->add<Label>(values[side], size, colors[side])
          ->align(TextAlign::CENTRE)
          ->ellipsis()
          ->font(font)
          ->least({VALUE_WIDTH, 0});
    }
  }
  void divider() {
    column_.add<Plate>()->least({0, 2})->own("panel", rounded({1, 1, 1, 0.14f}, 0, {}));
    striped_ = true;
  }

 private:
  static constexpr double VALUE_WIDTH = 132;
  Column& column_;
  bool striped_ = true;
};

}  // namespace

DuelEndPanel::DuelEndPanel() {
  auto* panel = add<Panel>();
  panel->own("panel", rounded({0.03f, 0.05f, 0.08f, 0.92f}, 20, Edges::all(PADDING)));
  parts_ = panel->add<Grid>()->gaps(GAPS.x, GAPS.y);
  result_ = parts_->add<Column>()->gap(14);
  result_->fit(Fit::CENTRE)->expand_x();
  result_->least_changed.connect(this, &DuelEndPanel::fit);
  resized.connect(this, &DuelEndPanel::fit);
  title_ = result_->add<Label>(Text(), 56, PLAIN)->align(TextAlign::CENTRE)->font(Font::bold());
  reason_ = result_->add<Label>(Text(), 26, PLAIN)->align(TextAlign::CENTRE)->wrap();
  time_ = result_->add<Label>(Text(), 22, DIM)->align(TextAlign::CENTRE);
  buttons_ = result_->add<Row>()->gap(16);
  buttons_->add(UiKit::button("Retreat"_t, UiKit::RED))->expand_x()->on_press([this] {
    retreat.raise();
  });
  again_ = buttons_->add(UiKit::button("Again"_t, UiKit::GREEN));
  again_->expand_x()->on_press([this] { again.raise(); });
  spinner_ = ButtonSpinner::attach(again_);
  note_ = result_->add<Label>(Text(), 24, GOLD)->align(TextAlign::CENTRE)->wrap();
  stats_ = parts_->add<Column>()->expand_x();
  for (Control* later : {static_cast<Control*>(time_), static_cast<Control*>(buttons_),
                         static_cast<Control*>(note_), stats_}) {
    later->visible(false);
  }
  visible(false);
}

void DuelEndPanel::show_result(bool won, std::string_view why) {
  const bool cancelled = why == "noshow";
  title_->name(won ? "Victory" : "Defeat")
      ->text(cancelled ? "Battle cancelled"_t
             : won     ? "Victory!"_t
                       : "Defeat"_t)
      ->color(cancelled ? PLAIN
              : won     ? GOOD
                        : BAD);
  const auto* reason = std::ranges::find(REASONS, why, &Reason::why);
  if (reason != std::end(REASONS)) reason_->text(won ? reason->won : reason->lost);
  visible(true);
}

void DuelEndPanel::show_menu(const Menu& menu, const DuelTables& tables) {
  tree()->input().surprise();
  buttons_->visible(true);
  again_->visible(menu.again);
  if (menu.seconds < 0) return;
  const int seconds = int(std::clamp(menu.seconds, 0.0, 1e6));
  std::string time = I18n::fmt("Battle time %d:%02d"_t, {seconds / 60, seconds % 60});
  if (menu.arena) {
    time += I18n::fmt(" · Arena: %s%d ★"_t, {*menu.arena < 0 ? "−" : "+", std::abs(*menu.arena)});
  }
  time_->text(time)->visible(true);
  if (!menu.stats[0] || !menu.stats[1]) return;
  scroll_ = stats_->add<ScrollArea>()->x_scroll(Scroll::OFF);
  table_ = scroll_->add<Column>()->gap(2);
  table_->expand_x();
  add_stats(*table_, menu, tables);
  stats_->visible(true);
  fit();
}

// As much of the table as the screen holds beside the result, or below it where there is no room
// for both; the rest can be scrolled to.
void DuelEndPanel::fit() {
  constexpr double LEAST_RESULT = 360, MOST_RESULT = 480, LEAST_TABLE = 460, MOST_TABLE = 560;
  if (!tree()) return;
  // Its own size would keep a table for which a turned device has no room any more.
  const Edges& at = offsets();
  const Vec2 room = tree()->view_size() -
                    Vec2{at.left - at.right + 2 * PADDING, at.top - at.bottom + 2 * PADDING};
  const bool beside = room.x >= LEAST_RESULT + GAPS.x + LEAST_TABLE;
  const double result = beside ? std::clamp(room.x - GAPS.x - MOST_TABLE, LEAST_RESULT, MOST_RESULT)
                               : std::min(room.x, MOST_RESULT);
  parts_->columns(beside ? 2 : 1);
  result_->least({result, 0});
  if (!table_) return;
  const double width = std::min(MOST_TABLE, room.x - (beside ? result + GAPS.x : 0));
  const double height = room.y - (beside ? 0 : result_->least_height(result) + GAPS.y);
  scroll_->least({width, std::min(height, table_->least_height(width))});
}

void DuelEndPanel::add_stats(Column& into, const Menu& menu, const DuelTables& tables) {
  Table table(into);
  const Numbers numbers{menu.stats};
  const auto row = [&](Text label, std::string_view key) {
    table.row(std::move(label),
              {std::to_string(numbers.at(0, key)), std::to_string(numbers.at(1, key))});
  };
  const auto each = [&](Text label, auto value) {
    table.row(std::move(label), {value(0), value(1)});
  };
  table.row({}, menu.names, {DuelColors::ME, DuelColors::FOE}, 22, Font::bold());
  table.divider();
  row("Shots"_t, "shots");
  if (numbers.at(0, "shots") != numbers.at(0, "shells") ||
      numbers.at(1, "shots") != numbers.at(1, "shells")) {
    row("Shells"_t, "shells");
  }
  row("Hits"_t, "hits");
  each("Misses"_t, [&](int side) {
    return std::to_string(numbers.at(side, "shells") - numbers.at(side, "hits"));
  });
  each("Accuracy"_t, [&](int side) -> std::string {
    const auto shells = double(numbers.at(side, "shells"));
    if (shells <= 0) return "—";
    return std::to_string(std::lround(100 * double(numbers.at(side, "hits")) / shells)) + "%";
  });
  table.divider();
  row("Damage dealt"_t, "dmg");
  row("Damage taken"_t, "taken");
  if (numbers.any("healed")) row("Healed"_t, "healed");
  table.divider();
  for (const DuelEffects::ItemLook& item : DuelEffects::ITEMS) {
    row(item.stat_label, std::string(item.kind) + "s");
  }

  bool first = true;
  for (int star = 1; star <= DuelTables::STARS; ++star) {
    const std::array rows{numbers.by_star(0, star), numbers.by_star(1, star)};
    if (rows[0][0] == 0 && rows[1][0] == 0) continue;
    if (std::exchange(first, false)) {
      table.divider();
      into.add<Label>("Weapon: hits of shots fired · damage"_t, 20, GOLD);
    }
    const auto weapon = [&](int side) {
      const TankKind* tank = Tanks::find(tables.tanks[menu.tanks[side]].id);
      return std::string(tank ? tank->weapons[star - 1].name.shown() : std::string_view());
    };
    std::string label = kelbrin::fill("★%d %s", {star, weapon(0)});
    if (weapon(1) != weapon(0)) label += " / " + weapon(1);
    each(label, [&](int side) {
      const auto& [shots, shells, hits, damage] = rows[side];
      return kelbrin::fill("%d/%d · %d", {hits, shells, damage});
    });
  }
}

void DuelEndPanel::note(Text text) {
  note_->text(std::move(text));
  note_->visible(!note_->text().shown().empty());
}

void DuelEndPanel::no_rematch(Text why) {
  if (!std::exchange(offered_, false)) return;
  again_->disabled(true);
  spinner_->visible(false);
  note(std::move(why));
}

void DuelEndPanel::wait_for_foe() {
  again_->disabled(true);
  spinner_->visible(true);
  note("Waiting for opponent…"_t);  // the button has no room for it beside the spinner
}

void DuelEndPanel::foe_is_ready() {
  if (offered_) note("Opponent is ready for a rematch"_t);
}

}  // namespace kelbrin
