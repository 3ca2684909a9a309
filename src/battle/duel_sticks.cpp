#include "battle/duel_sticks.h"

#include <algorithm>

#include "draw/canvas.h"
#include "engine/tree.h"
#include "kit/popups.h"

namespace kelbrin {

namespace {

constexpr DuelStick::Look DRIVE{.left_half = true, .reach = 60, .ring = 130},
    AIM{.left_half = false, .reach = 90, .ring = 90, .dead = 0.2};
constexpr Color DRIVE_COLOR{0.9f, 0.95f, 1}, READY{0.4f, 1, 0.5f}, CHARGING{1, 0.82f, 0.3f};
constexpr double HINT_EDGE = 166,
                 HINT_BOTTOM = 130;      // of a resting stick, from the free view's edges
constexpr double BLOCKED_AROUND = 0.15;  // share of a control's smaller side

}  // namespace

// ── One stick ───────────────────────────────────────────────────────────────────────────────────

DuelStick::DuelStick(const Look& look) : look_(look) {
  fill();
  pointer(Pointer::IGNORE);
  early_input(true);
}

void DuelStick::color(const Color& color) {
  if (color_ == color) return;
  color_ = color;
  redraw();
}

void DuelStick::rest_at(Vec2 place) {
  rest_ = place;
  redraw();
}

Vec2 DuelStick::value() const {
  if (!pressed_) return {};
  const Vec2 value = (thumb_ - base_) / look_.reach;
  const double length = value.length();
  if (length < look_.dead) return {};
  return length > 1 ? value / length : value;
}

void DuelStick::hold(Vec2 base, Vec2 way) {
  pressed_ = true;
  base_ = base;
  thumb_ = base + way;
  redraw();
}

void DuelStick::let_go() {
  finger_ = NOBODY;
  pressed_ = false;
  redraw();
  released.raise();
}

bool DuelStick::can_begin(Vec2 at) const {
  if ((at.x < size().x / 2) != look_.left_half || UiCover::at(at)) return false;
  return std::ranges::none_of(blocked, [at](const Weak<Control>& control) {
    if (!control || !control->seen()) return false;
    const Rect rect = control->view_rect();
    return rect.grown(BLOCKED_AROUND * std::min(rect.w, rect.h)).contains(at);
  });
}

void DuelStick::on_early_input(InputEvent& event) {
  if (event.type == InputEvent::Type::TOUCH && event.pressed) {
    if (pressed_ || !can_begin(event.at)) return;
    finger_ = event.finger;
    hold(event.at);
  } else if (event.finger != finger_ || finger_ == NOBODY) {
    return;
  } else if (event.type == InputEvent::Type::DRAG) {
    thumb_ = event.at;
    const double too_far = thumb_.distance(base_) - look_.ring;
    if (too_far > 0) base_ += (thumb_ - base_).normalized() * too_far;
    redraw();
  } else if (event.type == InputEvent::Type::TOUCH) {
    if (event.cancelled) {  // taken away by the system: that is no shot
      finger_ = NOBODY;
      pressed_ = false;
      redraw();
    } else {
      let_go();
    }
  } else {
    return;
  }
  event.consume();
}

// What the resting stick is for: arrows to all sides, or a sight.
void DuelStick::draw_sign(Canvas& canvas) const {
  const Color color = color_.with_opacity(0.75f);
  for (const Vec2 way : {Vec2{1, 0}, Vec2{0, 1}, Vec2{-1, 0}, Vec2{0, -1}}) {
    const Vec2 side{-way.y, way.x};
    if (look_.left_half) {
      const Vec2 tip = rest_ + way * (look_.ring - 22);
      const std::array<Vec2, 3> arrow{tip - way * 12 + side * 13, tip, tip - way * 12 - side * 13};
      canvas.stroke(arrow, color, 5);
    } else {
      canvas.segment(rest_ + way * 12, rest_ + way * 34, color, 4);
    }
  }
  if (!look_.left_half) canvas.ring(rest_, 24, color, 4);
}

void DuelStick::on_draw(Canvas& canvas) {
  constexpr double LINE = 3, HINT_KNOB = 26, KNOB = 30;
  if (!pressed_) {
    canvas.disc(rest_, look_.ring, {0.05f, 0.08f, 0.12f, 0.2f});
    canvas.ring(rest_, look_.ring, color_.with_opacity(0.45f), LINE);
    canvas.disc(rest_, HINT_KNOB, color_.with_opacity(0.25f));
    return draw_sign(canvas);
  }
  const Vec2 way = thumb_ - base_;
  const Vec2 knob = base_ + way.normalized() * std::min(way.length(), look_.ring);
  canvas.disc(base_, look_.ring, {0.05f, 0.08f, 0.12f, 0.35f});
  canvas.ring(base_, look_.ring, color_.with_opacity(0.7f), LINE);
  if (value() != Vec2{}) canvas.segment(base_, knob, color_.with_opacity(0.8f), 5);
  canvas.disc(knob, KNOB, color_.with_opacity(0.85f));
}

// ── Both ────────────────────────────────────────────────────────────────────────────────────────

DuelSticks::DuelSticks() : drive_(add<DuelStick>(DRIVE)), aim_(add<DuelStick>(AIM)) {
  drive_->color(DRIVE_COLOR);
  aim_->color(READY);
  aim_->released.connect(*this, [this] { fire.raise(); });
  frame_steps(true);
}

Text DuelSticks::hint() const {
  return "Drive with the left thumb, aim with the right one.\nLift the right one to shoot."_t;
}

void DuelSticks::build(Vec2 view, const Edges& insets) {
  const double y = view.y - insets.bottom - HINT_BOTTOM;
  drive_->rest_at({insets.left + HINT_EDGE, y});
  aim_->rest_at({view.x - insets.right - HINT_EDGE, y});
}

void DuelSticks::block(Control& control) {
  drive_->blocked.emplace_back(&control);
  aim_->blocked.emplace_back(&control);
}

void DuelSticks::probe_drive(Vec2 way) {
  if (way == Vec2{}) return drive_->let_go();
  drive_->hold({size().x * 0.25, size().y * 0.8}, way * DRIVE.reach);
}

void DuelSticks::stop() {
  DuelControls::stop();
  for (DuelStick* stick : {drive_, aim_}) stick->early_input(false);
}

void DuelSticks::on_frame(double) {
  aim_->color(ready_share >= 1 ? READY : CHARGING);
}

}  // namespace kelbrin
