// Drags, glides and wheel steps.
#include "kit/drag_scroll.h"

#include <cmath>

#include "engine/tree.h"
#include "kit/page_body.h"

namespace kelbrin {

namespace {

// The bar of the nearest scroll area, from the control itself upwards, that can move on this axis.
// Areas that cannot are passed over: an upright drag in a strip of tabs finds the list around it.
ScrollBar* bar_above(Element* control, bool upright) {
  const auto movable = [upright](const ScrollArea* area) -> ScrollBar* {
    if (!area || !area->seen()) return nullptr;
    const Scroll mode = upright ? area->y_scroll() : area->x_scroll();
    ScrollBar& bar = area->bar(upright);
    return mode != Scroll::OFF && bar.room() > 1 ? &bar : nullptr;
  };
  for (Element* e = control; e; e = e->parent()) {
    if (!e->is(Kind::SCROLL_AREA)) continue;
    const auto* area = static_cast<const ScrollArea*>(e);
    if (ScrollBar* bar = movable(area)) return bar;
    if (ScrollBar* bar = movable(area->deputy())) return bar;
  }
  return nullptr;
}

}  // namespace

DragScroll::DragScroll() {
  early_input(true);
  pause(Pause::RUNS);
}

double DragScroll::now() const {
  return tree()->time().now;
}

void DragScroll::on_early_input(InputEvent& event) {
  if (event.is_left()) {
    event.pressed ? press(event.at) : release(event.cancelled);
  } else if (event.is_motion()) {
    move(event);
  } else if (event.is_wheel()) {
    wheel(event);
  }
}

// Who scrolls sees what comes under his finger.
void DragScroll::scrolled() {
  scrolled_at_ = now();
  tree()->input().no_surprise();
}

void DragScroll::wheel(InputEvent& event) {
  const bool up = event.button == PointerButton::WHEEL_UP;
  if (!up && event.button != PointerButton::WHEEL_DOWN) return;
  Control* under = tree()->input().control_at(event.at);
  ScrollBar* bar = bar_above(under, true);
  // Whoever has just chosen a tab turns the wheel there.
  const auto* page = bar || !under ? nullptr : under->above<PageBody>();
  if (page) bar = bar_above(page->area(), true);
  if (!bar) return;
  stop_glide();
  bar->set_value(bar->value() + (up ? -WHEEL : WHEEL) * event.factor);
  scrolled();
  event.consume();
}

void DragScroll::press(Vec2 at) {
  press_ = Press::OPEN;
  down_ = at;
  on_moving_ = now() - scrolled_at_ < CALM;
  stop_glide();
}

void DragScroll::release(bool cancelled) {
  const bool dragged = std::exchange(press_, Press::NONE) == Press::DRAG;
  if (!dragged || cancelled || !bar_) return;
  if (now() - moved_at_ <= HOLD && std::abs(speed_) >= MIN_SPEED) frame_steps(true);
}

void DragScroll::move(InputEvent& event) {
  if (press_ == Press::OPEN && event.at.distance(down_) > SLOP) {
    begin_drag(event);
  } else if (press_ == Press::DRAG) {
    drag(event);
  }
}

void DragScroll::begin_drag(InputEvent& event) {
  press_ = Press::LEFT_OUT;
  Input& input = tree()->input();
  Control* target = input.held();
  if (!target || target->is(Kind::SCROLL_BAR) || target->has_mark(OWN_DRAGS)) return;

  const Vec2 shift = event.at - down_;
  const double across = std::abs(shift.x), down = std::abs(shift.y);
  upright_ = target->is(Kind::SLIDER) ? on_moving_ || across <= STEEP * down : down >= across;
  bar_ = bar_above(target, upright_);
  if (!bar_) return;

  // The content stays where it is in this moment, or it would jump by the slop.
  press_ = Press::DRAG;
  last_ = event.at;
  moved_at_ = now();
  span_ = way_ = speed_ = speed_before_ = 0;
  input.cancel_press();
  event.consume();
}

void DragScroll::drag(InputEvent& event) {
  event.consume();
  if (!bar_) {
    press_ = Press::LEFT_OUT;
    return;
  }
  const Vec2 step = event.at - last_;
  const double way = upright_ ? -step.y : -step.x;
  last_ = event.at;
  bar_->set_value(bar_->value() + way);
  scrolled();

  // The mean of the speed so far and that since the last moment with a motion.
  if (now() > moved_at_) {
    span_ = now() - moved_at_;
    way_ = 0;
    speed_before_ = speed_;
    moved_at_ = now();
  }
  way_ += way;
  if (span_ > 0) speed_ = (speed_before_ + way_ / span_) / 2;
}

void DragScroll::on_frame(double) {
  if (!bar_ || !bar_->parent()->seen()) return stop_glide();
  const double seconds = tree()->time().real;
  const double before = bar_->value();
  bar_->set_value(before + speed_ * seconds);
  scrolled();
  speed_ *= std::exp(-FRICTION * seconds);
  if (std::abs(speed_) < MIN_SPEED || !bar_ || bar_->value() == before) stop_glide();
}

}  // namespace kelbrin
