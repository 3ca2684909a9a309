#include "engine/sight.h"

#include <ranges>

#include "engine/control.h"

namespace kelbrin {

void Sight::take(const Input& input) {
  things_.clear();
  for (Control* one : input.hearers()) {
    const Rect place = one->shown_rect();
    if (!place.empty()) things_.push_back({one, place, one->press_mark(), one->kind()});
  }
}

Sight::Found Sight::find(const Input& input, Vec2 press) const {
  const Control* now = input.hearer_at(press);
  auto there = things_ | std::views::reverse |
               std::views::filter([press](const Thing& one) { return one.place.contains(press); });
  const auto top = there.begin();
  if (top == there.end()) return now ? Found::NOT : Found::ON_TOP;
  if (!now) return Found::COVERED;  // the field lies below everything
  const PressMark mark = now->press_mark();
  const auto same = [&](const Thing& one) { return one.is(*now, mark, press); };
  if (same(*top)) return Found::ON_TOP;
  return std::ranges::any_of(there, same) ? Found::COVERED : Found::NOT;
}

// Only what is gone from there has a twin: an equal button over it is another one. Without a mark
// it is nothing but ground, which may have been rebuilt, too.
bool Sight::Thing::is(const Control& now, const PressMark& now_mark, Vec2 press) const {
  if (mark != now_mark) return false;
  if (control.serial() == now.serial()) return true;
  if (!control) return !mark.empty() || kind == now.kind();
  return !mark.empty() && control->seen() && !control->shown_rect().contains(press);
}

}  // namespace kelbrin
