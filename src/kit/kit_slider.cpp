// Dragging a slider.
#include "kit/kit_slider.h"

#include <algorithm>
#include <cmath>

#include "kit/tokens.h"

namespace kelbrin {

KitSlider::KitSlider() {
  expand_x();
}

KitSlider::KitSlider(double least, double greatest, double step, double value) : KitSlider() {
  range(least, greatest, step)->value(value);
}

void KitSlider::cancel_press() {
  Slider::cancel_press();
  down_ = dragging_ = false;
}

void KitSlider::on_input(InputEvent& event) {
  if (event.is_left()) {
    event.consume();
    down_ = event.pressed;
    dragging_ = false;
    press_x_ = event.at.x;
    start_ = value();
    redraw();
  } else if (event.is_motion() && down_) {
    event.consume();
    const double way = event.at.x - press_x_;
    dragging_ |= std::abs(way) > UiKit::TAP_SLOP;
    if (!dragging_) return;
    const double track = std::max(size().x - grabber_width(), 1.0);
    set_value(start_ + way / track * (greatest_value() - least_value()));
  }
}

}  // namespace kelbrin
