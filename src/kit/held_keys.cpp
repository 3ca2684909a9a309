#include "kit/held_keys.h"

#include "engine/tree.h"

namespace kelbrin {

// The release of a key goes to whichever window has the focus then.
void HeldKeys::on_enter() {
  tree()->noticed.connect(*this, [this](Notice notice) {
    if (notice == Notice::FOCUS_LOST || notice == Notice::PAUSED) held_.clear();
  });
}

Vec2 HeldKeys::way() const {
  const auto pull = [this](Key forth, Key forth_too, Key back, Key back_too) {
    return double(holds(forth) || holds(forth_too)) - double(holds(back) || holds(back_too));
  };
  return {pull(Key::D, Key::RIGHT, Key::A, Key::LEFT), pull(Key::S, Key::DOWN, Key::W, Key::UP)};
}

void HeldKeys::on_unhandled_input(InputEvent& event) {
  if (event.type != InputEvent::Type::KEY) return;
  if (!event.pressed) {
    held_.erase(event.key);
  } else if (!tree()->input().focus()) {
    held_.insert(event.key);
  }
}

}  // namespace kelbrin
