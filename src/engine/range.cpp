// Bars and sliders.
#include "engine/range.h"

#include <algorithm>
#include <cmath>

namespace kelbrin {

Range::Range() {
  add_kind(Kind::RANGE);
}

void Range::set_range(double least, double greatest, double step) {
  least_ = least;
  greatest_ = std::max(least, greatest);
  step_ = step;
  set_value(value_);
  on_value();
}

double Range::held(double value) const {
  if (step_ > 0) value = least_ + snapped(value - least_, step_);
  return std::clamp(value, least_, greatest_);
}

void Range::set_value(double value) {
  const double before = value_;
  set_silently(value);
  if (value_ != before) value_changed(value_);
}

void Range::set_silently(double value) {
  value = held(std::isfinite(value) ? value : least_);
  if (value == value_) return;
  value_ = value;
  on_value();
}

// ── Progress bar ────────────────────────────────────────────────────────────────────────────────

ProgressBar::ProgressBar() {
  pointer(Pointer::IGNORE);
}

ProgressBar::ProgressBar(double value, double greatest) : ProgressBar() {
  set_range(0, greatest);
  set_value(value);
}

double ProgressBar::measure_width() const {
  const Box* box = look_box("ground");
  return box ? box->margin_size().x : 0;
}

double ProgressBar::measure_height(double) const {
  const Box* box = look_box("ground");
  return box ? box->margin_size().y : 0;
}

void ProgressBar::on_draw(Canvas& canvas) {
  const Box* ground = look_box("ground");
  if (ground) ground->draw(canvas, own_rect(), *this);
  const Box* fill = look_box("fill");
  if (!fill || share() <= 0) return;
  Rect room = ground ? ground->content(own_rect()) : own_rect();
  room.w *= share();
  fill->draw(canvas, room, *this);
}

// ── Slider ──────────────────────────────────────────────────────────────────────────────────────

namespace {
constexpr double TOUCH_HEIGHT = 44;
constexpr double GRABBER = 28;  // width of the drawn grabber where the look has no picture
}  // namespace

Slider::Slider() {
  add_kind(Kind::SLIDER);
  least({0, TOUCH_HEIGHT});
  pointer_shape(PointerShape::HAND);
}

double Slider::grabber_width() const {
  const TextureRef grabber = look_picture("grabber");
  return grabber ? grabber->size().x : GRABBER;
}

double Slider::measure_height(double) const {
  const TextureRef grabber = look_picture("grabber");
  return grabber ? grabber->size().y : GRABBER;
}

void Slider::on_draw(Canvas& canvas) {
  const double width = grabber_width(), middle = size().y / 2;
  const double x = width / 2 + share() * std::max(size().x - width, 0.0);
  const double end = width / 4;  // the grabber covers the ends of the track
  const auto draw_track = [&](const Box* box, double to) {
    if (!box) return;
    const double height = std::max(box->margin_size().y, 4.0);
    box->draw(canvas, {end, middle - height / 2, to - end, height}, *this);
  };
  draw_track(look_box("track"), size().x - end);
  draw_track(look_box("fill"), x);
  if (const TextureRef grabber = look_picture("grabber")) {
    canvas.picture(grabber, Vec2{x, middle} - grabber->size() / 2);
  } else {
    canvas.disc({x, middle}, GRABBER / 2, look_color("grabber_color"));
  }
}

// The grabber goes where the pointer is.
void Slider::on_input(InputEvent& event) {
  if (event.is_left()) down_ = event.pressed && !event.cancelled;
  if (!down_ || !(event.left_pressed() || event.is_motion())) return;
  const double width = grabber_width();
  const double share = (event.local.x - width / 2) / std::max(size().x - width, 1.0);
  set_value(lerp(least_value(), greatest_value(), clamp01(share)));
}

// ── Scroll bar ──────────────────────────────────────────────────────────────────────────────────

ScrollBar::ScrollBar(bool upright) : upright_(upright) {
  add_kind(Kind::SCROLL_BAR);
  set_range(0, 0);
}

void ScrollBar::set_page(double length, double page) {
  if (length == greatest_value() && page == page_) return;
  page_ = page;
  const double value = this->value();
  set_range(0, length);
  set_silently(value);
  redraw();
}

double ScrollBar::held(double value) const {
  return std::clamp(value, 0.0, room());
}

double ScrollBar::measure_width() const {
  const Box* box = look_box("scroll");
  return upright_ && box ? box->margin_size().x : 0;
}

double ScrollBar::measure_height(double) const {
  const Box* box = look_box("scroll");
  return !upright_ && box ? box->margin_size().x : 0;
}

Rect ScrollBar::grabber() const {
  constexpr double SHORTEST = 40;
  const double whole = upright_ ? size().y : size().x;
  const double share = length() > 0 ? std::min(page_ / length(), 1.0) : 1;
  const double part = std::min(std::max(whole * share, SHORTEST), whole);
  const double begin = room() > 0 ? (whole - part) * value() / room() : 0;
  return upright_ ? Rect{0, begin, size().x, part} : Rect{begin, 0, part, size().y};
}

void ScrollBar::on_draw(Canvas& canvas) {
  if (const Box* box = look_box("scroll")) box->draw(canvas, own_rect(), *this);
  const Box* box = look_box(down_ ? "grabber_pressed" : hovered_ ? "grabber_highlight" : "grabber");
  if (!box) box = look_box("grabber");
  if (box && room() > 0) box->draw(canvas, grabber(), *this);
}

void ScrollBar::on_hover(bool on) {
  hovered_ = on;
  redraw();
}

void ScrollBar::on_input(InputEvent& event) {
  const double at = upright_ ? event.local.y : event.local.x;
  if (event.left_pressed()) {
    const Rect grabber = this->grabber();
    if (!grabber.contains(event.local)) {
      // A press beside the grabber turns one page.
      const double begin = upright_ ? grabber.y : grabber.x;
      set_value(value() + (at < begin ? -page_ : page_));
    }
    down_ = true;
    grab_at_ = at;
    grab_value_ = value();
    redraw();
  } else if (event.left_released()) {
    down_ = false;
    redraw();
  } else if (event.is_motion() && down_) {
    const Rect grabber = this->grabber();
    const double way = upright_ ? size().y - grabber.h : size().x - grabber.w;
    if (way > 0) set_value(grab_value_ + (at - grab_at_) * room() / way);
  }
}

}  // namespace kelbrin
