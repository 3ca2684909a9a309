// Rolling the drum.
#include "kit/wheel_picker.h"

#include <algorithm>
#include <cmath>

#include "engine/tree.h"
#include "kit/drag_scroll.h"

namespace kelbrin {

namespace {
// Rolls a drum whose position is a fractional row index. Input sets position and speed, on_frame()
// glides and then snaps to a whole row, and on_draw() paints the rows around the position. A step
// moves the position at once and leaves the difference in lag_, which only the picture works off.
// Frames run from the first touch until both are at rest.
constexpr double AT_REST = 0.002;  // rows
}  // namespace

WheelPicker::WheelPicker() {
  least({0, VISIBLE * ROW});
  clips(true);
  mark(DragScroll::OWN_DRAGS, true);
}

void WheelPicker::setup(std::vector<int> values, int start, std::vector<std::string> labels) {
  values_ = std::move(values);
  labels_ = std::move(labels);
  const auto found = std::ranges::find(values_, start);
  // A start that is not among the values selects row 0. Setting reported_ here keeps the next
  // report() silent.
  reported_ = found != values_.end() ? static_cast<int>(found - values_.begin()) : 0;
  position_ = reported_;
  speed_ = lag_ = 0;
  frame_steps(false);
  redraw();
}

int WheelPicker::nearest() const {
  // Dragging may go half a row past the ends: -0.5 rounds to -1 and is brought back to 0.
  return std::clamp(static_cast<int>(std::lround(position_)), 0, last());
}

int WheelPicker::value() const {
  return values_.empty() ? 0 : values_[nearest()];
}

void WheelPicker::report() {
  redraw();
  if (values_.empty() || nearest() == reported_) return;
  reported_ = nearest();
  changed(values_[reported_]);
}

void WheelPicker::step_by(int rows) {
  speed_ = 0;
  const int goal = std::clamp(static_cast<int>(std::lround(position_)) + rows, 0, last());
  // Stepping 2 rows from 3 gives position 5 and lag 2, so the picture still starts at 3. Adding
  // keeps what is left of an earlier step.
  lag_ += goal - position_;
  position_ = goal;
  frame_steps(true);
  report();
}

void WheelPicker::on_input(InputEvent& event) {
  if (event.is_motion()) {
    if (!dragging_) return;
    event.consume();
    moved_ += std::abs(event.step.y);
    moved_at_ = tree()->time().now;
    position_ = std::clamp(position_ - event.step.y / ROW, -0.5, last() + 0.5);
    speed_ = -event.speed.y / ROW;
    report();
    return;
  }
  if (event.type != InputEvent::Type::BUTTON) return;
  event.consume();
  if (event.is_wheel()) {
    if (event.button == PointerButton::WHEEL_UP) notches_ -= event.factor;
    if (event.button == PointerButton::WHEEL_DOWN) notches_ += event.factor;
    // Fine wheels send parts of a notch: three times 0.4 makes 1.2, which steps one row and keeps
    // 0.2.
    if (const double rows = std::trunc(notches_); rows != 0) {
      notches_ -= rows;
      step_by(static_cast<int>(rows));
    }
  } else if (event.left_pressed()) {
    dragging_ = true;
    moved_ = speed_ = 0;
    frame_steps(true);
  } else if (event.left_released() && dragging_) {
    dragging_ = false;
    frame_steps(true);
    // The speed is that of the last motion; after a long enough hold it no longer means a flick.
    if (tree()->time().now - moved_at_ > DragScroll::HOLD) speed_ = 0;
    if (moved_ < UiKit::TAP_SLOP && !event.cancelled) {
      // A tap brings its row to the middle: at y = 200 of 270, 65 / 54 rounds to one row on.
      step_by(static_cast<int>(std::lround((event.local.y - size().y / 2) / ROW)));
    }
  }
}

void WheelPicker::on_frame(double seconds) {
  lag_ *= std::exp(-SNAP * seconds);
  if (std::abs(lag_) < AT_REST) lag_ = 0;
  if (dragging_) return redraw();
  if (std::abs(speed_) > MIN_SPEED && position_ > 0 && position_ < last()) {
    position_ = std::clamp(position_ + speed_ * seconds, 0.0, static_cast<double>(last()));
    speed_ *= std::exp(-FRICTION * seconds);
  } else {
    speed_ = 0;
    const int goal = nearest();
    position_ = goal + (position_ - goal) * std::exp(-SNAP * seconds);
    if (std::abs(position_ - goal) < AT_REST) {
      position_ = goal;
      // The position may rest before the picture has caught up.
      frame_steps(lag_ != 0);
    }
  }
  report();
}

void WheelPicker::on_draw(Canvas& canvas) {
  const double w = size().x, middle = size().y / 2;
  const Rect band{0, middle - ROW / 2, w, ROW};
  const Color edge = UiKit::GOLD.with_opacity(0.6f);
  canvas.rect(band, UiKit::GOLD.with_opacity(0.12f));
  canvas.rect({0, band.y, w, 2}, edge);
  canvas.rect({0, band.bottom() - 2, w, 2}, edge);

  const double position = position_ - lag_;
  const int first = std::max(static_cast<int>(std::floor(position)) - 3, 0);
  const int end = std::min(static_cast<int>(std::ceil(position)) + 3, count() - 1);
  for (int i = first; i <= end; ++i) {
    // A row 1.5 away has near = 0.5, so its size is 24 and its opacity about 0.36.
    const double off = i - position, near = clamp01(1 - std::abs(off) / 3);
    const TextStyle style{.size = static_cast<float>(std::floor(FONT * (0.75 + 0.25 * near)))};
    const Color& color = std::abs(off) < 0.5 ? UiKit::GOLD : UiKit::TEXT;
    const bool labelled = i < static_cast<int>(labels_.size());
    const TextLayout text(labelled ? labels_[i] : std::to_string(values_[i]), style);
    const Vec2 place = Vec2{w / 2, middle + off * ROW} - text.size() / 2;
    canvas.text(text, place, color.with_opacity(static_cast<float>(0.15 + 0.85 * near * near)));
  }
}

}  // namespace kelbrin
