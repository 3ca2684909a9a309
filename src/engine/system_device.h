// The device that the window is on, as SDL knows it; in browsers the page.
#pragma once

#include "engine/app.h"
#include "engine/device.h"

struct SDL_Cursor;
struct SDL_Window;
struct _SDL_Haptic;

namespace kelbrin {

class App::SystemDevice : public Device {
 public:
  explicit SystemDevice(SDL_Window* window) : window_(window) {}

  Rect window() const override;
  Rect safe_area() const override;
  std::string clipboard() const override;
  void set_clipboard(std::string_view text) override;
  void open_address(std::string_view address) override;
  void vibrate(int milliseconds) override;
  bool has_screen_keyboard() const override;
  void show_keyboard(const KeyboardRequest& request) override;
#ifdef __EMSCRIPTEN__
  void renew_edited(const KeyboardRequest& request) override;
#endif
  void hide_keyboard() override;
  void show_pointer(PointerShape shape) override;

 private:
  SDL_Window* window_;
  // Pages need neither.
  [[maybe_unused]] SDL_Cursor* cursors_[3] = {};
  [[maybe_unused]] _SDL_Haptic* motor_ = nullptr;
};

}  // namespace kelbrin
