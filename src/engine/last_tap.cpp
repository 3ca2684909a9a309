#include "engine/last_tap.h"

#include "engine/button.h"
#include "engine/label.h"

namespace kelbrin {

namespace {
std::string_view first_text(const Element& element) {
  if (element.is(Kind::LABEL)) return static_cast<const Label&>(element).text().shown();
  std::string_view found;
  for (const Element* child : element.children()) {
    found = first_text(*child);
    if (!found.empty()) break;
  }
  return found;
}
}  // namespace

// A frame that hangs shows nothing new: what was tapped meanwhile still belongs to the last tap.
void LastTap::pass_time(double seconds) {
  constexpr double LONGEST_FRAME = 0.1;
  age_ += std::min(seconds, LONGEST_FRAME);
}

bool LastTap::is_stray(Vec2 press) const {
  return age_ < SECONDS && is_near(press) && (renewed_ || !is_still_there());
}

void LastTap::begin(Vec2 at) {
  at_ = at;
  aim_ = aim_at(at);
  renewed_ = false;
}

// What ends elsewhere was a drag.
void LastTap::end(Vec2 at, bool cancelled) {
  age_ = !cancelled && is_near(at) ? 0 : SECONDS;
}

void LastTap::answer(Vec2 at) {
  if (is_near(at)) age_ = 0;
}

void LastTap::renew(Vec2 at) {
  answer(at);
  renewed_ |= is_near(at);
}

LastTap::Aim LastTap::aim_at(Vec2 at) const {
  Control* control = input_.control_at(at);
  if (!control) return {};
  Aim aim{control, control->view_rect(), {}};
  if (const auto* button = control->as<Button>()) aim.caption = button->text().shown();
  if (aim.caption.empty()) aim.caption = first_text(*control);
  return aim;
}

bool LastTap::is_still_there() const {
  const Aim now = aim_at(at_);
  if (now.control.serial() == aim_.control.serial()) return true;
  // Only what is gone has a twin: an equal button over it is another one.
  const bool rebuilt = aim_.control.serial() != 0 && !aim_.control && now.control;
  return rebuilt && now.caption == aim_.caption &&
         now.place.position().distance(aim_.place.position()) < 1 &&
         now.place.size().distance(aim_.place.size()) < 1;
}

}  // namespace kelbrin
