// The way of every input event.
#include "engine/input.h"

#include <algorithm>

#include "core/build_facts.h"
#include "core/text.h"
#include "engine/control.h"
#include "engine/device.h"
#include "engine/layer.h"
#include "engine/text_field.h"
#include "engine/tree.h"

namespace kelbrin {

using Type = InputEvent::Type;

namespace {
// The next control outwards. Events do not leave their layer.
Control* control_around(const Element& element) {
  Element* outer = element.parent();
  while (outer && !outer->is(Kind::CONTROL)) {
    outer = outer->is(Kind::LAYER) ? nullptr : outer->parent();
  }
  return static_cast<Control*>(outer);
}

bool is_reachable(const Element& element) {
  const Element* e = &element;
  while (e && e->reachable()) e = e->parent();
  return !e;
}
}  // namespace

bool InputEvent::is_cancel_key() const {
  return !ANDROID_BUILD && !repeat && key_pressed(Key::ESCAPE);
}

// ── Made-up events ──────────────────────────────────────────────────────────────────────────────

void Input::button(Vec2 at, bool pressed, PointerButton button) {
  post({.type = Type::BUTTON, .at = at, .button = button, .pressed = pressed});
}

void Input::motion(Vec2 at) {
  post({.type = Type::MOTION, .at = at});
}

void Input::wheel(Vec2 at, int notches) {
  const auto way = notches > 0 ? PointerButton::WHEEL_UP : PointerButton::WHEEL_DOWN;
  for (int i = std::abs(notches); i > 0; --i) button(at, true, way);
}

void Input::touch(int finger, Vec2 at, bool pressed) {
  post({.type = Type::TOUCH, .at = at, .finger = finger, .pressed = pressed});
}

void Input::drag(int finger, Vec2 at) {
  post({.type = Type::DRAG, .at = at, .finger = finger});
}

void Input::key(Key key, bool pressed) {
  post({.type = Type::KEY, .key = key, .pressed = pressed});
}

void Input::type(std::string_view text) {
  post({.type = Type::TEXT, .text = std::string(text)});
}

// ── Passes ──────────────────────────────────────────────────────────────────────────────────────

void Input::deliver_waiting() {
  last_tap_.pass_time(tree_.time().real);
  surprises_.pass_time(tree_.time().real);
  running_.swap(waiting_);
  bool tapped = false;
  for (size_t i = 0; i < running_.size(); ++i) {
    InputEvent& event = running_[i];
    const bool touch = event.is_left() || event.type == Type::TOUCH;
    if (tapped && touch && event.pressed && last_tap_.is_near(event.at)) {
      // What the tap has brought is placed at the end of this frame; only then can it be told.
      waiting_.insert(waiting_.begin(), std::move_iterator(running_.begin() + i),
                      std::move_iterator(running_.end()));
      break;
    }
    tapped |= touch && !event.pressed;
    deliver(event);
  }
  running_.clear();
}

void Input::deliver(InputEvent& event) {
  if (holds_back(event)) return;
  switch (event.type) {
    case Type::BUTTON:
    case Type::MOTION:
      return deliver_mouse(event);
    case Type::TOUCH:
    case Type::DRAG:
      return deliver_touch(event);
    case Type::KEY:
    case Type::TEXT:
      return deliver_key(event);
    case Type::CANCEL:
      return take_all_away();
    case Type::MAGNIFY:
      early(event);
      if (!event.consumed) unhandled(event);
  }
}

// The second tap of a double tap is dropped whole, and so is one that a change has overtaken. When
// it moves on it is a drag after all: that is meant, and heard from where it began, but presses
// nothing.
bool Input::holds_back(const InputEvent& event) {
  const bool touched = event.type == Type::TOUCH && event.pressed;
  if (event.left_pressed() || touched) {
    std::erase_if(strays_, [&event](const InputEvent& one) { return one.finger == event.finger; });
    // Further fingers are no second taps: they shoot while the first one steers.
    if (touched && !fingers_.empty()) return false;
    if (last_tap_.is_stray(event.at) || surprises_.is_stray(event.at, last_tap_.is_fresh())) {
      strays_.push_back(event);
      return true;
    }
    last_tap_.begin(event.at);
    surprises_.forget_gone();
    return false;
  }
  const auto stray = std::ranges::find(strays_, event.finger, &InputEvent::finger);
  const bool moves = event.is_motion() || event.type == Type::DRAG;
  const bool ends = event.is_left() || event.type == Type::TOUCH;
  if (stray == strays_.end() || !(moves || ends)) return false;
  if (moves && event.at.distance(stray->at) <= LastTap::SLOP) return true;
  InputEvent press = std::move(*stray);
  strays_.erase(stray);
  if (ends) return true;
  last_tap_.begin(press.at);
  deliver(press);
  if (held_ && press.finger == role_ && !held_->press_mark().empty()) cancel_press();
  return false;
}

void Input::deliver_mouse(InputEvent& event) {
  if (event.is_left() && !event.pressed) {
    if (!left_down_) return;  // nobody has heard the press
    last_tap_.end(event.at, event.cancelled);
  }
  measure_speed(event);
  const bool held = left_down_;
  if (event.is_left()) left_down_ = event.pressed;
  early(event);

  // Parts that read touches can be played with the mouse.
  InputEvent touch{.type = event.is_motion() ? Type::DRAG : Type::TOUCH,
                   .at = event.at,
                   .step = event.step,
                   .speed = event.speed,
                   .finger = 0,
                   .pressed = event.pressed,
                   .cancelled = event.cancelled,
                   .echo = true};
  const bool copied = mouse_touches_ && (event.is_left() || (event.is_motion() && held));
  if (copied && !event.consumed) early(touch);
  event.consumed |= touch.consumed;

  to_controls(event);
  if (!event.consumed && copied) unhandled(touch);
  event.consumed |= touch.consumed;
  if (!event.consumed) unhandled(event);
}

void Input::deliver_touch(InputEvent& event) {
  auto finger = std::ranges::find(fingers_, event.finger, &Finger::number);
  if (event.type == Type::TOUCH && event.pressed) {
    if (finger != fingers_.end()) fingers_.erase(finger);  // its release was lost
    fingers_.push_back({event.finger, event.at});
    finger = fingers_.end() - 1;
  }
  if (finger == fingers_.end()) return;
  event.step = event.at - finger->at;
  finger->at = event.at;
  const bool pressing = event.type == Type::TOUCH && event.pressed;
  const bool releasing = event.type == Type::TOUCH && !event.pressed;
  const bool swallowed = finger->swallowed;
  if (releasing) fingers_.erase(finger);
  if (releasing && fingers_.empty()) last_tap_.end(event.at, event.cancelled);

  early(event);
  if (pressing && role_ < 0 && !event.consumed) role_ = event.finger;

  if (event.finger == role_) {
    // The finger acts as the left button. Whoever took its press gets its release in any case.
    InputEvent copy{.type = event.type == Type::DRAG ? Type::MOTION : Type::BUTTON,
                    .at = event.at,
                    .button = event.type == Type::DRAG ? PointerButton::NONE : PointerButton::LEFT,
                    .finger = event.finger,
                    .pressed = event.pressed,
                    .cancelled = event.cancelled || (releasing && event.consumed),
                    .echo = true};
    measure_speed(copy);
    if (copy.is_left()) left_down_ = copy.pressed;
    if (releasing) role_ = -1;
    if (!event.consumed) early(copy);
    if (!event.consumed || releasing) to_controls(copy);
    event.consumed |= copy.consumed;
    if (!event.consumed) unhandled(event);
    copy.consumed = event.consumed;
    if (!copy.consumed) unhandled(copy);
    return;
  }
  if (event.consumed) return;
  // Other fingers press nothing, but what stops the pointer also keeps them from the field behind
  // it.
  if (pressing) {
    const Control* over = control_at(event.at);
    while (over && over->pointer() != Pointer::STOP) over = control_around(*over);
    const auto pressed = std::ranges::find(fingers_, event.finger, &Finger::number);
    if (pressed != fingers_.end()) pressed->swallowed = over != nullptr;
    if (over) return;
  }
  if (!swallowed) unhandled(event);
}

bool Input::acts_now() const {
  return last_tap_.is_now() || key_frame_ == tree_.time().number;
}

void Input::closes(const Rect& buttons) {
  if (acts_now()) return;
  surprise();
  goes(buttons);
}

void Input::deliver_key(InputEvent& event) {
  key_frame_ = tree_.time().number;
  early(event);
  if (Control* focus = this->focus(); focus && !event.consumed && !focus->is_paused()) {
    focus->input(event);
    if (!event.consumed && focus == this->focus()) focus->on_input(event);
  }
  if (!event.consumed) unhandled(event);
  if (!event.consumed && event.key_pressed(Key::TAB)) focus_neighbour(event.shift);
}

// The tab key goes through the text fields of a form.
void Input::focus_neighbour(bool backwards) {
  Element* form = focus_.get();
  while (form && form->parent_ && !form->is(Kind::LAYER)) form = form->parent_;
  if (!form) return;
  std::vector<TextField*> fields;
  size_t now = 0;
  for (Element* e = form->next_below(nullptr); e; e = form->next_below(e)) {
    if (!e->is(Kind::TEXT_FIELD) || !e->seen()) continue;
    if (e == focus_.get()) now = fields.size();
    fields.push_back(static_cast<TextField*>(e));
  }
  TextField* next = fields[(now + (backwards ? fields.size() - 1 : 1)) % fields.size()];
  next->take_focus();
  next->select_all();
}

void Input::cancel_all() {
  post({.type = Type::CANCEL});
}

void Input::take_all_away() {
  strays_.clear();
  while (!fingers_.empty()) {
    InputEvent release{.type = Type::TOUCH,
                       .at = fingers_.back().at,
                       .finger = fingers_.back().number,
                       .cancelled = true};
    deliver(release);
  }
  if (!left_down_) return;
  InputEvent release{
      .type = Type::BUTTON, .at = pointer_, .button = PointerButton::LEFT, .cancelled = true};
  deliver(release);
}

// ── Controls ────────────────────────────────────────────────────────────────────────────────────

// The deepest control at a point of the parent's coordinates. Children reach beyond their parents;
// only clipping elements keep the pointer inside.
Control* Input::hit(const Element& element, Vec2 outer) const {
  if (element.controls_ == 0 || element.is(Kind::LAYER)) return nullptr;
  if (!element.visible_ || !element.reachable_) return nullptr;
  return hit_inside(element, element.into(outer));
}

Control* Input::hit_inside(const Element& element, Vec2 point) const {
  const auto* control = element.is(Kind::CONTROL) ? static_cast<const Control*>(&element) : nullptr;
  const bool inside = control && control->own_rect().contains(point);
  if (element.clips_ && control && !inside) return nullptr;
  const auto& children = element.children_;
  // What is drawn last is asked first: high draw numbers, then later siblings.
  const bool ordered =
      std::ranges::any_of(children, [](const Element* child) { return child->draw_order_ != 0; });
  if (ordered) {
    std::vector<Element*> by_order = children;
    std::ranges::sort(by_order, [](const Element* a, const Element* b) {
      return a->draw_order_ != b->draw_order_ ? a->draw_order_ > b->draw_order_
                                              : a->index_ > b->index_;
    });
    for (const Element* child : by_order) {
      if (Control* found = hit(*child, point)) return found;
    }
  } else {
    for (size_t i = children.size(); i-- > 0;) {
      if (Control* found = hit(*children[i], point)) return found;
    }
  }
  return inside && control->pointer_ != Pointer::IGNORE ? const_cast<Control*>(control) : nullptr;
}

Control* Input::control_at(Vec2 at) const {
  const auto& layers = tree_.layers();
  for (size_t i = layers.size(); i-- > 0;) {
    const Layer& layer = *layers[i];
    if (!layer.seen() || !is_reachable(layer)) continue;
    if (Control* found = hit_inside(layer, layer.into(at))) return found;
  }
  return hit_inside(*tree_.root_, tree_.camera_transform().inverse() * at);
}

namespace {
bool hears(const Control& control) {
  return control.pointer() == Pointer::STOP ||
         (control.pointer() == Pointer::PASS && !control.press_mark().empty());
}
}  // namespace

Control* Input::hearer_at(Vec2 at) const {
  Control* found = control_at(at);
  while (found && !hears(*found)) found = control_around(*found);
  return found;
}

std::vector<Control*> Input::hearers() const {
  std::vector<Control*> found;
  list_inside(*tree_.root_, found);
  for (const Layer* layer : tree_.layers()) {
    if (layer->seen() && is_reachable(*layer)) list_inside(*layer, found);
  }
  return found;
}

void Input::list_inside(const Element& element, std::vector<Control*>& found) const {
  if (element.is(Kind::CONTROL)) {
    const auto& control = static_cast<const Control&>(element);
    if (hears(control)) found.push_back(const_cast<Control*>(&control));
  }
  const auto look = [&](const Element* child) {
    if (child->controls_ == 0 || child->is(Kind::LAYER)) return;
    if (child->visible_ && child->reachable_) list_inside(*child, found);
  };
  const auto& children = element.children_;
  if (std::ranges::is_sorted(children, {}, &Element::draw_order_)) {
    std::ranges::for_each(children, look);
  } else {
    std::vector<Element*> by_order = children;
    std::ranges::stable_sort(by_order, {}, &Element::draw_order_);
    std::ranges::for_each(by_order, look);
  }
}

void Input::to_controls(InputEvent& event) {
  const bool left = event.is_left();
  if (event.consumed) {
    // Somebody else takes this event; a control that holds the pointer must still learn of the end.
    if (!left || event.pressed || !held_) return;
    event.cancelled = true;
  }
  if (left && event.pressed) {
    Control* target = control_at(event.at);
    press_cancelled_ = false;
    held_ = target;
    climb(target, event);
    // A press on the field takes the keys away from a text field, one on a control does not.
    if (!event.consumed && focus_) set_focus(nullptr);
  } else if (left) {
    Control* target = held_.get();
    held_ = {};
    event.cancelled |= press_cancelled_;
    climb(target, event);
    hover(event.echo ? nullptr : control_at(event.at));
  } else if (event.is_motion()) {
    Control* target = held_.get();
    if (!target && !left_down_) {
      target = control_at(event.at);
      if (!event.echo) hover(target);
    }
    climb(target, event);
  } else {
    climb(control_at(event.at), event);
  }
}

// A control, then its parents as far as the filters pass.
void Input::climb(Control* control, InputEvent& event) {
  while (control && control->in_tree()) {
    const Weak<Control> self(control);
    const Pointer filter = control->pointer();
    Control* outer = control_around(*control);
    if (filter != Pointer::IGNORE && !control->is_paused()) {
      event.local = control->from_view(event.at);
      const bool taken = event.consumed;
      if (event.left_released() && !event.cancelled) tapped_ = control;
      control->input(event);
      if (self && control->in_tree()) {
        if (taken || !event.consumed) {
          control->on_input(event);
        } else if (event.left_released()) {
          control->cancel_press();  // a receiver has answered the release; nothing may stay pressed
        }
      }
      tapped_ = {};
      // Who freed or moved the control has answered the event.
      if (!self || !control->in_tree() || filter == Pointer::STOP) event.consumed = true;
      if (event.consumed) return;
    }
    control = outer;
  }
}

void Input::cancel_press() {
  press_cancelled_ = true;
  for (Control* control = held_.get(); control; control = control_around(*control)) {
    control->cancel_press();
    if (control->pointer() == Pointer::STOP) return;
  }
}

void Input::hover(Control* control) {
  Control* before = hovered_.get();
  if (before == control) return;
  hovered_ = control;
  if (before && before->in_tree()) before->on_hover(false);
  if (control) control->on_hover(true);
  device().show_pointer(control ? control->pointer_shape() : PointerShape::ARROW);
}

void Input::leave() {
  mouse_inside_ = false;
  hover(nullptr);
}

// What lies under a resting mouse changes with scrolling and with every rebuilt page.
void Input::follow_layout() {
  if (mouse_inside_ && !left_down_) hover(control_at(pointer_));
}

void Input::set_focus(Control* control) {
  const Weak<Control> before = focus_;
  if (before.get() == control) return;
  focus_ = control;
  if (before) {
    before->on_focus(false);
    if (before) before->focus_out();
  }
  if (control && focus_.get() == control) {
    control->on_focus(true);
    if (focus_.get() == control) control->focus_in();
  }
  focus_changed();
}

void Input::drop_hidden_focus() {
  if (focus_ && !focus_->seen()) set_focus(nullptr);
}

// Way and speed of the pointer. Several motions of one frame count together: the speed is the
// frame's.
void Input::measure_speed(InputEvent& event) {
  const FrameTime& time = tree_.time();
  event.step = event.at - pointer_;
  if (event.left_pressed()) {
    event.step = {};
    speed_ = frame_way_ = {};
  }
  pointer_ = event.at;
  mouse_inside_ = !event.echo;
  if (time.number != speed_frame_) {
    speed_frame_ = time.number;
    frame_way_ = {};
  }
  frame_way_ += event.step;
  const Vec2 now = frame_way_ / std::max(time.real, 1.0 / 240);
  if (event.is_motion()) speed_ = speed_ == Vec2{} ? now : (speed_ + now) / 2;
  event.speed = speed_;
}

}  // namespace kelbrin
