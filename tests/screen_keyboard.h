// A phone whose on-screen keyboard is up while a field is edited. In place as long as it lives.
#pragma once

#include "engine/device.h"

namespace kelbrin {

class ScreenKeyboard : public Device {
 public:
  // In screen pixels.
  ScreenKeyboard(double screen_height, double keyboard_height)
      : screen_(screen_height), keyboard_(keyboard_height), before_(replace_device(this)) {}
  ~ScreenKeyboard() override { replace_device(before_); }
  ScreenKeyboard(const ScreenKeyboard&) = delete;

  double screen_height() const override { return screen_; }
  bool has_screen_keyboard() const override { return true; }
  void show_keyboard(const KeyboardRequest&) override { up_ = true; }
  void hide_keyboard() override { up_ = false; }
  double keyboard_height() const override { return up_ ? keyboard_ : 0; }

 private:
  double screen_, keyboard_;
  bool up_ = false;
  Device* before_;
};

}  // namespace kelbrin
