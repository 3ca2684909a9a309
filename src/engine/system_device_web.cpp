// The page is the device.
#include <SDL.h>
#include <emscripten.h>

#include "core/page.h"
#include "engine/system_device.h"

namespace kelbrin {

Rect App::SystemDevice::window() const {
  int w = 0, h = 0;
  SDL_GL_GetDrawableSize(window_, &w, &h);
  return {0, 0, double(w), double(h)};
}
Rect App::SystemDevice::safe_area() const {
  return window();
}

std::string App::SystemDevice::clipboard() const {
  return Device::clipboard();  // what comes from outside is pasted by the page
}
void App::SystemDevice::set_clipboard(std::string_view text) {
  Device::set_clipboard(text);
  page_copy(std::string(text).c_str());
}

void App::SystemDevice::open_address(std::string_view address) {
  SDL_OpenURL(std::string(address).c_str());
}
void App::SystemDevice::vibrate(int milliseconds) {
  page_vibrate(milliseconds);
}

bool App::SystemDevice::has_screen_keyboard() const {
  return page_has_keyboard();
}
void App::SystemDevice::show_keyboard(const KeyboardRequest& request) {
  page_show_keyboard(request.text.c_str(), int(request.kind), request.greatest_length);
}
void App::SystemDevice::hide_keyboard() {
  page_hide_keyboard();
}
void App::SystemDevice::show_pointer(PointerShape shape) {
  page_show_pointer(static_cast<int>(shape));
}

// The page's own text field has changed, or something was pasted.
extern "C" EMSCRIPTEN_KEEPALIVE void kelbrin_typed(const char* text, int whole) {
  Control* focus = Tree::running() ? Tree::current().input().focus() : nullptr;
  TextField* field = focus ? focus->as<TextField>() : nullptr;
  if (!field || field->read_only()) return;
  if (whole) field->select_all();
  field->insert(text);
}

}  // namespace kelbrin
