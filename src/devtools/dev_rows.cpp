#include "devtools/dev_rows.h"

#include <array>

#include "core/format.h"
#include "devtools/dev_switch.h"
#include "engine/button.h"
#include "engine/label.h"
#include "engine/picture.h"
#include "kit/kit_slider.h"
#include "kit/ui_kit.h"

namespace kelbrin {

namespace {

using namespace DevLook;

std::unique_ptr<Button> small(const char* sign, double width, double height) {
  auto button = std::make_unique<Button>(sign);
  button->look("SquareAction")->font_size(24)->least({width, height})->fit_y(Fit::CENTRE);
  return button;
}

// It comes with the first change and keeps its room meanwhile: else the row would grow, and another
// button lie under the finger.
Button* add_reset_button(Row* line) {
  auto* room = line->add<Centre>()->pointer(Pointer::IGNORE);
  Button* button = room->add(small("↺", 48, 40))->name("Reset");
  room->least(button->least_size());
  return button;
}

// What shows a row; one for each kind.
template <class Data>
class Shown;

// Every row with a value: inset, ruled below, and with its title in front.
class RowView : public Margins {
 public:
  RowView(DevList& list, const std::string& title, std::string_view hint) : list_(list) {
    margins({float(PAD_X), float(ROW_Y), float(PAD_X), 0});
    column_ = add<Column>()->gap(4);
    line_ = column_->add<Row>()->gap(GAP);
    if (!title.empty()) add_title(title, hint);
  }
  std::string_view kind() const override { return "DevRow"; }
  void finish() {
    column_->add<Spacer>(Vec2{0, ROW_Y - 4});
    column_->add<ColorRect>(LINE)->least({0, 1});
  }

 protected:
  void add_title(const std::string& title, std::string_view hint) {
    title_ = line_->add(UiKit::label(title, 22, TEXT, true));
    title_->expand_x()->fit_y(Fit::CENTRE);
    const std::string_view said = dev_hint(hint);
    if (said.empty()) return;
    hint_ = line_->add<Button>()->name("Hint")->look("HeaderAction");
    hint_->icon(Texture::load("ui/icons/info_circle.svg"))
        ->icon_side(Button::Icon::MIDDLE)
        ->icon_fits()
        ->own("normal", std::make_shared<Box>())
        ->least({INFO_SIZE, INFO_SIZE})
        ->fit(Fit::CENTRE);
    hint_->on_press(said, [this](const auto& said) { list_.hint_asked(hint_, said); });
  }

  DevList& list_;
  Column* column_;
  Row* line_;
  Label* title_ = nullptr;
  Button* hint_ = nullptr;
};

template <>
class Shown<DevGroup> : public RowView {
 public:
  Shown(const DevGroup& row, DevList& list) : RowView(list, row.title, row.hint) {
    margins({float(PAD_X), 22, float(PAD_X), 6});
    title_->font_size(20)->own("font_color", GROUP);
    title_->wrap(false);
  }
};

template <>
class Shown<DevToggle> : public RowView {
 public:
  Shown(const DevToggle& row, DevList& list) : RowView(list, row.title, row.hint), row_(row) {
    switch_ = line_->add<DevSwitch>();
    switch_->toggled.connect(*this, [this](bool on) {
      row_.set(on);
      list_.changed(true);
    });
    finish();
  }
  void refresh() { switch_->set_silently(row_.get()); }

 private:
  DevToggle row_;
  DevSwitch* switch_;
};

template <>
class Shown<DevChoice> : public RowView {
 public:
  Shown(const DevChoice& row, DevList& list) : RowView(list, {}, {}), row_(row) {
    line_->gap(6);
    for (const auto& [title, value] : row.options) {
      auto* button = line_->add<Button>(title)->expand_x();
      button->font_size(20)->least({0, 56});
      button->on_press(value, [this](const auto& value) {
        row_.set(value);
        list_.changed(true);
      });
      buttons_.push_back(button);
    }
    finish();
  }
  void refresh() {
    const double now = row_.get();
    for (size_t i = 0; i < buttons_.size(); ++i) {
      const bool on = nearly_equal(row_.options[i].second, now);
      buttons_[i]->look(on ? "SectionTabOn" : "SectionTabOff");
    }
  }

 private:
  DevChoice row_;
  std::vector<Button*> buttons_;
};

template <>
class Shown<DevSlider> : public RowView {
 public:
  Shown(const DevSlider& row, DevList& list) : RowView(list, row.title, row.hint), row_(row) {
    value_ = line_->add(UiKit::label({}, 22, TEXT));
    value_->align(TextAlign::RIGHT)->fit_y(Fit::CENTRE);
    for (const double widest : {row.least, row.greatest}) {
      value_->text(text_of(widest, true))->least({value_->least_width(), 0});
    }
    reset_ = add_reset_button(line_);
    reset_->on_press([this] { put(row_.base()); });
    Row* line = column_->add<Row>()->gap(GAP);
    const auto add_step = [&](const char* sign, double way) {
      line->add(small(sign, 52, 44))
          ->name(way > 0 ? "More" : "Less")
          ->on_press(way, [this](const auto& way) { step(way); });
    };
    add_step("−", -1);
    slider_ = line->add<KitSlider>(row.least, row.greatest, row.step, row.least);
    slider_->fit_y(Fit::CENTRE);
    slider_->value_changed.connect(*this, [this](double value) { apply(value); });
    add_step("+", 1);
    finish();
  }
  void refresh() {
    const double now = row_.get();
    const bool changed = !nearly_equal(now, row_.base());
    slider_->set_silently(now);
    slider_->redraw();
    value_->text(text_of(now, changed));
    value_->color(changed ? CHANGED : TEXT);
    reset_->visible(changed);
  }

 private:
  std::string text_of(double value, bool changed) const {
    return fixed(value, row_.decimals) + (changed ? "  •" : "");
  }
  void apply(double value) { put(std::clamp(value, row_.least, row_.greatest)); }
  // The default may lie beyond the range.
  void put(double value) {
    row_.set(value);
    refresh();
    list_.changed(false);
  }
  // A hundredth of the range at least, on the row's own steps.
  void step(double way) {
    const double nudge = std::max(row_.step, (row_.greatest - row_.least) / 100);
    const double now = row_.get(), wanted = now + way * nudge;
    double next = snapped(wanted - row_.least, row_.step) + row_.least;
    if (nearly_equal(next, now)) next = now + way * row_.step;
    apply(next);
  }

  DevSlider row_;
  Label* value_;
  Button* reset_;
  KitSlider* slider_;
};

// The colour, and a slider for each channel below it.
template <>
class Shown<DevColor> : public RowView {
 public:
  Shown(const DevColor& row, DevList& list) : RowView(list, row.title, row.hint), row_(row) {
    static constexpr std::pair<const char*, Color> TAGS[] = {
        {"R", {1, 0.55f, 0.55f}}, {"G", {0.55f, 0.9f, 0.55f}}, {"B", {0.55f, 0.72f, 1}}};
    reset_ = add_reset_button(line_);
    reset_->on_press([this] { apply(row_.base()); });
    Button* swatch = line_->add(small("", row.open ? 64 : 96, 44))->name("Swatch");
    color_ = swatch->add<ColorRect>(Color())->fill({8, 8, 8, 10});
    channels_ = column_->add<Column>()->gap(2)->visible(row.open);
    swatch->on_press([this] { channels_->visible(!channels_->visible()); });
    for (int i = 0; i < 3; ++i) {
      Row* line = channels_->add<Row>()->gap(GAP);
      line->add(UiKit::label(TAGS[i].first, 20, TAGS[i].second))->least({20, 0});
      sliders_[i] = line->add<KitSlider>(0, row.greatest, STEP, 0);
      sliders_[i]->least({0, 44})->fit_y(Fit::CENTRE);
      sliders_[i]->value_changed.connect(*this, [this, i](double value) { move(i, value); });
      numbers_[i] = line->add(UiKit::label({}, 20, TEXT));
      numbers_[i]->align(TextAlign::RIGHT)->least({56, 0});
    }
    finish();
  }
  void refresh() {
    const Color now = row_.get(), base = row_.base();
    bool changed = !nearly_equal(now.a, base.a);
    for (int i = 0; i < 3; ++i) {
      const float value = channel(now, i);
      const bool differs = !nearly_equal(value, channel(base, i));
      changed |= differs;
      sliders_[i]->set_silently(value);
      sliders_[i]->redraw();
      numbers_[i]->text(fixed(value, 2))->color(differs ? CHANGED : TEXT);
    }
    title_->color(changed ? CHANGED : TEXT);
    color_->color({std::min(now.r, 1.0f), std::min(now.g, 1.0f), std::min(now.b, 1.0f)});
    reset_->visible(changed);
  }

 private:
  static constexpr double STEP = 0.01;
  static float& channel(Color& color, int i) {
    return i == 0 ? color.r : i == 1 ? color.g : color.b;
  }
  static float channel(const Color& color, int i) { return channel(const_cast<Color&>(color), i); }

  void move(int i, double value) {
    Color color = row_.get();
    const float base = channel(row_.base(), i);
    channel(color, i) = std::abs(value - base) <= STEP / 2 + 0.0001 ? base : float(value);
    apply(color);
  }
  void apply(const Color& color) {
    row_.set(color);
    refresh();
    list_.changed(false);
  }

  DevColor row_;
  Button* reset_;
  ColorRect* color_;
  Column* channels_;
  std::array<KitSlider*, 3> sliders_;
  std::array<Label*, 3> numbers_;
};

template <>
class Shown<DevButton> : public Margins {
 public:
  Shown(const DevButton& row, DevList&) : row_(row) {
    margins({float(PAD_X), 6, float(PAD_X), 6});
    button_ = add<Button>()->look(row.destructive ? UiKit::RED : UiKit::DARK);
    button_->wrap()->font_size(22)->least({0, 64});
    button_->on_press([this] { press(); });
  }
  std::string_view kind() const override { return "DevButton"; }
  void refresh() {
    if (!armed_) button_->text(row_.title());
  }

 private:
  void press() {
    constexpr double CALM = 4;  // seconds after which a first press is forgotten
    if (row_.warning.empty()) return row_.act();
    const uint32_t time = ++presses_;
    armed_ = !armed_;
    if (!armed_) {
      refresh();
      return row_.act();
    }
    button_->text(row_.warning);
    after(CALM, [this, time] {
      if (time != presses_) return;
      armed_ = false;
      refresh();
    });
  }

  DevButton row_;
  Button* button_;
  bool armed_ = false;
  uint32_t presses_ = 0;
};

template <>
class Shown<DevNote> : public Margins {
 public:
  Shown(const DevNote& row, DevList&) : text_(row.text) {
    margins({float(PAD_X), 8, float(PAD_X), 8});
    label_ = add(UiKit::label({}, row.target ? 20 : 19, row.target ? GROUP : MUTED, true));
  }
  void refresh() { label_->text(text_()); }

 private:
  DevText text_;
  Label* label_;
};

template <>
class Shown<DevBlock> : public Margins {
 public:
  Shown(const DevBlock& row, DevList&) {
    margins({float(PAD_X), 8, float(PAD_X), 8});
    row.build(*add<Column>()->gap(14));
  }
};

}  // namespace

DevList::DevList(const std::vector<DevRow>& rows) {
  gap(0);
  for (const DevRow& row : rows) {
    std::visit(
        [this]<class Data>(const Data& data) {
          auto* view = add<Shown<Data>>(data, *this);
          if constexpr (requires { view->refresh(); }) {
            refreshers_.push_back([view] { view->refresh(); });
          }
        },
        row);
  }
  refresh();
}

void DevList::refresh() {
  for (const auto& refresher : refreshers_) refresher();
}

}  // namespace kelbrin
