#include "pages/pages.h"

#include <memory>
#include <string>
#include <string_view>

#include "engine/scenes.h"
#include "game/catalogue/troops.h"
#include "pages/alerts_page.h"
#include "pages/alliance_page.h"
#include "pages/arena_page.h"
#include "pages/building_page.h"
#include "pages/chat_page.h"
#include "pages/conquest_page.h"
#include "pages/events_page.h"
#include "pages/guide_page.h"
#include "pages/heroes_page.h"
#include "pages/inventory_page.h"
#include "pages/mail_page.h"
#include "pages/march_page.h"
#include "pages/profile_page.h"
#include "pages/research_page.h"
#include "pages/rewards_page.h"
#include "pages/settings_page.h"
#include "pages/speedup_page.h"
#include "pages/store_page.h"
#include "pages/troops_page.h"
#include "pages/updates_page.h"
#include "pages/vehicles_page.h"

namespace kelbrin {

namespace {

template <class T>
void add(std::string_view scene, Resources (*resources)() = nullptr) {
  Scene page{[] { return std::make_unique<T>(); }};
  if (resources) page.resources = resources;
  scenes().add(std::string(scene), std::move(page));
}

Resources troop_pictures() {
  Resources files;
  for (const std::string_view troop : Troops::all_ids()) {
    files.emplace_back(Troops::icon_path(troop));
  }
  return files;
}

}  // namespace

void add_pages() {
  add<BuildingPage>("screens/building_page");
  add<SpeedupPage>("screens/speedup");
  add<TroopsPage>("screens/troops", troop_pictures);
  add<VehiclesPage>("screens/tech");
  add<MarchPage>("screens/march");
  add<AlertsPage>("screens/hunt");
  add<StorePage>("screens/store");
  add<InventoryPage>("screens/inventory");
  add<EventsPage>("screens/events");
  add<RewardsPage>("screens/rewards");
  add<MailPage>("screens/mail");
  add<ProfilePage>("screens/profile");
  add<SettingsPage>("screens/settings");
  add<GuidePage>("screens/guide");
  add<UpdatesPage>("screens/updates");
  add<AlliancePage>("screens/alliance");
  add<ChatPage>("screens/chat");
  add<ArenaPage>("screens/arena");
  add<ResearchPage>("screens/research");
  add<HeroesPage>("screens/heroes");
  add<ConquestPage>("screens/conquest");
}

}  // namespace kelbrin
