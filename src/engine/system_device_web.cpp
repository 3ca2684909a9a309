// The page is the device.
#include <SDL.h>
#include <emscripten.h>

#include "core/browser_page.h"
#include "engine/system_device.h"

namespace kelbrin {

Rect App::SystemDevice::window() const {
  int w = 0, h = 0;
  SDL_GL_GetDrawableSize(window_, &w, &h);
  return {0, 0, double(w), double(h)};
}
Rect App::SystemDevice::safe_area() const {
  float taken[4];  // left, top, right, bottom, in shares of the page
  page_taken_edges(taken);
  const Rect whole = window();
  return {whole.w * taken[0], whole.h * taken[1], whole.w * (1 - taken[0] - taken[2]),
          whole.h * (1 - taken[1] - taken[3])};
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
  page_show_keyboard(int(request.kind), request.greatest_length);
  renew_edited(request);
}
void App::SystemDevice::renew_edited(const KeyboardRequest& request) {
  page_set_edited(request.text.c_str(), request.selection_begin, request.selection_end);
}
void App::SystemDevice::hide_keyboard() {
  page_hide_keyboard();
}
void App::SystemDevice::show_pointer(PointerShape shape) {
  page_show_pointer(static_cast<int>(shape));
}

namespace {
TextField* edited_field() {
  Control* focus = Tree::running() ? Tree::current().input().focus() : nullptr;
  return focus ? focus->as<TextField>() : nullptr;
}
}  // namespace

extern "C" {

// Two fingers on a touchpad, at a point in shares of the page.
EMSCRIPTEN_KEEPALIVE void kelbrin_magnify(double x, double y, double factor) {
  if (!Tree::running()) return;
  Tree& tree = Tree::current();
  tree.input().post(
      {.type = InputEvent::Type::MAGNIFY, .at = Vec2{x, y} * tree.view_size(), .factor = factor});
}

EMSCRIPTEN_KEEPALIVE void kelbrin_pasted(const char* text) {
  if (TextField* field = edited_field()) field->insert(text);
}

// What the on-screen keyboard has made of the text.
EMSCRIPTEN_KEEPALIVE void kelbrin_edited(const char* text, int from, int to) {
  const Weak<TextField> field(edited_field());
  if (!field) return;
  if (field->text() != text) {
    field->select_all();
    field->insert(text);
  }
  if (field) field->select(from, to);
}

// The page has taken the keyboard: held keys end here.
EMSCRIPTEN_KEEPALIVE void kelbrin_keys_gone() {
  SDL_ResetKeyboard();
}

// Does the player write at this point, in shares of the page? Then the page's own field takes part,
// as it does under an on-screen keyboard: the browser's menu can cut, copy and paste there.
EMSCRIPTEN_KEEPALIVE int kelbrin_writes_at(double x, double y) {
  if (!Tree::running()) return 0;
  Tree& tree = Tree::current();
  Control* there = tree.input().control_at(Vec2{x, y} * tree.view_size());
  TextField* field = there ? there->as<TextField>() : nullptr;
  if (!field) return 0;
  field->take_focus();
  device().show_keyboard(Device::KeyboardRequest(*field));
  tree.input().focus_changed.once(tree.root(), [&tree] {
    if (!tree.input().focus()) page_hide_keyboard();
  });
  return 1;
}

// The player has put the on-screen keyboard away.
EMSCRIPTEN_KEEPALIVE void kelbrin_keyboard_gone() {
  if (TextField* field = edited_field()) field->drop_focus();
}
}

}  // namespace kelbrin
