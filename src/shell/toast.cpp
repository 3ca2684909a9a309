#include "shell/toast.h"

#include <algorithm>

#include "core/text.h"
#include "engine/tree.h"
#include "kit/curtain.h"
#include "kit/safe_insets.h"
#include "kit/ui_kit.h"
#include "kit/ui_layers.h"

namespace kelbrin {

namespace {
constexpr size_t MOST_TEXT = 300;
}

Toast::Toast() : Layer(UiLayers::HUD_MODAL) {
  constexpr int MOST_LINES = 4;
  visible(false);
  room_ = add<Container>();
  card_ = room_->add<Panel>()->look("Toast")->name("Toast")->fit_x(Fit::CENTRE)->fit_y(Fit::END);
  card_->pointer(Pointer::IGNORE);
  text_ = card_->add(UiKit::label({}, 22, UiKit::TEXT, true))->name("ToastText");
  text_->align(TextAlign::CENTRE)->ellipsis()->most_lines(MOST_LINES);
}

void Toast::show(std::string_view text, double seconds) {
  const std::string shown = harmless(text, MOST_TEXT);
  if (shown.empty()) return;
  text_->text(shown);
  lift_above_keyboard();
  fade_.stop();
  visible(false);
  number(top_layer())->visible(true);
  card_->opacity(1);
  passing_ = true;
  fade_ = animate(this).to(opacity_of(card_), 0, FADE).delay(seconds).then([this] {
    passing_ = false;
    visible(false);
    stand();
  });
}

void Toast::keep(std::string_view text) {
  std::string shown = harmless(text, MOST_TEXT);
  if (shown == kept_) return;
  kept_ = std::move(shown);
  if (!passing_) stand();
}

// It comes softly: what is over at once is never read.
void Toast::stand() {
  fade_.stop();
  if (kept_.empty()) {
    fade_ = animate(this).to(opacity_of(card_), 0, FADE).then([this] { visible(false); });
    return;
  }
  text_->text(kept_);
  lift_above_keyboard();
  if (!visible()) card_->opacity(0);
  number(UiLayers::FIELD_CARD - 1)->visible(true);
  fade_ = animate(this).to(opacity_of(card_), 1, FADE);
}

// The uppermost one that is open now. What opens there later covers the text, and so do clouds.
int Toast::top_layer() const {
  int top = UiLayers::HUD_MODAL;
  for (const Layer* one : tree()->layers()) {
    if (!one->seen() || one->as<CloudCurtain>() || one->number() >= UiLayers::CURTAIN) continue;
    top = std::max(top, one->number());
  }
  return top;
}

// Long lines are hard to read: the middle of a wide room is enough.
void Toast::fit(const Rect& room) {
  constexpr double MOST_WIDTH = 610;
  const double width = std::min(room.w, MOST_WIDTH);
  rest_ = {room.centre().x - width / 2, room.y, width, room.h};
  lift_above_keyboard();
}

// Above the line that is being written, too.
void Toast::lift_above_keyboard() {
  constexpr double LINE = 90;
  const double view = tree() ? tree()->view_size().y : 0, keyboard = UiKit::keyboard_height(view);
  const double bottom = keyboard > 0 ? view - keyboard - LINE : rest_.bottom();
  room_->place(rest_.moved({0, std::min(bottom - rest_.bottom(), 0.0)}));
}

}  // namespace kelbrin
