// The pages that the HUD can open, by screen id.
#pragma once

#include <string_view>

#include "core/message_id.h"

namespace kelbrin {

struct HudScreen {
  std::string_view id;
  MessageId title;
  std::string_view scene;  // empty: there is no page behind the title
};

inline constexpr HudScreen HUD_SCREENS[] = {
    {"screen.troops", "Troops"_t, "screens/troops"},
    {"screen.heroes", "Heroes"_t, "screens/heroes"},
    {"screen.tech", "Vehicles"_t, "screens/tech"},
    {"screen.arena", "Arena"_t, "screens/arena"},
    {"screen.conquest", "Conquest"_t, "screens/conquest"},
    {"screen.inventory", "Backpack"_t, "screens/inventory"},
    {"screen.alliance", "Alliance"_t, "screens/alliance"},
    {"screen.store", "Shop"_t, "screens/store"},
    {"screen.chat", "Chat"_t, "screens/chat"},
    {"screen.menu", "Menu"_t, ""},
    {"screen.updates", "Updates"_t, "screens/updates"},
    {"screen.building", "Building"_t, "screens/building_page"},
    {"screen.speedup", "Speedup"_t, "screens/speedup"},
    {"screen.research", "Research Center"_t, "screens/research"},
    {"screen.events", "Events"_t, "screens/events"},
    {"screen.rewards", "Rewards"_t, "screens/rewards"},
    {"screen.mail", "Mail"_t, "screens/mail"},
    {"screen.profile", "General"_t, "screens/profile"},
    {"screen.settings", "Settings"_t, "screens/settings"},
    {"screen.hunt", "Alert"_t, "screens/hunt"},
    {"screen.march", "March"_t, "screens/march"},
    {"screen.guide", "Handbook"_t, "screens/guide"},
};

// Null for an unknown id.
constexpr const HudScreen* find_hud_screen(std::string_view id) {
  for (const HudScreen& screen : HUD_SCREENS) {
    if (screen.id == id) return &screen;
  }
  return nullptr;
}

}  // namespace kelbrin
