// The shared keyboard of a form.
#include "kit/keyboard_chain.h"

#include <algorithm>

#include "engine/device.h"

namespace kelbrin {

KeyboardChain* KeyboardChain::attach(Element* host, const std::vector<TextField*>& fields) {
  return host->add(std::unique_ptr<KeyboardChain>(new KeyboardChain(fields)));
}

KeyboardChain::KeyboardChain(const std::vector<TextField*>& fields)
    : fields_(fields.begin(), fields.end()) {
  for (TextField* field : fields) {
    field->own_keyboard(false);
    field->editing_began.connect(*this, [this, field] { begin(*field); });
    field->editing_ended.connect(*this, [this] { later([this] { hide_unless_edited(); }); });
    // A tap into the field brings the keyboard back after the player has put it away.
    field->input.connect(*this, [this, field = Weak<TextField>(field)](InputEvent& event) {
      if (!event.left_released() || event.cancelled) return;
      later([this, field] {
        if (field && field->is_edited()) show(*field.get());
      });
    });
  }
}

// Some systems change the kind of a keyboard that is already open only at the second request.
void KeyboardChain::begin(TextField& field) {
  const bool other_kind = static_cast<int>(field.keyboard()) != shown_kind_;
  show(field);
  if (other_kind) show(field);
}

void KeyboardChain::show(TextField& field) {
  if (!device().has_screen_keyboard()) return;
  device().show_keyboard(Device::KeyboardRequest(field));
  open_ = true;
  shown_kind_ = static_cast<int>(field.keyboard());
  shown(&field);
}

void KeyboardChain::hide_unless_edited() {
  const bool edited = std::ranges::any_of(
      fields_, [](const Weak<TextField>& field) { return field && field->is_edited(); });
  if (!open_ || edited) return;
  open_ = false;
  device().hide_keyboard();
}

void KeyboardChain::on_leave() {
  if (std::exchange(open_, false)) device().hide_keyboard();
}

}  // namespace kelbrin
