// A text field of one line. Lengths and carets count characters.
#pragma once

#include "engine/control.h"

namespace kelbrin {

// What the on-screen keyboard offers.
enum class KeyboardKind : uint8_t { TEXT, NUMBER, MAIL, PASSWORD };

class TextField : public Control {
 public:
  explicit TextField(std::string text = {});
  std::string_view kind() const override { return "TextField"; }
  // It takes the keys.
  PressMark press_mark() const override {
    return PressMark([] {}, has_name() ? name() : "");
  }

  const std::string& text() const { return text_; }
  // Puts the caret to the end and raises nothing.
  TextField* text(std::string text);
  const Text& placeholder() const { return placeholder_; }
  TextField* placeholder(Text text);
  int greatest_length() const { return greatest_length_; }
  TextField* greatest_length(int characters);  // 0: no limit
  bool masked() const { return masked_; }
  TextField* masked(bool on);
  bool read_only() const { return read_only_; }
  TextField* read_only(bool on);
  KeyboardKind keyboard() const { return keyboard_; }
  TextField* keyboard(KeyboardKind kind);
  // Off: somebody else shows and hides the on-screen keyboard for this field.
  bool own_keyboard() const { return own_keyboard_; }
  TextField* own_keyboard(bool on);

  int caret() const { return caret_; }
  void set_caret(int character);
  bool has_selection() const { return caret_ != anchor_; }
  int selection_begin() const { return std::min(caret_, anchor_); }
  int selection_end() const { return std::max(caret_, anchor_); }
  void select(int from, int to);
  void select_all();
  std::string selected_text() const;
  // Replaces the selection, as if it were typed.
  void insert(std::string_view text);
  bool is_edited() const { return has_focus(); }

  Signal<const std::string&> text_changed;  // by the player
  Signal<const std::string&> submitted;     // Enter
  Signal<> editing_began, editing_ended;

 protected:
  double measure_width() const override;
  double measure_height(double width) const override;
  void on_enter() override;
  void on_draw(Canvas& canvas) override;
  void on_input(InputEvent& event) override;
  void on_focus(bool on) override;
  void on_frame(double seconds) override;
  void on_resized() override;
  void on_look_changed() override;

 private:
  void on_key(InputEvent& event);
  void show_keyboard();
  std::string shown() const;
  const Box* state_box() const;
  Rect text_rect() const;
  int caret_at(double x) const;
  void move_caret(int to, bool selecting);
  void replace(int from, int to, std::string_view text);
  void keep_caret_in_view();
  void draw_line(Canvas& canvas) const;

  Control* line_;  // text, selection and caret: cut off where the box has its margins
  std::string text_;
  Text placeholder_;
  int greatest_length_ = 0, caret_ = 0, anchor_ = 0;
  bool masked_ = false, read_only_ = false, own_keyboard_ = true, selecting_ = false,
       tapping_ = false;
  KeyboardKind keyboard_ = KeyboardKind::TEXT;
  double shift_ = 0, blink_ = 0;
};

}  // namespace kelbrin
