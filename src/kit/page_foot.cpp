// Numbers and buttons share a line.
#include "kit/page_foot.h"

#include <algorithm>

#include "kit/tokens.h"

namespace kelbrin {

namespace {
constexpr double APART = 20;                     // numbers from the buttons beside them
constexpr double NARROWEST = 200, WIDEST = 400;  // a button there
constexpr double NUMBERS = 760;                  // wider, the buttons grow instead
}  // namespace

PageFoot::PageFoot() {
  numbers_ = add<Column>()->gap(6);
  buttons_ = add<Row>()->gap(UiKit::GAP_TIGHT);
}

void PageFoot::beside(bool on) {
  if (std::exchange(beside_, on) != on) content_changed();
}

bool PageFoot::shares_line() const {
  return beside_ && numbers_->is_laid_out() && buttons_->is_laid_out();
}

double PageFoot::buttons_width(double width) const {
  const auto count = static_cast<double>(buttons_->child_count());
  const double gaps = (count - 1) * buttons_->gap();
  const double least = std::max(count * NARROWEST + gaps, buttons_->least_width());
  return std::clamp(width - APART - NUMBERS, least, std::max(count * WIDEST + gaps, least));
}

double PageFoot::width_of(bool natural) const {
  const double numbers = Container::width_of(*numbers_, natural);
  if (shares_line()) return numbers + APART + buttons_width(0);
  return std::max(numbers, Container::width_of(*buttons_, natural));
}

double PageFoot::measure_height(double width) const {
  if (shares_line()) {
    const double buttons = buttons_width(width);
    return std::max(numbers_->least_height(width - APART - buttons),
                    buttons_->least_height(buttons));
  }
  double height = 0;
  each_placed([&](const Control& part) {
    height += part.least_height(width) + (height > 0 ? UiKit::GAP_TIGHT : 0);
  });
  return height;
}

void PageFoot::arrange() {
  const Vec2 room = size();
  if (shares_line()) {
    const double buttons = buttons_width(room.x), numbers = room.x - APART - buttons;
    const auto put_in_middle = [&](Control& part, double x, double width) {
      const double height = part.least_height(width);
      put(part, {x, (room.y - height) / 2, width, height});
    };
    put_in_middle(*numbers_, 0, numbers);
    put_in_middle(*buttons_, numbers + APART, buttons);
    return;
  }
  double y = 0;
  each_placed([&](Control& part) {
    const double height = part.least_height(room.x);
    put(part, {0, y, room.x, height});
    y += height + UiKit::GAP_TIGHT;
  });
}

}  // namespace kelbrin
