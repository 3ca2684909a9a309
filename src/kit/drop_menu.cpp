#include "kit/drop_menu.h"

#include "kit/popups.h"
#include "kit/ui_kit.h"

namespace kelbrin {

namespace {
constexpr double WIDTH = 260;
}

DropMenu::DropMenu(std::vector<Control*> openers) : openers_(std::move(openers)) {
  look("DropPanel")->pointer(Pointer::STOP)->laid_out(false)->visible(false);
  entries_ = add<Column>()->gap(UiKit::GAP_TIGHT);
}

void DropMenu::on_ready() {
  TapOutside::attach(this, [this] { close(); }, openers_);
  UiBack::add(this, [this] { close(); });
}

void DropMenu::toggle(Control& opener, const std::vector<Entry>& entries) {
  const bool again = is_open() && opener_.get() == &opener;
  close();
  if (again || entries.empty()) return;
  opener_ = &opener;
  entries_->clear();
  acts_.clear();
  for (const Entry& entry : entries) {
    entries_->add(UiKit::button(entry.text, UiKit::DARK, {WIDTH, UiKit::CONTROL_H}, 22))
        ->disabled(entry.disabled)
        ->on_press(acts_.size(), entry.text.shown(),
                   [this](const auto& place, const auto& /*text*/) { act(place); });
    acts_.push_back(entry.act);
  }
  const auto& page = static_cast<const Control&>(*parent());
  const Rect at = opener.transform_to(page).bounds(opener.own_rect());
  const Vec2 room = page.size();
  const double right = at.x + at.w - room.x;
  if (at.centre().y < room.y / 2) {
    pin(TOP_RIGHT, {}, {right, at.y + at.h + UiKit::GAP_TIGHT});
  } else {
    pin(BOTTOM_RIGHT, {}, {right, at.y - UiKit::GAP_TIGHT - room.y});
  }
  visible(true);
}

void DropMenu::act(size_t entry) {
  const std::function<void()> act = acts_[entry];
  close();
  act();
}

}  // namespace kelbrin
