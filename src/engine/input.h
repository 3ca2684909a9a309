// Input events and their way through the tree. Each event runs to its end before the next one:
//
//   early pass        elements that asked for it, last and deepest first
//   controls          the topmost one under the pointer, then its parents as far as filters pass
//   unhandled pass    what nobody consumed, in the same order as the early pass
//
// A finger shows as touch and, while it has the pointer role, as left button too; the copy is
// marked `echo`, and consuming either form consumes both. Controls hear the pointer form only.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "core/geometry.h"
#include "core/owner.h"
#include "core/signal.h"
#include "engine/last_tap.h"
#include "engine/surprises.h"

namespace kelbrin {

class Control;
class Element;
class TextField;
class Tree;

enum class PointerButton : uint8_t { NONE, LEFT, RIGHT, MIDDLE, WHEEL_UP, WHEEL_DOWN };

// clang-format off
// Physical keys, by their places on a US keyboard. The numbers are those of the USB tables.
enum class Key : uint16_t {
  NONE = 0,
  A = 4, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
  DIGIT_1 = 30, DIGIT_2, DIGIT_3, DIGIT_4, DIGIT_5, DIGIT_6, DIGIT_7, DIGIT_8, DIGIT_9, DIGIT_0,
  ENTER = 40, ESCAPE, BACKSPACE, TAB, SPACE, MINUS, EQUALS, LEFT_BRACKET, RIGHT_BRACKET,
  COMMA = 54, POINT, SLASH,
  F1 = 58, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
  INSERT = 73, HOME, PAGE_UP, DELETE, END, PAGE_DOWN, RIGHT, LEFT, DOWN, UP,
  PAD_ENTER = 88,
  LEFT_CTRL = 224, LEFT_SHIFT, LEFT_ALT, LEFT_META, RIGHT_CTRL, RIGHT_SHIFT, RIGHT_ALT, RIGHT_META,
  BACK = 270,
};
// clang-format on

struct InputEvent {
  enum class Type : uint8_t {
    BUTTON,   // button, pressed; a wheel notch is a press without release
    MOTION,   // step, speed
    TOUCH,    // finger, pressed
    DRAG,     // finger, step
    MAGNIFY,  // factor
    KEY,      // key, pressed, repeat, ctrl, shift, alt
    TEXT,     // text typed
    CANCEL,   // the system takes all pointers away; shows as cancelled releases
  };
  Type type = Type::MOTION;
  Vec2 at;     // in view units
  Vec2 local;  // the same in the coordinates of the control that gets it
  Vec2 step;   // since the pointer's last event
  Vec2 speed;  // view units a second
  PointerButton button = PointerButton::NONE;
  Key key = Key::NONE;
  int finger = -1;
  bool pressed = false;
  // The system took the pointer away: ends drags, but is no tap, press or shot.
  bool cancelled = false;
  bool echo = false;  // made from another kind of pointer
  bool repeat = false, ctrl = false, shift = false, alt = false;
  double factor = 1;
  std::string text = {};

  bool left_pressed() const { return is_left() && pressed; }
  bool left_released() const { return is_left() && !pressed; }
  bool is_left() const { return type == Type::BUTTON && button == PointerButton::LEFT; }
  bool is_motion() const { return type == Type::MOTION; }
  bool is_wheel() const { return type == Type::BUTTON && button >= PointerButton::WHEEL_UP; }
  bool key_pressed(Key which) const { return type == Type::KEY && pressed && key == which; }
  // Escape, except on Android, where the back request stands for it.
  bool is_cancel_key() const;

  void consume() { consumed = true; }
  bool consumed = false;
};

class Input {
 public:
  explicit Input(Tree& tree) : tree_(tree) {}

  // The one entry for the system, tests and screenshot runs. Events wait for the frame's input
  // step.
  void post(InputEvent event) { waiting_.push_back(std::move(event)); }
  void button(Vec2 at, bool pressed, PointerButton button = PointerButton::LEFT);
  void motion(Vec2 at);
  void wheel(Vec2 at, int notches);  // above 0: up
  void touch(int finger, Vec2 at, bool pressed);
  void drag(int finger, Vec2 at);
  void key(Key key, bool pressed = true);
  void type(std::string_view text);

  // The deepest control under a point of the view that does not ignore the pointer.
  Control* control_at(Vec2 at) const;
  // The one that answers a press there: it does something, or keeps it from what lies below.
  Control* hearer_at(Vec2 at) const;
  // All that could be that at some place; what lies above comes later.
  std::vector<Control*> hearers() const;
  // The control that keeps the pointer until its release.
  Control* held() const { return held_.get(); }
  // The control under the mouse.
  Control* hovered() const { return hovered_.get(); }
  // The mouse has left the window.
  void leave();
  // Takes the running press away from its control: it ends without a tap.
  void cancel_press();
  // Every held pointer gets a cancelled release: pause, loss of focus.
  void cancel_all();

  // The control that is answering a tap right now; null outside of that.
  Control* tapped() const { return tapped_.get(); }
  // Has the player tapped or pressed a key in this very frame?
  bool acts_now() const;
  // What was tapped there has an effect only now: who goes on tapping still means the same thing.
  void answer(Vec2 at) { last_tap_.answer(at); }
  // What lies there means something else from now on, though it may look the same: the next reward,
  // the next purchase, a building whose menu is open. Who goes on tapping there has not seen that.
  void renew(Vec2 at) { last_tap_.renew(at); }
  void renew() { renew(pointer_); }
  // What is shown is about to change by itself: a finger on its way still means what is there now.
  void surprise() { surprises_.expect(last_tap_.is_fresh()); }
  // A button goes from there by itself, and players are about to press it.
  void goes(const Rect& place) { surprises_.expect_press(place); }
  // What has its buttons there closes: by itself, unless the player acts now.
  void closes(const Rect& buttons);
  // Does a "Back" by key or from the device come just after that? It was meant for what has gone;
  // the next one is not.
  bool back_is_late() { return surprises_.forget_gone(); }
  // The player moves what is shown, and sees it coming.
  void no_surprise() { surprises_.forget(); }

  // Is a button or finger down? Lists that a refresh would free wait until it is not.
  bool pointer_down() const { return left_down_ || !fingers_.empty(); }
  Vec2 pointer() const { return pointer_; }
  struct Finger {
    int number;
    Vec2 at;
    bool swallowed = false;  // by a control, though another finger is the pointer
  };
  // In the order of pressing.
  const std::vector<Finger>& fingers() const { return fingers_; }
  // Has the mouse act as finger 0 too, for parts that read touches.
  void mouse_touches(bool on) { mouse_touches_ = on; }

  // The text field that gets the keys; null when none does.
  Control* focus() const { return focus_.get(); }
  void set_focus(Control* control);
  Signal<> focus_changed;

 private:
  friend class Element;
  friend class Tree;
  void drop_hidden_focus();
  void deliver_waiting();
  void deliver(InputEvent& event);
  bool holds_back(const InputEvent& event);
  void deliver_touch(InputEvent& event);
  void deliver_mouse(InputEvent& event);
  void deliver_key(InputEvent& event);
  void focus_neighbour(bool backwards);
  void take_all_away();
  void early(InputEvent& event);
  void unhandled(InputEvent& event);
  void to_controls(InputEvent& event);
  void climb(Control* control, InputEvent& event);
  Control* hit(const Element& element, Vec2 outer) const;
  Control* hit_inside(const Element& element, Vec2 point) const;
  void list_inside(const Element& element, std::vector<Control*>& found) const;
  void hover(Control* control);
  void follow_layout();
  void measure_speed(InputEvent& event);

  Tree& tree_;
  std::vector<InputEvent> waiting_, running_;
  Weak<Control> held_, hovered_, focus_, tapped_;
  LastTap last_tap_{*this};
  Surprises surprises_{*this};
  std::vector<InputEvent> strays_;  // presses that belong to the last tap, one a pointer
  std::vector<Finger> fingers_;
  int role_ = -1;  // the finger that acts as pointer
  bool left_down_ = false, mouse_touches_ = false, press_cancelled_ = false;
  bool mouse_inside_ = false;
  Vec2 pointer_, speed_, frame_way_;
  uint64_t speed_frame_ = 0, key_frame_ = ~uint64_t();
};

}  // namespace kelbrin
