// Waiting for the finger, and keeping the text field.
#include "kit/refresh.h"

#include "engine/text_field.h"
#include "engine/tree.h"

namespace kelbrin {

void Refresh::ask() {
  if (std::exchange(asked_, true)) return;
  later([this] { run(); });
}

void Refresh::on_frame(double) {
  run();
}

void Refresh::run() {
  if (!asked_ || !in_tree()) return;
  Input& input = tree()->input();
  frame_steps(input.pointer_down());
  if (input.pointer_down()) return;
  asked_ = false;

  Element& page = *parent();
  const Weak<Control> focus = input.focus();
  const auto* edited = focus && focus->is_inside(page) ? focus->as<TextField>() : nullptr;
  if (!edited || !edited->has_name()) return rebuild_();
  const std::string name = edited->name(), text = edited->text();
  const int caret = edited->caret();

  const Weak<Refresh> self(this);
  rebuild_();
  if (!self || focus) return;
  if (auto* field = page.find<TextField>(name)) {
    field->text(text)->take_focus();
    field->set_caret(caret);
  }
}

}  // namespace kelbrin
