#include "shell/hud_badge.h"

#include <algorithm>

#include "engine/containers.h"
#include "engine/label.h"
#include "kit/ui_kit.h"

namespace kelbrin {

namespace {

constexpr std::string_view NAME = "Badge", PLACED = "badge_placed";
constexpr double DOT = 14, NUMBER = 22;

class HudBadge : public Plate {
 public:
  explicit HudBadge(bool with_number) {
    name(NAME)->pointer(Pointer::IGNORE)->laid_out(false);
    look(with_number ? "HudBadge" : "NoticeDot");
    if (!with_number) return;
    number_ = add<Label>()->look("HudBadge")->align(TextAlign::CENTRE)->fill({0, 0, 0, 1});
  }
  std::string_view kind() const override { return "HudBadge"; }
  bool has_number() const { return number_ != nullptr; }
  void show_number(int64_t count) {
    constexpr int64_t MOST = 99;
    number_->text(std::to_string(std::min(count, MOST)));
  }
  // On the corner of what the host's icon shows, or of the host itself.
  void place_on(const Control& host) {
    const double size = number_ ? NUMBER : DOT;
    const auto* button = host.is(Kind::BUTTON) ? static_cast<const Button*>(&host) : nullptr;
    if (button && button->icon()) {
      UiKit::place_at_icon(*button, this, size);
    } else {
      place({host.size().x - 0.65 * size, -0.35 * size, size, size});
    }
  }

 private:
  Label* number_ = nullptr;
};

}  // namespace

void show_badge(Control* host, int64_t count, bool with_number) {
  auto* badge = host->child<HudBadge>(NAME);
  if (count <= 0) {
    if (badge) badge->visible(false);
    return;
  }
  if (badge && badge->has_number() != with_number) {
    badge->free();
    badge = nullptr;
  }
  if (!badge) {
    badge = host->add<HudBadge>(with_number);
    badge->place_on(*host);
  }
  if (with_number) badge->show_number(count);
  badge->visible(true);
  if (host->has_mark(PLACED)) return;
  host->mark(PLACED, true);
  host->resized.connect(*host, [host] {
    if (auto* present = host->child<HudBadge>(NAME)) present->place_on(*host);
  });
}

}  // namespace kelbrin
