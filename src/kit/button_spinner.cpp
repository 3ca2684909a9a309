// Turning the arc.
#include "kit/button_spinner.h"

namespace kelbrin {

// Turns an arc over a button and tints that button while the arc is seen. Each frame sets the tint
// anew, advances the time and asks for a redraw, which derives the angle from that time. The tint
// belongs to the button, so hiding the arc or leaving must clear it, or the button would stay
// dark.
ButtonSpinner* ButtonSpinner::attach(Button* button) {
  return button->add<ButtonSpinner>(*button);
}

ButtonSpinner::ButtonSpinner(Button& button) : button_(button) {
  pointer(Pointer::IGNORE)->laid_out(false)->fill()->visible(false)->frame_steps(true);
  steps_when_seen(true);
  visibility_changed.connect(*this, [this] {
    if (!visible()) button_.own_tint({});
  });
}

void ButtonSpinner::on_leave() {
  button_.own_tint({});
}

bool ButtonSpinner::lies_on_caption() const {
  constexpr double GAP = 8;
  const double taken = button_.caption_width() + button_.icon_rect().w;
  // Half the free width is what a centred caption leaves at its right. The arc needs 34 + 14 + 8 =
  // 56: a button of 300 with 200 taken leaves 50, so the arc goes to the middle.
  return (size().x - taken) / 2 < INSET + RADIUS + GAP;
}

void ButtonSpinner::on_frame(double seconds) {
  constexpr Color DARKER{0.45f, 0.45f, 0.45f};
  button_.own_tint(lies_on_caption() ? DARKER : Color{});
  time_ += seconds;
  redraw();
}

void ButtonSpinner::on_draw(Canvas& canvas) {
  constexpr double TURN = 6, LENGTH = 1.4 * PI;  // radians a second, radians
  constexpr int POINTS = 25;
  const double from = TURN * time_;
  const double x = lies_on_caption() ? size().x / 2 : size().x - INSET;
  canvas.arc({x, size().y / 2}, RADIUS, from, from + LENGTH, POINTS, color, WIDTH);
}

}  // namespace kelbrin
