#include "shell/hud_footer.h"

#include <algorithm>

#include "core/message_id.h"
#include "game/catalogue/features.h"
#include "kit/popups.h"
#include "shell/hud_layout.h"

namespace kelbrin {

namespace {

struct TabEntry {
  PageName screen;
  std::string_view icon;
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
constexpr float TOGGLE_SHARE = 1.25f;  // of a tab's width

void set_icons(Button& button, std::string_view role) {
  const auto picture = [role](std::string_view state) {
    return Texture::load("ui/hud_icons_mono/" + std::string(role) + std::string(state) + ".png");
  };
  button.icon(picture(""))->icons(picture(""), picture("_pressed"), picture("_disabled"));
}

}  // namespace

HudFooter::HudFooter() {
  look("FooterBar")->pointer(Pointer::STOP);
  room_ = add<Control>()->pointer(Pointer::IGNORE);
  Row* row = room_->add<Row>()->gap(0);
  const auto tab = [](std::string_view look) {
    auto made = std::make_unique<Button>();
    made->look(look)->icon_side(Button::Icon::ABOVE)->icon_fits()->clipped();
    return made;
  };
  int shown = 0;
  for (const TabEntry& entry : TABS) {
    Button* button = row->add(tab("FooterTab"))->text(entry.caption)->expand_x();
    set_icons(*button, entry.icon);
    button->name(entry.screen)->visible(Features::screen(entry.screen));
    button->on_press(entry.screen, [this](const auto& screen) { tab_pressed(screen); });
    tabs_.push_back({entry.screen, button});
    shown += Features::screen(entry.screen);
  }
  // It stands out of the bar.
  const float share = TOGGLE_SHARE / (TOGGLE_SHARE + static_cast<float>(shown));
  row->anchors({share, 0, 1, 1});
  toggle_ = room_->add(tab("FooterToggle"))->name("FieldToggle");
  toggle_->anchors({0, 0, share, 1})->offsets({8, -16, -8, -10});
  toggle_->on_press([this] { toggle_pressed(); });
  show_world(false);
  UiCover::add(this);
  UiCover::add(toggle_);
}

void HudFooter::fit(Vec2 view, const Edges& safe) {
  const Rect room = hud_room(HudPart::FOOTER, view, safe);
  place(room);
  const bool wide = room.x > 0;  // the quest strip stands beside it
  look(wide ? "FooterBarWide" : "FooterBar");
  room_->fill({wide ? 0 : safe.left, 2, safe.right, 0});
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
