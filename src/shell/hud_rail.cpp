#include "shell/hud_rail.h"

#include <algorithm>

#include "core/message_id.h"
#include "game/catalogue/features.h"
#include "kit/dev_mode.h"
#include "kit/popups.h"
#include "shell/client.h"

namespace kelbrin {

namespace {

struct Entrance {
  PageName screen;
  std::string_view picture;
  MessageId caption;
};
constexpr Entrance ENTRANCES[] = {
    {HudRail::BATTLES, "ui/hud_icons_actions/lamp.png", "Alert"_t},
    {"screen.store", "ui/hud_icons_actions/offers.png", "Shop"_t},
    {"screen.events", "ui/hud_icons_actions/events.png", "Events"_t},
    {"screen.rewards", "ui/hud_icons/rewards.png", "Rewards"_t},
};

}  // namespace

RailButton::RailButton(Text caption, std::string_view picture) {
  constexpr double PICTURE = 64;
  constexpr float CAPTION = 26;
  look("RailButton")->least({SIDE, SIDE});
  picture_ = add<Picture>(Texture::load(picture), PICTURE);
  picture_->pin(TOP, {PICTURE, PICTURE}, {0, 1})->pointer(Pointer::IGNORE);
  add<Label>(std::move(caption))
      ->look("RailCaption")
      ->align(TextAlign::CENTRE)
      ->clipped()
      ->anchors({0, 1, 1, 1})
      ->offsets({0, -CAPTION, 0, 0});
}

HudRail::HudRail() {
  gap(14)->pointer(Pointer::IGNORE);
  for (const Entrance& row : ENTRANCES) {
    RailButton* button = add<RailButton>(row.caption, row.picture)->name(row.screen);
    button->visible(Features::screen(row.screen));
    button->on_press(row.screen, [this](const auto& screen) { pressed(screen); });
    UiCover::add(button);
    buttons_.push_back({row.screen, button});
  }
}

void HudRail::on_ready() {
  net().session.admin_changed.connect(this, &HudRail::show_developer_badge);
  show_developer_badge();
}

// Opens the developer sheet, for those who may use it.
void HudRail::show_developer_badge() {
  constexpr double HEIGHT = 48;
  const bool allowed = DevMode::sheet.allowed();
  if (allowed && !developer_) {
    developer_ = add<Button>()->name("Developer")->look("RailButton");
    developer_->icon(Texture::load("ui/hud_icons_actions/dev.png"))
        ->icon_side(Button::Icon::MIDDLE)
        ->icon_fits()
        ->least({RailButton::SIDE, HEIGHT});
    developer_->on_press([] { DevMode::sheet.toggle(); });
    UiCover::add(developer_);
  }
  if (developer_) developer_->visible(allowed);
}

RailButton* HudRail::button(std::string_view screen) const {
  const auto found = std::ranges::find(buttons_, screen, &Entry::screen);
  return found == buttons_.end() ? nullptr : found->button;
}

}  // namespace kelbrin
