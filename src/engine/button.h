// Buttons of all kinds. None takes the keyboard focus.
//
//   row->add<Button>("Train"_t)->look("ButtonSwitch")->on_press([this] { train(); });
#pragma once

#include "engine/control.h"

namespace kelbrin {

class Button : public Control {
 public:
  enum class Icon : uint8_t {
    LEFT,
    RIGHT,
    ABOVE,
    MIDDLE,
  };

  explicit Button(Text text = {});
  std::string_view kind() const override { return "Button"; }

  const Text& text() const { return text_; }
  Button* text(Text text);
  // A smaller second line: a price, a duration.
  const Text& note() const { return note_; }
  Button* note(Text note);
  const TextureRef& icon() const { return icon_; }
  Button* icon(TextureRef icon);
  Icon icon_side() const { return side_; }
  Button* icon_side(Icon side);
  // Scales the icon into the room beside the text instead of asking for its own size.
  Button* icon_fits(bool on = true);
  // Pictures for the states, shown as icon; a missing one leaves the present icon.
  Button* icons(TextureRef normal, TextureRef pressed, TextureRef disabled);
  Button* align(TextAlign align);
  Button* wrap(bool on = true);
  Button* clipped(bool on = true);  // cuts the text instead of asking for its width
  bool disabled() const { return disabled_; }
  Button* disabled(bool on);
  // A resting button keeps its look and hears nothing: its last press is still being answered.
  bool resting() const { return resting_; }
  Button* resting(bool on);

  // Shorter than connecting to `pressed`; lives as long as the button. See press.h for arguments.
  auto* on_press(this auto& self, auto... all) {
    self.set_press(Press(std::move(all)...));
    return &self;
  }
  PressMark press_mark() const override { return mark_; }
  void cancel_press() override;
  // Is it shown as held down?
  bool held_down() const { return down_ && inside_; }

  // Where the icon is drawn, by the same rules; empty without one.
  Rect icon_rect() const;
  // Of text and note together.
  double caption_width() const;

  Signal<> pressed;  // released inside after a press
  Signal<> down, up;

 protected:
  double measure_width() const override;
  double measure_height(double width) const override;
  void on_draw(Canvas& canvas) override;
  void on_input(InputEvent& event) override;
  void on_hover(bool on) override;
  void on_leave() override;
  // What a completed press does besides raising `pressed`.
  virtual void act() {}
  virtual bool shown_pressed() const { return held_down(); }
  // Room that the kind needs for signs of its own, left of everything else.
  virtual double sign_width() const { return 0; }

  enum class State : uint8_t { NORMAL, HOVER, PRESSED, HOVER_PRESSED, DISABLED };
  State state() const;
  const Box* state_box() const;
  Color state_color(const ItemName (&names)[5]) const;

 private:
  void set_press(Press press);
  TextLayout line(const Text& text, const TextStyle& style, double width) const;
  TextStyle note_style() const;
  double caption_height(double width) const;
  const Box* normal_box() const { return look_box("normal"); }
  bool stands_beside() const { return side_ != Icon::ABOVE && side_ != Icon::MIDDLE; }
  double icon_gap() const { return std::max(look_constant("h_separation", 4), 0); }
  const TextureRef& shown_icon() const;
  Vec2 icon_size_in(Vec2 area) const;

  Text text_, note_;
  PressMark mark_;
  TextureRef icon_, icons_[3];
  Icon side_ = Icon::LEFT;
  TextAlign align_ = TextAlign::CENTRE;
  bool icon_fits_ = false, wrap_ = false, clipped_ = false, disabled_ = false;
  bool resting_ = false, down_ = false, inside_ = false, hovered_ = false;
};

class ToggleButton;

// Of the buttons in a group exactly one is on, and pressing it again leaves it on.
class ButtonGroup {
 public:
  ToggleButton* on() const { return on_.get(); }

 private:
  friend class ToggleButton;
  Weak<ToggleButton> on_;
};

class ToggleButton : public Button {
 public:
  explicit ToggleButton(Text text = {}) : Button(std::move(text)) {}
  std::string_view kind() const override { return "ToggleButton"; }

  bool on() const { return on_; }
  // Raises `toggled` when it changes; `set_silently` does not.
  ToggleButton* on(bool on);
  void set_silently(bool on);
  ToggleButton* group(std::shared_ptr<ButtonGroup> group);

  Signal<bool> toggled;

 protected:
  void act() override;
  bool shown_pressed() const override { return on_ || held_down(); }

 private:
  void change(bool on, bool tell);
  bool on_ = false;
  std::shared_ptr<ButtonGroup> group_;
};

// A caption behind a small picture that shows the state; at least 48 high.
class CheckBox : public ToggleButton {
 public:
  explicit CheckBox(Text text = {});
  std::string_view kind() const override { return "CheckBox"; }

 protected:
  double sign_width() const override;
  void on_draw(Canvas& canvas) override;
};

// A text that can be pressed, as wide as it is; at least 48 high.
class Link : public Control {
 public:
  explicit Link(Text text = {});
  std::string_view kind() const override { return "Link"; }
  const Text& text() const { return text_; }
  Link* text(Text text);
  bool disabled() const { return disabled_; }
  Link* disabled(bool on);
  Link* on_press(auto... all) { return set_press(Press(std::move(all)...)), this; }
  PressMark press_mark() const override { return mark_; }
  void cancel_press() override;

  Signal<> pressed;

 protected:
  double measure_width() const override;
  double measure_height(double width) const override;
  void on_draw(Canvas& canvas) override;
  void on_input(InputEvent& event) override;

 private:
  void set_press(Press press);
  Text text_;
  PressMark mark_;
  bool down_ = false, disabled_ = false;
};

}  // namespace kelbrin
