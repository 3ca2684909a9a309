#include "devtools/dev_switch.h"

#include "draw/canvas.h"

namespace kelbrin {

void DevSwitch::on_draw(Canvas& canvas) {
  constexpr double WIDTH = 64, HEIGHT = 32, KNOB = 12;
  constexpr Color ON{0.18f, 0.62f, 0.36f}, OFF{0.16f, 0.21f, 0.27f}, IDLE{0.53f, 0.59f, 0.66f};
  const Rect pill{size().x - WIDTH, (size().y - HEIGHT) / 2, WIDTH, HEIGHT};
  canvas.box(pill, {.fill = on() ? ON : OFF, .radius = {16, 16, 16, 16}});
  const double x = on() ? pill.right() - HEIGHT / 2 : pill.x + HEIGHT / 2;
  canvas.disc({x, pill.centre().y}, KNOB, on() ? Color{} : IDLE);
}

void DevGrip::on_draw(Canvas& canvas) {
  constexpr Vec2 BAR{64, 6};
  canvas.box(Rect::around(size() / 2, BAR), {.fill = {0.35f, 0.4f, 0.46f}, .radius = {3, 3, 3, 3}});
}

void DevGrip::on_input(InputEvent& event) {
  if (event.is_left()) {
    event.consume();
    if (event.pressed) {
      down_ = true;
      press_ = event.at.y;
      grabbed();
    } else if (std::exchange(down_, false)) {
      moved(event.at.y - press_);
    }
  } else if (event.is_motion() && down_) {
    event.consume();
    dragged(event.at.y - press_);
  }
}

void DevGrip::cancel_press() {
  Control::cancel_press();
  down_ = false;
}

}  // namespace kelbrin
