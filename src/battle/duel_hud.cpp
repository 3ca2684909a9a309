#include "battle/duel_hud.h"

#include <algorithm>
#include <cmath>

#include "battle/duel_dev_stats.h"
#include "draw/canvas.h"
#include "engine/device.h"
#include "engine/picture.h"
#include "engine/tree.h"
#include "kit/dev_mode.h"
#include "kit/popups.h"
#include "kit/safe_insets.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"

namespace kelbrin {

namespace {

// A door and the way out of it stand before the text.
class LeaveButton : public Button {
 public:
  LeaveButton() : Button("Surrender"_t) {
    look(UiKit::RED)->least({0, UiKit::TOUCH})->font_size(22);
  }

 protected:
  double sign_width() const override { return 36; }
  void on_draw(Canvas& canvas) override {
    constexpr double WIDTH = 3;
    Button::on_draw(canvas);
    const Vec2 c{34, size().y / 2};
    const std::array<Vec2, 4> door{c + Vec2{2, -13}, c + Vec2{-14, -13}, c + Vec2{-14, 13},
                                   c + Vec2{2, 13}};
    const std::array<Vec2, 3> head{c + Vec2{8, -6}, c + Vec2{14, 0}, c + Vec2{8, 6}};
    canvas.stroke(door, {}, WIDTH);
    canvas.segment(c + Vec2{-4, 0}, c + Vec2{14, 0}, {}, WIDTH);
    canvas.stroke(head, {}, WIDTH);
  }
};

constexpr float SHOUT_ROOM = 0.7f;  // share of the view's height

}  // namespace

// One line or two in the middle of the upper part of the view.
class DuelHud::Shout : public Control {
 public:
  Shout() {
    anchors({0, 0, 1, SHOUT_ROOM});
    pointer(Pointer::IGNORE);
  }
  // The hint stands below, and stays as it is while the text grows.
  void say(std::string text, double grown, double opacity, std::string hint = {}) {
    text_ = std::move(text);
    hint_ = std::move(hint);
    grown_ = grown;
    this->opacity(float(opacity));
    redraw();
  }

 protected:
  void on_draw(Canvas& canvas) override {
    if (text_.empty()) return;
    constexpr Color GOLD{1, 0.92f, 0.55f}, DARK{0.1f, 0.08f, 0.05f};
    constexpr size_t SHORT = 10;  // bytes: numbers and the call to fight
    const TextStyle style{
        .font = &Font::bold(), .size = text_.size() > SHORT ? 52.0f : 150.0f, .outline = 7};
    const TextLayout layout(text_, style, {.width = float(size().x), .align = TextAlign::CENTRE});
    canvas.set_transform(Transform::move(size() / 2) * Transform::scale({grown_, grown_}));
    canvas.text(layout, {-size().x / 2, -layout.size().y / 2}, GOLD, DARK);
    if (hint_.empty()) return;
    constexpr double BELOW = 76, MOST = 620;
    const TextLayout hint(hint_, {.font = &Font::bold(), .size = 26, .outline = 4},
                          {.width = float(MOST), .align = TextAlign::CENTRE});
    canvas.set_transform(Transform::move(size() / 2));
    canvas.text(hint, {-MOST / 2, BELOW}, {}, DARK);
  }

 private:
  std::string text_, hint_;
  double grown_ = 1;
};

DuelHud::DuelHud(DuelSeat seat, Element& field) : Layer(UiLayers::DUEL_HUD) {
  white_ = add<Drawing>([](Canvas& canvas, Vec2 size) { canvas.rect({0, 0, size.x, size.y}, {}); });
  white_->fill()->visible(false);
  bar_ = add<DuelBar>();
  leave_ = add<LeaveButton>()->on_press([this] { ask_surrender(); });
  if (auto made = DuelControls::make()) controls_ = add(std::move(made));
  dev_ = add(UiKit::button("DEV", UiKit::DARK, {84, UiKit::TOUCH}, 22));
  dev_->on_press([] { DevMode::sheet.toggle(); })->visible(DevMode::sheet.allowed());
  stats_ = add<DuelDevStats>(field);
  minimap_ = add<DuelMinimap>(seat);
  pointer_ = add<DuelFoePointer>();
  shout_ = add<Shout>();
  end_ = add<DuelEndPanel>();
  question_ = add<ModalCard>();
  question_->confirmed.connect(*this, [this](const std::string&) { surrendered.raise(); });
  if (!controls_) return;
  controls_->block(*bar_);
  controls_->block(*leave_);
  controls_->block(*dev_);
}

void DuelHud::on_enter() {
  tree()->view_resized.connect(this, &DuelHud::build);
  build();
}

// A swipe from the edge of a phone is easily made beside the thumb that drives. It must not end the
// fight, as it would if nobody here heard it.
void DuelHud::on_ready() {
  tree()->back_requested.connect(this, &DuelHud::back);
  unhandled_input(true);
}

void DuelHud::on_leave() {
  tree()->back_requested.disconnect(*this);
}

void DuelHud::on_unhandled_input(InputEvent& event) {
  if (!event.is_cancel_key()) return;
  event.consume();
  back();
}

// Closes what is open, or else does what the way out on the screen does.
void DuelHud::back() {
  if (UiBack::back()) return;
  if (leave_->seen()) {
    ask_surrender();
  } else if (end_->has_buttons()) {
    end_->retreat.raise();
  }
}

void DuelHud::build() {
  const Vec2 view = tree()->view_size();
  const Edges insets = SafeInsets::margins(tree());
  const double top = insets.top + DuelBar::HEIGHT;
  bar_->inset = insets.top;
  bar_->place({insets.left, 0, view.x - insets.left - insets.right, top});
  const Vec2 exit = leave_->least_size();
  leave_->place({view.x - insets.right - 12 - exit.x, top + 12, exit.x, exit.y});
  bar_->free_width = bar_->size().x - 2 * (exit.x + 24);
  const Vec2 dev = dev_->least_size();
  dev_->place({insets.left + 12, top + 12, dev.x, dev.y});
  stats_->position({insets.left + 12, top + 12 + dev.y + 8});
  const Vec2 map = minimap_->least_size();
  minimap_->place({view.x - insets.right - 8 - map.x, top + 24 + exit.y, map.x, map.y});
  pointer_->margins = {insets.left + 30, float(top + 30), insets.right + 30, insets.bottom + 40};
  pointer_->top_cover = top;
  end_->fill({20, float(top + 10), 20, 10});
  // A number that has just come is the largest, and leaves the clock free even so.
  constexpr double HALF_NUMBER = 84;
  const double middle = std::max(SHOUT_ROOM / 2 * view.y, top + HALF_NUMBER);
  shout_->offsets({0, float(2 * middle - SHOUT_ROOM * view.y), 0, 0});
  if (controls_)
    controls_->build(view, {insets.left, insets.top, insets.right, insets.bottom + 40});
}

void DuelHud::warn(Text text) {
  constexpr double BELOW_BAR = 76;
  constexpr Color RED{1, 0.4f, 0.35f}, BLACK{0, 0, 0, 1};
  const double top = SafeInsets::margins(tree()).top + DuelBar::HEIGHT + BELOW_BAR;
  add<Label>(std::move(text), 24, RED)
      ->outline(6, BLACK)
      ->align(TextAlign::CENTRE)
      ->wrap()
      ->pointer(Pointer::IGNORE)
      ->anchors({0, 0, 1, 0})
      ->offsets({24, float(top), -24, float(top)});
}

double DuelHud::dazzled_left() const {
  constexpr double HOLD = 0.15, FADE = 0.9;  // seconds
  return clamp01(1 - (dazzled_for_ - HOLD) / FADE);
}

void DuelHud::dazzle(double strength) {
  if (strength <= dazzled_ * dazzled_left()) return;
  dazzled_ = strength;
  dazzled_for_ = 0;
  frame_steps(true);
}

void DuelHud::on_frame(double seconds) {
  constexpr double MOST = 0.92;
  dazzled_for_ += seconds;
  const double opacity = MOST * dazzled_ * dazzled_left();
  white_->visible(opacity > 0)->opacity(float(opacity));
  frame_steps(opacity > 0);
}

void DuelHud::ask_surrender() {
  question_->show_card({.title = "Surrender?"_t,
                        .tile = false,
                        .body = "The battle will count as a defeat."_t,
                        .action = "Surrender"_t,
                        .role = UiKit::RED,
                        .cancel = "Fight"_t});
}

void DuelHud::show_countdown(double start_in, std::optional<Away> away, double seconds) {
  constexpr double GO_TIME = 0.9, FADE = 0.3;
  go_left_ = std::max(0.0, go_left_ - seconds);
  if (waited_ && start_in == 0) {
    go_left_ = GO_TIME;
    device().vibrate(160);
  }
  const int count = int(std::ceil(std::max(start_in, 0.0)));
  if (std::exchange(counted_, count) != count && count > 0) device().vibrate(60);
  waited_ = start_in != 0;
  const std::string hint(controls_ ? controls_->hint().shown() : std::string_view());
  const auto whole = [](double left) { return std::to_string(int(std::ceil(left))); };
  if (away) {
    const std::string text = tr(away->me ? "Reconnecting"_t : "Opponent reconnecting"_t);
    shout_->say(away->left > 0 ? text + "\n" + whole(away->left) : text, 1, 1);
  } else if (start_in < 0) {
    shout_->say(tr("Waiting for opponent…"_t), 1, 1, hint);
  } else if (start_in > 0) {
    // Each number falls into place.
    const double part = start_in - std::floor(start_in);
    shout_->say(whole(start_in), 1 + 0.35 * part * part, 1, hint);
  } else {
    shout_->say(go_left_ > 0 ? tr("FIGHT!"_t) : "", 1, std::min(1.0, go_left_ / FADE));
  }
}

void DuelHud::stop_fight() {
  bar_->fighting = false;
  question_->close();
  leave_->visible(false);
  minimap_->visible(false);
  shout_->visible(false);
  if (controls_) controls_->stop();
}

}  // namespace kelbrin
