// Segments and tabs.
#include "kit/selectors.h"

#include <algorithm>

#include "engine/tree.h"
#include "kit/ui_kit.h"
#include "kit/view_shape.h"

namespace kelbrin {

// ── Common ──────────────────────────────────────────────────────────────────────────────────────

Selector::Selector() {
  look("SegmentTrack");
  row_ = add<Row>()->gap(6);
}

void Selector::set_items(std::vector<Option> options) {
  row_->clear();
  entries_.clear();
  current_.clear();
  for (const Option& option : options) {
    Button* button = row_->add<Button>(option.title)->look("SegmentOff")->expand_x();
    button->on_press(option.id,
                     [this](const auto& id) { id == current_ ? selected_again() : select(id); });
    build(*button, option);
    entries_.push_back({option.id, button});
  }
  changed();
  if (!options.empty()) select(options.front().id);
}

Button* Selector::entry(std::string_view id) const {
  const auto found = std::ranges::find(entries_, id, &Entry::id);
  return found != entries_.end() ? found->button : nullptr;
}

void Selector::select(const std::string& id) {
  const std::string chosen = id;  // the caller's may belong to a button that a receiver frees
  if (chosen == current_ || !entry(chosen)) return;
  current_ = chosen;
  for (const Entry& entry : entries_) show_chosen(*entry.button, entry.id == chosen);
  selected(chosen);
}

// ── Segments ────────────────────────────────────────────────────────────────────────────────────

Segmented::Segmented() {
  visible(false);
}

void Segmented::build(Button& button, const Option&) {
  button.least({0, UiKit::CONTROL_H});
}

void Segmented::show_chosen(Button& button, bool on) {
  button.look(on ? "SectionTabOn" : "SegmentOff");
}

void Segmented::changed() {
  visible(entries().size() >= 2);
}

// ── Tabs ────────────────────────────────────────────────────────────────────────────────────────

namespace {
constexpr std::string_view BADGE = "TabBadge";
constexpr double ICON_GAP = 4;
}  // namespace

TabStrip* TabStrip::on_look(std::string_view look) {
  on_look_ = look;
  if (Button* chosen = entry(current())) chosen->look(look);
  return this;
}

void TabStrip::build(Button& button, const Option& option) {
  button.clipped()->least({0, TAB_OFF_PX});
  if (option.icon) button.icon(option.icon)->icon_fits();
  button.resized.connect(this, &TabStrip::fit_captions);
}

void TabStrip::show_chosen(Button& button, bool on) {
  button.look(on ? std::string_view(on_look_) : "SegmentOff");
  UiKit::tab_arrow(&button, on && arrow_);
}

void TabStrip::on_enter() {
  tree()->view_resized.connect(this, &TabStrip::fit_shape);
  fit_shape();
}

void TabStrip::fit_shape() {
  const Vec2 view = in_tree() ? tree()->view_size() : Vec2{};
  const bool low = view.x > view.y && is_low(view);
  for (const Entry& entry : entries()) {
    if (!entry.button->icon()) continue;
    const bool beside = low && !entry.button->text().empty();
    entry.button->icon_side(beside ? Button::Icon::LEFT : Button::Icon::ABOVE)
        ->least({0, static_cast<double>(TAB_OFF_PX + (low ? 0 : ICON_PX))});
  }
  fit_captions();
}

void TabStrip::fit_captions() {
  if (std::exchange(fitting_, true)) return;
  later([this] {
    fitting_ = false;
    int size = FONT_PX;
    for (const Entry& entry : entries()) {
      const Button& tab = *entry.button;
      const Box* box = tab.look_box("normal");
      double room = tab.size().x - (box ? box->margin_size().x : 0);
      if (tab.icon() && tab.icon_side() == Button::Icon::LEFT) room -= tab.icon_rect().w + ICON_GAP;
      if (room <= 0) return;  // not laid out yet
      TextStyle style = tab.text_style();
      style.size = static_cast<float>(size);
      size = fitting_size(size, text_size(tab.text().shown(), style).x, room, FONT_MIN_PX);
    }
    for (const Entry& entry : entries()) {
      if (entry.button->text_style().size != size) entry.button->font_size(size);
    }
  });
}

void TabStrip::set_badge(std::string_view id, int count) {
  Button* tab = entry(id);
  if (!tab) return;
  if (Element* present = tab->child(BADGE)) present->free();
  if (count == 0) return;
  auto* badge = tab->add(UiKit::badge_dot(count))->name(BADGE);
  // Numbers straddle the corner of the tab.
  if (count > 0) badge->pin(TOP_RIGHT, {34, 32}, {10, -16});
}

}  // namespace kelbrin
