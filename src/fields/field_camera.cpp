#include "fields/field_camera.h"

#include <algorithm>

#include "engine/animation.h"
#include "engine/tree.h"
#include "kit/platform_variant.h"

namespace kelbrin {

using Type = InputEvent::Type;

namespace {

constexpr double WHEEL_STEP = 1.1;
constexpr double WHEEL_TIME = 0.05;   // seconds in which most of a wheel's zoom is done
constexpr double SPEED_TIME = 0.045;  // seconds of a movement that make up its speed
constexpr double BRAKE = 4.2;         // share of the speed that a coasting field loses a second
constexpr double LEAST_SPEED = 12;    // view units a second; slower is standing still
constexpr double FLICK_SPEED = 120;   // from here on the field coasts on
constexpr double LEAST_MANUAL = 240;  // view units a followed element may be panned away

}  // namespace

FieldCamera::FieldCamera() {
  frame_order(-1);  // before all that looks where it stands
  early_input(true);
  unhandled_input(true);
}

void FieldCamera::on_enter() {
  Camera::on_enter();
  if (!owners_) {
    owners_ = add<PointerOwners>();
    owners_->name("Pointers");
  }
  tree()->view_resized.connect(this, &FieldCamera::settle);
  if (auto keys = PlatformVariant::make("world", "field_camera_keys")) add(std::move(keys));
}

// ── Limits ──────────────────────────────────────────────────────────────────────────────────────

void FieldCamera::set_pan_bounds(const Rect& bounds, bool inside) {
  bounds_ = bounds;
  inside_ = inside;
  const Vec2 from{std::floor(bounds.x), std::floor(bounds.y)};
  const Vec2 to{std::ceil(bounds.right()), std::ceil(bounds.bottom())};
  set_limits(inside && bounds.w >= 1 && bounds.h >= 1 ? Rect::between(from, to) : Rect{});
  settle();
}

double FieldCamera::zoom_floor() const {
  if (!inside_ || bounds_.w < 1 || bounds_.h < 1 || !tree()) return zoom_min;
  const Vec2 view = tree()->view_size();
  return std::max({zoom_min, view.x / bounds_.w, view.y / bounds_.h});
}

double FieldCamera::within_zoom(double zoom) const {
  const double floor = zoom_floor();
  return std::clamp(zoom, floor, std::max(floor, zoom_max));
}

Vec2 FieldCamera::within(Vec2 place, double zoom) const {
  if (bounds_.w < 1 || bounds_.h < 1) return place;
  const Vec2 half = inside_ && tree() ? tree()->view_size() / (2 * zoom) : Vec2{};
  const auto axis = [](double at, double half, double from, double to) {
    return to - from < 2 * half ? (from + to) / 2 : std::clamp(at, from + half, to - half);
  };
  place = {axis(place.x, half.x, bounds_.x, bounds_.right()),
           axis(place.y, half.y, bounds_.y, bounds_.bottom())};
  return onto_field ? onto_field(place) : place;
}

void FieldCamera::settle() {
  if (!in_tree()) return;
  set_zoom(within_zoom(zoom()));
  if (!followed_) position(within(position(), zoom()));
}

void FieldCamera::set_input_enabled(bool on) {
  enabled_ = on;
  if (on) settle();
}

Dict FieldCamera::view_state() const {
  return {{"camera", List{position().x, position().y}}, {"zoom", zoom()}};
}

void FieldCamera::restore_view(const View<>& state) {
  stop_glides();
  set_zoom(std::clamp(state.num("zoom", zoom()), zoom_min, zoom_max));
  if (const Views<> place = state.list("camera"); place.size() == 2) {
    position({place[0].num(), place[1].num()});
  }
  set_input_enabled(true);
}

// ── Moving ──────────────────────────────────────────────────────────────────────────────────────

// Whoever moves the field sees what comes under his finger.
void FieldCamera::pan_by(Vec2 way) {
  tree()->input().no_surprise();
  const Vec2 step = way / -zoom();
  if (followed_) {
    const double reach = std::max(LEAST_MANUAL, tree()->view_size().length() / 2);
    manual_ += step;
    manual_ = manual_.normalized() * std::min(manual_.length(), reach);
  }
  position(position() + step);
  if (!followed_) position(within(position(), zoom()));
}

void FieldCamera::zoom_by(double factor, Vec2 at) {
  tree()->input().no_surprise();
  const double old = zoom(), now = within_zoom(old * factor);
  const Vec2 off = at - tree()->view_size() / 2;
  set_zoom(now);
  if (followed_) return;
  const bool finite = std::isfinite(off.x) && std::isfinite(off.y);
  const Vec2 shift = finite ? off / old - off / now : Vec2{};
  position(within(position() + shift, now));
}

void FieldCamera::glide(double seconds, std::function<void(double way)> move) {
  glide_ = {std::move(move), seconds};
  frame_steps(true);
}

void FieldCamera::glide_on(double seconds) {
  glide_.passed += seconds;
  const double share = std::min(glide_.passed / glide_.seconds, 1.0);
  glide_.move(curve_at(Curve::CUBIC_OUT, share));
  if (share >= 1) stop_gliding();
}

void FieldCamera::stop_gliding() {
  glide_ = {};
  // A focus that does not arrive must not leave the field dead.
  if (std::exchange(focusing_, false)) set_input_enabled(true);
}

void FieldCamera::stop_glides() {
  stop_gliding();
  coasting_ = false;
  speed_ = frame_way_ = {};
  wheel_zoom_ = 0;
}

void FieldCamera::nudge_to(Vec2 place, double seconds) {
  stop_follow();
  stop_glides();
  const Vec2 from = position(), to = within(place, zoom());
  if (seconds <= 0 || !in_tree()) {
    position(to);
    return;
  }
  glide(seconds, [this, from, to](double way) { position(from.lerp(to, way)); });
}

void FieldCamera::focus_on(Vec2 place, double zoom, double seconds) {
  stop_follow();
  stop_glides();
  const double old_zoom = this->zoom(), new_zoom = within_zoom(zoom);
  const Vec2 from = position(), to = within(place, new_zoom);
  const auto move = [=, this](double way) {
    set_zoom(lerp(old_zoom, new_zoom, way));
    position(from.lerp(to, way));
  };
  if (seconds <= 0 || !in_tree()) {
    move(1);
    return set_input_enabled(true);
  }
  set_input_enabled(false);
  focusing_ = true;
  glide(seconds, move);
}

void FieldCamera::follow(const Element& element, double smooth) {
  stop_glides();
  followed_ = &element;
  smooth_ = std::max(smooth, 0.5);
  manual_ = {};
  frame_steps(true);
}

void FieldCamera::stop_follow() {
  followed_ = {};
  manual_ = {};
}

Vec2 FieldCamera::follow_target() const {
  return followed_ ? followed_->canvas_position() + manual_ : canvas_position();
}

void FieldCamera::recenter() {
  manual_ = {};
  panning_ = false;
  for (const Held& finger : held_) pointers().release(finger.finger);
  pointers().release(PointerOwners::MOUSE);
  held_.clear();
}

void FieldCamera::on_frame(double seconds) {
  if (seconds <= 0) return;
  if (panning_) {
    // The speed of the last moments; a finger that rests before it lifts throws nothing.
    speed_ = speed_.lerp(frame_way_ / seconds, 1 - std::exp(-seconds / SPEED_TIME));
    frame_way_ = {};
  }
  if (glide_.move) glide_on(seconds);
  if (coasting_) {
    const Vec2 before = position();
    pan_by(speed_ * ((1 - std::exp(-BRAKE * seconds)) / BRAKE));
    speed_ *= std::exp(-BRAKE * seconds);
    // The border stops the movement across it, not the one along it.
    if (position().x == before.x) speed_.x = 0;
    if (position().y == before.y) speed_.y = 0;
    coasting_ = speed_.length() >= LEAST_SPEED;
  }
  if (wheel_zoom_ > 0) {
    const double left = wheel_zoom_ / zoom();
    const bool there = std::abs(left - 1) < 0.001;
    zoom_by(there ? left : std::pow(left, 1 - std::exp(-seconds / WHEEL_TIME)), wheel_at_);
    if (there) wheel_zoom_ = 0;
  }
  if (followed_) {
    position(position().lerp(follow_target(), 1 - std::exp(-smooth_ * seconds)));
  }
  if (!panning_ && !glide_.move && !coasting_ && wheel_zoom_ == 0 && !followed_) frame_steps(false);
}

// ── Input ───────────────────────────────────────────────────────────────────────────────────────

FieldCamera::Held* FieldCamera::held(int finger) {
  const auto found = std::ranges::find(held_, finger, &Held::finger);
  return found == held_.end() ? nullptr : &*found;
}

// While a finger holds the field, all others belong to the gesture too, also those that land on
// controls.
void FieldCamera::on_early_input(InputEvent& event) {
  if (held_.empty() || PointerOwners::echo(event)) return;
  if (event.type == Type::DRAG && held(event.finger)) {
    if (enabled_) drag(event);
    held(event.finger)->at = event.at;
    event.consume();
  } else if (event.type == Type::TOUCH && !event.pressed && held(event.finger)) {
    lift(event);
    event.consume();
  } else if (event.type == Type::TOUCH && event.pressed && enabled_ && press(event)) {
    event.consume();
  }
}

void FieldCamera::on_unhandled_input(InputEvent& event) {
  if (PointerOwners::echo(event)) return;
  if (event.type == Type::BUTTON || event.type == Type::MOTION) return mouse(event);
  if (!enabled_) return;
  if (event.type == Type::TOUCH && event.pressed) {
    press(event);
  } else if (event.type == Type::MAGNIFY) {
    stop_glides();
    zoom_by(event.factor, event.at);
    event.consume();
  }
}

void FieldCamera::mouse(InputEvent& event) {
  PointerOwners& owners = pointers();
  const bool ours = owners.mine(PointerOwners::MOUSE, PointerOwners::WORLD);
  // Releases count also while the camera takes no input: the field must not stick to the pointer.
  if (event.left_released()) {
    if (!ours) return;
    end_gesture(enabled_ && !event.cancelled, event.at);
    owners.release(PointerOwners::MOUSE);
    return;
  }
  if (!enabled_) return;
  if (event.is_wheel()) {
    const bool up = event.button == PointerButton::WHEEL_UP;
    if (!up && event.button != PointerButton::WHEEL_DOWN) return;
    const double from = wheel_zoom_ > 0 ? wheel_zoom_ : zoom();
    stop_glides();
    wheel_zoom_ = within_zoom(from * std::pow(WHEEL_STEP, up ? event.factor : -event.factor));
    wheel_at_ = event.at;
    frame_steps(true);
    event.consume();
  } else if (event.left_pressed()) {
    if (!held_.empty() || owners.touch_seen()) return;
    if (owners.claim(PointerOwners::MOUSE, PointerOwners::WORLD)) begin_gesture(event.at);
  } else if (event.is_motion() && ours) {
    if (!panning_ && event.at.distance(pressed_at_) > TAP_SLACK) {
      panning_ = true;
      frame_steps(true);
    }
    if (!panning_) return;
    frame_way_ += event.step;
    pan_by(event.step);
  }
}

bool FieldCamera::press(const InputEvent& event) {
  PointerOwners& owners = pointers();
  if (owners.vehicle_busy() || !owners.claim(event.finger, PointerOwners::WORLD)) return false;
  if (held_.empty()) {
    begin_gesture(event.at);
  } else {
    several_ = true;
    pinch_distance_ = 0;
  }
  held_.push_back({event.finger, event.at});
  return true;
}

void FieldCamera::begin_gesture(Vec2 at) {
  // A press that catches a coasting field only stops it.
  caught_ = coasting_ && speed_.length() > FLICK_SPEED;
  stop_glides();
  panning_ = several_ = false;
  travel_ = 0;
  pinch_distance_ = 0;
  pressed_at_ = at;
}

void FieldCamera::lift(const InputEvent& event) {
  pointers().release(event.finger);
  std::erase_if(held_, [&](const Held& finger) { return finger.finger == event.finger; });
  if (held_.size() < 2) pinch_distance_ = 0;
  if (held_.empty()) end_gesture(enabled_ && !event.cancelled, event.at);
}

void FieldCamera::end_gesture(bool tap_counts, Vec2 at) {
  const bool tapped = tap_counts && !panning_ && !several_ && !caught_;
  coasting_ = panning_ && tap_counts && !followed_ && speed_.length() > FLICK_SPEED;
  panning_ = several_ = false;
  if (tapped) tap(at);
}

void FieldCamera::drag(InputEvent& event) {
  Held* finger = held(event.finger);
  const Vec2 step = event.at - finger->at;
  finger->at = event.at;
  if (held_.size() > 1) return pinch();
  travel_ += step.length();
  if (!panning_ && travel_ > TAP_SLACK) {
    panning_ = true;
    frame_steps(true);
  }
  if (!panning_) return;
  frame_way_ += step;
  pan_by(step);
}

void FieldCamera::pinch() {
  const Vec2 a = held_[0].at, b = held_[1].at, middle = a.lerp(b, 0.5);
  const double distance = a.distance(b);
  if (pinch_distance_ > 0.001 && distance > 0.001) {
    pan_by(middle - pinch_middle_);
    zoom_by(distance / pinch_distance_, middle);
  }
  pinch_distance_ = distance;
  pinch_middle_ = middle;
}

void FieldCamera::tap(Vec2 at) {
  const Vec2 place = field_to_view().inverse() * at;
  if (tap_hook) return tap_hook(place);
  field_tapped(place);
}

}  // namespace kelbrin
