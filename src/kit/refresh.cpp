// Waiting for the finger, and keeping the text field.
#include "kit/refresh.h"

#include <algorithm>

#include "engine/device.h"
#include "engine/text_field.h"
#include "engine/tree.h"
#include "kit/deed_rest.h"

namespace kelbrin {

void Refresh::ask() {
  if (std::exchange(asked_, true)) return;
  later([this] { run(); });
}

void Refresh::on_frame(double) {
  run();
}

void Refresh::run() {
  if (!asked_ || stopped_ || !in_tree()) return;
  Input& input = tree()->input();
  const bool busy = input.pointer_down() || DeedRest::any_below(*parent());
  frame_steps(busy);
  if (busy) return;
  asked_ = false;
  input.surprise();

  Element& page = *parent();
  const Weak<Control> focus = input.focus();
  auto* edited = focus && focus->is_inside(page) ? focus->as<TextField>() : nullptr;
  if (!edited) return rebuild_();
  const std::string name = edited->has_name() ? edited->name() : std::string(),
                    text = edited->text();
  const int from = edited->selection_begin(), to = edited->selection_end();
  const auto present = page.all_below<TextField>();
  const size_t place = std::ranges::find(present, edited) - present.begin();
  // An on-screen keyboard stays up for the field that comes next.
  const bool own_keyboard = edited->own_keyboard();
  edited->own_keyboard(false);

  const Weak<Refresh> self(this);
  rebuild_();
  if (focus) {
    edited->own_keyboard(own_keyboard);
    return;
  }
  TextField* next = nullptr;
  if (self && !input.focus()) {
    const auto fields = page.all_below<TextField>();
    if (!name.empty()) {
      next = page.find<TextField>(name);
    } else if (place < fields.size()) {
      next = fields[place];
    }
  }
  if (next) {
    if (device().has_screen_keyboard()) next->arrange_now();  // it asks where the field lies
    next->text(text)->select(from, to);
    next->take_focus();
  } else if (own_keyboard && !input.focus() && device().has_screen_keyboard()) {
    device().hide_keyboard();
  }
}

}  // namespace kelbrin
