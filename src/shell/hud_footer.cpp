#include "shell/hud_footer.h"

#include <algorithm>

#include "core/text_id.h"
#include "game/catalogue/features.h"
#include "kit/popups.h"

namespace kelbrin {

namespace {

struct TabEntry {
  std::string_view screen, icon;
  MessageId caption;
};
constexpr TabEntry TABS[] = {
    {"screen.troops", "tab_troops", "Troops"_t},
    {"screen.heroes", "tab_heroes", "Heroes"_t},
    {"screen.tech", "tab_tech", "Vehicles"_t},
    {"screen.arena", "tab_arena", "Arena"_t},
    {"screen.conquest", "tab_conquest", "Conquest"_t},
    {"screen.alliance", "tab_alliance", "Alliance"_t},
};
constexpr double MOST_WIDTH = 900;  // of all tabs together

void set_icons(Button& button, std::string_view role) {
  const auto picture = [role](std::string_view state) {
    return Texture::load("ui/hud_icons_mono/" + std::string(role) + std::string(state) + ".png");
  };
  button.icons(picture(""), picture("_pressed"), picture("_disabled"));
}

}  // namespace

HudFooter::HudFooter() {
  look("FooterBar")->pointer(Pointer::STOP);
  room_ = add<Margins>();
  Row* row = room_->add<Row>()->gap(0);
  const auto add_tab = [row](std::string_view look) {
    Button* tab = row->add<Button>()->look(look)->expand_x()->least({0, HEIGHT - 2});
    return tab->icon_side(Button::Icon::ABOVE)->icon_fits()->clipped();
  };
  toggle_ = add_tab("FooterTabOn")->name("FieldToggle")->on_press([this] { toggle_pressed(); });
  show_world(false);
  for (const TabEntry& entry : TABS) {
    Button* tab = add_tab("FooterTab")->text(entry.caption);
    set_icons(*tab, entry.icon);
    tab->name(entry.screen)->visible(Features::screen(entry.screen));
    tab->on_press([this, screen = std::string(entry.screen)] { tab_pressed(screen); });
    tabs_.push_back({entry.screen, tab});
  }
  UiCover::add(this);
}

void HudFooter::fit(Vec2 view, const Edges& safe) {
  const double free = (view.x - safe.left - safe.right - MOST_WIDTH) / 2;
  const float side = static_cast<float>(std::max(free, 0.0));
  room_->margins({safe.left + side, 0, safe.right + side, 0});
}

void HudFooter::show_world(bool on) {
  toggle_->text(on ? "Base"_t : "World"_t);
  set_icons(*toggle_, on ? "field_base" : "field_world");
}

Button* HudFooter::tab(std::string_view screen) const {
  const auto found = std::ranges::find(tabs_, screen, &Tab::screen);
  return found == tabs_.end() ? nullptr : found->button;
}

}  // namespace kelbrin
