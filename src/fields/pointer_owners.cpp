#include "fields/pointer_owners.h"

#include <algorithm>

namespace kelbrin {

bool PointerOwners::claim(int pointer, std::string_view owner) {
  const std::string_view holder = owner_of(pointer);
  if (holder != NOBODY && holder != FREE && holder != owner) return false;
  owners_[pointer] = owner;
  return true;
}

std::string_view PointerOwners::owner_of(int pointer) const {
  const auto found = owners_.find(pointer);
  return found == owners_.end() ? NOBODY : std::string_view(found->second);
}

bool PointerOwners::held_by(std::string_view owner) const {
  return std::ranges::any_of(owners_, [&](const auto& entry) { return entry.second == owner; });
}

std::string PointerOwners::line() const {
  std::string text;
  for (const auto& [pointer, owner] : owners_) {
    if (!text.empty()) text += " · ";
    text += (pointer == MOUSE ? "mouse" : std::to_string(pointer)) + "=" + owner;
  }
  return text.empty() ? "no" : text;
}

void PointerOwners::on_early_input(InputEvent& event) {
  if (event.type != InputEvent::Type::TOUCH || echo(event)) return;
  if (!event.pressed) return release(event.finger);
  if (!touch_seen_) release(MOUSE);
  touch_seen_ = true;
  owners_.try_emplace(event.finger, FREE);
}

}  // namespace kelbrin
