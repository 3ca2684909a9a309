#include "base/guide_arrow.h"

#include <algorithm>
#include <cmath>

#include "draw/canvas.h"
#include "kit/chrome.h"

namespace kelbrin {

namespace {

class Arrow : public Element {
 protected:
  void on_draw(Canvas& canvas) override {
    constexpr Color OUTLINE{0.02f, 0.06f, 0.1f, 0.9f}, LIGHT{1, 0.92f, 0.6f};
    constexpr std::array<Vec2, 7> SHAPE = {
        {{-13, -60}, {13, -60}, {13, -26}, {30, -26}, {0, 8}, {-30, -26}, {-13, -26}}};
    constexpr Color TOP = LIGHT, FOOT = Chrome::GOLD;
    std::array<Vec2, 7> shadow = SHAPE;
    for (Vec2& point : shadow) point += {3, 5};
    canvas.polygon(shadow, {0, 0, 0, 0.35f});
    canvas.polygon(SHAPE, std::array{TOP, TOP, FOOT, FOOT, FOOT, FOOT, FOOT});
    // The line begins in the middle of the upper edge, where its ends do not show.
    std::array<Vec2, 9> outline;
    outline.front() = outline.back() = {0, -60};
    std::rotate_copy(SHAPE.begin(), SHAPE.begin() + 1, SHAPE.end(), outline.begin() + 1);
    canvas.stroke(outline, OUTLINE, 3);
  }
};

}  // namespace

GuideArrow::GuideArrow() {
  name("GuideArrow");
  arrow_ = add<Arrow>();
  frame_steps(true);
  steps_when_seen(true);
}

void GuideArrow::show_at(Vec2 point, double lift) {
  position(point);
  lift_ = lift;
  visible(true);
}

void GuideArrow::zoom(double zoom) {
  scale(1 / std::max(zoom, 0.05));
}

void GuideArrow::on_frame(double seconds) {
  clock_ += seconds;
  arrow_->position({0, -lift_ - 14 * std::abs(std::sin(3.4 * clock_))});
}

}  // namespace kelbrin
