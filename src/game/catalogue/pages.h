// The pages of the game by the names with which buttons, quests and news call them. Their scenes
// are in src/pages, checked against this table.
#pragma once

#include <string_view>

#include "core/message_id.h"
#include "core/name.h"
#include "core/record.h"

namespace kelbrin {

struct HudScreen {
  std::string_view id;
  MessageId title;
  std::string_view scene;  // empty: there is no page behind the title

  constexpr operator std::string_view() const { return id; }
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

using PageName = Name<HUD_SCREENS>;

// What a page is opened for; each takes what concerns it.
struct PageParams : Record {
  static constexpr Member MEMBERS[] = {
      {"tab", TEXT},      // of the page
      {"section", TEXT},  // of the settings
      {"topic", TEXT},    // of the handbook
      {"slot", TEXT},     // a plot of the base
      {"cls", TEXT},      // a class of troops
      {"tank", TEXT},     // a kind
      {"node", TEXT},     // of the research tree
      {"timer", TEXT},    // to be shortened; ItemRules has their names
      {"site", TEXT},     // where a march goes
      {"rally", NUMBER},  // to join
      {"id", NUMBER},     // of a letter
      {"item", TEXT},     // of the bag
      {"from", TEXT},     // the page to return to
      {"with", ANY},      // what that one is opened for
  };
};

// What is called like a page and opens none: the two fields, and the list of missions, also with
// its daily ones in view.
inline constexpr std::string_view HUD_PLACES[] = {"screen.base", "screen.world", "screen.quests",
                                                  "screen.quests:daily"};
using PlaceName = Name<HUD_PLACES>;

// Where quests and news lead: a place, or a page, also with ":" and a tab behind it.
constexpr bool is_hud_target(std::string_view target) {
  return !PlaceName::find(target).empty() ||
         !PageName::find(target.substr(0, target.find(':'))).empty();
}

}  // namespace kelbrin
