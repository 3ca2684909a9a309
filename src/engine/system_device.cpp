/*
 * Answers the engine's questions about window, clipboard, keyboard, vibration and pointer through
 * SDL. What is costly to get, the cursors and the vibration motor, is made at its first use and
 * kept in the object for later calls.
 */
#include "engine/system_device.h"

#include <SDL.h>

#include "core/build_facts.h"

namespace kelbrin {

Rect App::SystemDevice::window() const {
  int x = 0, y = 0, w = 0, h = 0;
  SDL_GetWindowPosition(window_, &x, &y);
  // The size in pixels, which can be more than the window's points on dense screens.
  SDL_GL_GetDrawableSize(window_, &w, &h);
  return {double(x), double(y), double(w), double(h)};
}

Rect App::SystemDevice::safe_area() const {
  // A desktop reports the screen less its bars, which says nothing about the window.
  if constexpr (DESKTOP_BUILD) return window();
  SDL_Rect area;
  // Without an answer the whole window counts as usable.
  if (SDL_GetDisplayUsableBounds(SDL_GetWindowDisplayIndex(window_), &area) != 0) return window();
  return {double(area.x), double(area.y), double(area.w), double(area.h)};
}

std::string App::SystemDevice::clipboard() const {
  char* text = SDL_GetClipboardText();
  // Copied first, as SDL's text has to be freed here.
  const std::string copy = text ? text : "";
  SDL_free(text);
  // When the system has no text, the one from Device is taken; set_clipboard() hands each text to
  // both.
  return copy.empty() ? Device::clipboard() : copy;
}

void App::SystemDevice::set_clipboard(std::string_view text) {
  Device::set_clipboard(text);
  // SDL wants a terminated text, which a view need not be.
  SDL_SetClipboardText(std::string(text).c_str());
}

void App::SystemDevice::open_address(std::string_view address) {
  SDL_OpenURL(std::string(address).c_str());
}

void App::SystemDevice::vibrate(int milliseconds) {
  // Only a phone shakes as a whole; on desktops this would be some gamepad.
  if (!ANDROID_BUILD) return;
  // Tried again at each call until a motor has been opened.
  if (!motor_ && SDL_InitSubSystem(SDL_INIT_HAPTIC) == 0) {
    motor_ = SDL_HapticOpen(0);
    if (motor_) SDL_HapticRumbleInit(motor_);
  }
  if (motor_) SDL_HapticRumblePlay(motor_, 1, static_cast<uint32_t>(milliseconds));
}

bool App::SystemDevice::has_screen_keyboard() const {
  return SDL_HasScreenKeyboardSupport() == SDL_TRUE;
}

void App::SystemDevice::show_keyboard(const KeyboardRequest& request) {
  int points = 0;
  SDL_GetWindowSize(window_, &points, nullptr);
  // Points of the window for one unit of the view, as SDL wants the field in points: with 1200
  // points for a view 600 wide it is 2, and a field at 50 is reported at 100.
  const double unit = points / Tree::current().view_size().x;
  const SDL_Rect field{int(request.field.x * unit), int(request.field.y * unit),
                       int(request.field.w * unit), int(request.field.h * unit)};
  SDL_SetTextInputRect(&field);
  SDL_StartTextInput();
}

void App::SystemDevice::hide_keyboard() {
  SDL_StopTextInput();
}

void App::SystemDevice::show_pointer(PointerShape shape) {
  // In the order of PointerShape, whose values are the index here and in cursors_.
  static constexpr SDL_SystemCursor CURSORS[] = {SDL_SYSTEM_CURSOR_ARROW, SDL_SYSTEM_CURSOR_HAND,
                                                 SDL_SYSTEM_CURSOR_IBEAM};
  SDL_Cursor*& cursor = cursors_[static_cast<int>(shape)];
  if (!cursor) cursor = SDL_CreateSystemCursor(CURSORS[static_cast<int>(shape)]);
  if (cursor) SDL_SetCursor(cursor);
}

}  // namespace kelbrin
