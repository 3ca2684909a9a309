#include "pages/pages.h"

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>

#include "core/files.h"
#include "engine/scenes.h"
#include "game/catalogue/pages.h"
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

Resources troop_pictures() {
  Resources files;
  for (const std::string_view troop : Troops::all_ids()) {
    files.emplace_back(Troops::icon_path(troop));
  }
  return files;
}

// What shop, backpack and guide show.
Resources item_pictures() {
  Resources files;
  for (const std::string& item : packaged_files().list("items")) {
    files.emplace_back("items/" + item + "/icon.png");
  }
  return files;
}

Resources tank_pictures() {
  Resources files;
  for (const std::string& tank : packaged_files().list("units/tanks")) {
    files.emplace_back("units/tanks/" + tank + "/icon.png");
  }
  files.emplace_back("units/tanks/heavy/model.glb");  // brings what draws them all
  return files;
}

// What lists and buttons of all pages share.
Resources shared_art() {
  Resources files{"ui/glass_baked.glsl", "ui/skin/tab_arrow.png",
                  "ui/hud_icons_actions/activity.png", "ui/hud_icons/quests.png"};
  for (const std::string& sign : packaged_files().list("ui/icons")) {
    files.emplace_back("ui/icons/" + sign);
  }
  return files;
}

struct PageScene {
  PageName name;
  std::unique_ptr<Element> (*build)();
  Resources (*resources)() = nullptr;
};
template <class T>
std::unique_ptr<Element> page() {
  return std::make_unique<T>();
}
constexpr PageScene SCENES[] = {
    {"screen.building", page<BuildingPage>},
    {"screen.speedup", page<SpeedupPage>},
    {"screen.troops", page<TroopsPage>, troop_pictures},
    {"screen.tech", page<VehiclesPage>, tank_pictures},
    {"screen.march", page<MarchPage>},
    {"screen.hunt", page<AlertsPage>},
    {"screen.store", page<StorePage>, item_pictures},
    {"screen.inventory", page<InventoryPage>},
    {"screen.events", page<EventsPage>},
    {"screen.rewards", page<RewardsPage>},
    {"screen.mail", page<MailPage>},
    {"screen.profile", page<ProfilePage>},
    {"screen.settings", page<SettingsPage>, shared_art},
    {"screen.guide", page<GuidePage>},
    {"screen.updates", page<UpdatesPage>},
    {"screen.alliance", page<AlliancePage>},
    {"screen.chat", page<ChatPage>},
    {"screen.arena", page<ArenaPage>},
    {"screen.research", page<ResearchPage>},
    {"screen.heroes", page<HeroesPage>},
    {"screen.conquest", page<ConquestPage>},
};
static_assert(std::ranges::all_of(HUD_SCREENS, [](const HudScreen& screen) {
  const auto is_it = [&screen](const PageScene& one) { return one.name == PageName::find(screen); };
  return screen.scene.empty() || std::ranges::any_of(SCENES, is_it);
}));

}  // namespace

void add_pages() {
  for (const PageScene& page : SCENES) {
    Scene scene{page.build};
    if (page.resources) scene.resources = page.resources;
    scenes().add(std::string(page.name->scene), std::move(scene));
  }
}

}  // namespace kelbrin
