// Turning the arc.
#include "kit/button_spinner.h"

namespace kelbrin {

ButtonSpinner* ButtonSpinner::attach(Button* button) {
  return button->add<ButtonSpinner>();
}

ButtonSpinner::ButtonSpinner() {
  pointer(Pointer::IGNORE)->laid_out(false)->fill()->visible(false)->frame_steps(true);
  steps_when_seen(true);
}

void ButtonSpinner::on_frame(double seconds) {
  time_ += seconds;
  redraw();
}

void ButtonSpinner::on_draw(Canvas& canvas) {
  constexpr double TURN = 6, LENGTH = 1.4 * PI;  // radians a second, radians
  constexpr int POINTS = 25;
  const double from = TURN * time_;
  canvas.arc({size().x - INSET, size().y / 2}, RADIUS, from, from + LENGTH, POINTS, color, WIDTH);
}

}  // namespace kelbrin
