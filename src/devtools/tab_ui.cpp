// The interface's tab: samples of the kit, and the looks that they use.
#include "core/format.h"
#include "core/log.h"
#include "devtools/dev_sheet.h"
#include "devtools/theme_tune.h"
#include "devtools/ui_samples.h"
#include "engine/device.h"
#include "engine/theme.h"
#include "kit/theme_file.h"

namespace kelbrin {

namespace {

using DevThemeTune::Knob;
using enum DevThemeTune::Knob;

// ── Knobs of a look ──────────────────────────────────────────────────────────────────────────────

struct KnobRow {
  Knob knob;
  const char* title;
  double greatest = 0;  // 0: a colour
};
constexpr KnobRow KNOBS[] = {{TINT, "Оттенок"},
                             {BORDER, "Рамка"},
                             {MARGIN_H, "Поля по бокам", 60},
                             {MARGIN_V, "Поля сверху и снизу", 60},
                             {RADIUS, "Скругление", 40},
                             {BORDER_W, "Толщина рамки", 6}};

template <class T>
std::function<T()> reader(std::optional<DevThemeTune::Setting> (*read)(std::string_view, Knob),
                          std::string look, Knob knob) {
  return [=] {
    const auto setting = read(look, knob);
    const T* found = setting ? std::get_if<T>(&*setting) : nullptr;
    return found ? *found : T();
  };
}

DevRow knob_row(const std::string& look, Knob knob) {
  const KnobRow& row = *std::ranges::find(KNOBS, knob, &KnobRow::knob);
  if (row.greatest == 0) {
    // Pictures may be lit beyond their own colours.
    const float greatest = knob == TINT && !DevThemeTune::is_flat(look) ? 1.5f : 1;
    return DevColor{row.title,
                    reader<Color>(DevThemeTune::base, look, knob),
                    reader<Color>(DevThemeTune::value, look, knob),
                    [=](const Color& color) { DevThemeTune::set_value(look, knob, color); },
                    {},
                    greatest,
                    true};
  }
  return DevSlider{row.title,
                   0,
                   row.greatest,
                   1,
                   0,
                   reader<double>(DevThemeTune::base, look, knob),
                   reader<double>(DevThemeTune::value, look, knob),
                   [=](double value) { DevThemeTune::set_value(look, knob, value); }};
}

DevRow font_row(const std::string& title, const std::string& look) {
  return DevSlider{title,
                   12,
                   56,
                   1,
                   0,
                   [=] { return double(DevThemeTune::font_base(look)); },
                   [=] { return double(DevThemeTune::font(look)); },
                   [=](double size) { DevThemeTune::set_font(look, int(std::lround(size))); }};
}

struct LookBlock {
  std::string title, look;
  std::vector<Knob> knobs;
  bool font = false;
};

void add_look(std::vector<DevRow>& rows, const LookBlock& block) {
  if (DevThemeTune::styles(block.look).empty()) return;
  rows.push_back(DevGroup{block.title});
  for (const Knob knob : block.knobs) {
    if (DevThemeTune::value(block.look, knob)) rows.push_back(knob_row(block.look, knob));
  }
  if (block.font) rows.push_back(font_row("Шрифт", block.look));
}

// ── The look of chosen tabs ──────────────────────────────────────────────────────────────────────

constexpr const char* TAB_ON = "SectionTabOn";
constexpr std::pair<const char*, const char*> TAB_LOOKS[] = {{"Красная", "SectionTabOnRed"},
                                                             {"Сталь", "SectionTabOnSteel"},
                                                             {"Золотой кант", "SectionTabOnGold"}};

DevRow tab_look() {
  DevChoice choice{{},
                   [] {
                     const std::string now = theme().look(TAB_ON).base();
                     const auto found = std::ranges::find_if(
                         TAB_LOOKS, [&](const auto& row) { return row.second == now; });
                     return double(found - std::begin(TAB_LOOKS));
                   },
                   [](double place) { theme().look(TAB_ON).from(TAB_LOOKS[int(place)].second); }};
  for (const auto& [title, look] : TAB_LOOKS) {
    choice.options.emplace_back(title, double(choice.options.size()));
  }
  return choice;
}

// ── Chips ────────────────────────────────────────────────────────────────────────────────────────

using Sample = std::function<void(Column&)>;

void add_samples(std::vector<DevRow>& rows, const char* title, Sample sample) {
  rows.push_back(DevGroup{title});
  rows.push_back(DevBlock{std::move(sample)});
}

struct Family {
  const char *chip, *caption;
  Sample sample;
  std::vector<LookBlock> looks;
};

std::vector<Family> families(DevSheet& sheet) {
  const std::vector<Knob> bubble = {TINT, BORDER, BORDER_W, RADIUS, MARGIN_H, MARGIN_V};
  const std::vector<Knob> frame = {TINT, MARGIN_H, MARGIN_V};
  return {
      {"Кнопки",
       "Кнопки",
       UiSamples::buttons,
       {{"Красная · ButtonPrimary", "ButtonPrimary", frame},
        {"Тёмная, обычная · ButtonDark", "ButtonDark", {TINT}},
        {"Голубая · ButtonSwitch", "ButtonSwitch", {TINT}, true},
        {"Большая · ButtonCta", "ButtonCta", {TINT}, true},
        {"Оранжевая · ButtonAccent", "ButtonAccent", {TINT}}}},
      {"Заголовки",
       "Плашки-заголовки",
       UiSamples::headings,
       {{"Сталь · QuestHeading (StyleSteel)", "QuestHeading", {TINT}}}},
      {"Карточки",
       "Карточки",
       UiSamples::cards,
       {{"Карточка · CardPanel, Card", "CardPanel", frame},
        {"Выбранная · CardOn", "CardOn", {TINT}}}},
      {"Вкладки",
       "Вкладки и сегменты",
       UiSamples::tabs,
       {{"Вкладка выбрана · " + theme().look(TAB_ON).base(), theme().look(TAB_ON).base(), {TINT}},
        {"Вкладка спит · SectionTabOff", "SectionTabOff", {TINT}},
        {"Ячейка · TabCell", "TabCell", {TINT}, true}}},
      {"Чат",
       "Чат",
       UiSamples::chat,
       {{"Чужой пузырь · ChatBubble", "ChatBubble", bubble},
        {"Свой пузырь · ChatBubbleMine", "ChatBubbleMine", bubble},
        {"Тебя отметили · ChatBubbleMention", "ChatBubbleMention", bubble},
        {"Время · ChatTime", "ChatTime", {TINT, RADIUS, MARGIN_H, MARGIN_V}},
        {"Лента · ChatFeed (стекло карточки)", "ChatFeed", frame}}},
      {"Окна",
       "Окна и заготовки",
       [&sheet](Column& box) { UiSamples::windows(box, sheet); },
       {{"Окно · Panel", "Panel", frame},
        {"Квадратная кнопка · SquareAction", "SquareAction", {TINT}, true}}},
  };
}

std::vector<DevRow> family_rows(const Family& family) {
  std::vector<DevRow> rows;
  const std::string_view chip = family.chip;
  add_samples(rows, family.caption, family.sample);
  if (chip == "Вкладки") rows.push_back(tab_look());
  for (const LookBlock& look : family.looks) add_look(rows, look);
  if (chip == "Кнопки") rows.push_back(font_row("Шрифт всех кнопок · Button", "Button"));
  if (chip == "Карточки") rows.push_back(font_row("Шрифт текста · Label", "Label"));
  if (chip == "Вкладки") {
    rows.push_back(
        DevNote{"Сегменты — дорожка SegmentTrack и эмаль выбранной вкладки SectionTabOn."});
  }
  if (chip == "Окна") {
    rows.push_back(DevNote{
        "Строки списков (QuestRow) — та же подложка HudCell, что у TabCell: ручка на «Вкладках»."});
  }
  return rows;
}

void copy_theme(DevSheet& sheet) {
  const std::string text = DevThemeTune::text();
  device().set_clipboard(text);
  log_text("DevTheme", text);
  sheet.flash(fill("скопировано: %d строк (буфер и лог)", {DevThemeTune::diff_lines().size()}));
}

}  // namespace

std::vector<DevChip> DevTabs::ui(DevSheet& sheet) {
  std::vector<DevChip> chips = {{"Все", [&sheet] {
                                   std::vector<DevRow> rows;
                                   for (const Family& family : families(sheet)) {
                                     add_samples(rows, family.caption, family.sample);
                                   }
                                   return rows;
                                 }}};
  for (const Family& family : families(sheet)) {
    chips.push_back({family.chip, [family] { return family_rows(family); }});
  }
  return chips;
}

std::vector<DevRow> DevTabs::ui_closing(DevSheet& sheet) {
  return {DevGroup{"Итог"},
          DevButton{[] {
                      const int64_t count = DevThemeTune::count();
                      return count > 0 ? fill("Скопировать значения (%d)", {count})
                                       : std::string("Скопировать значения");
                    },
                    [&sheet] { copy_theme(sheet); }},
          DevButton{"Вернуть тему как в файле", [&sheet] {
                      DevThemeTune::reset();
                      sheet.refresh();
                      sheet.flash("тема как в " + std::string(THEME_PATH));
                    }}};
}

}  // namespace kelbrin
