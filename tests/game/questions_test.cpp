// Questions about the game leave it as it is, also where its records are still missing.
#include <gtest/gtest.h>

#include "core/json.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/heroes.h"
#include "game/catalogue/march_skins.h"
#include "game/catalogue/research.h"
#include "game/catalogue/tips.h"
#include "game/catalogue/troops.h"
#include "game/dev_states.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/arena_rules.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/battle.h"
#include "game/rules/bonus.h"
#include "game/rules/bot_brain.h"
#include "game/rules/conquest_rules.h"
#include "game/rules/event_rules.h"
#include "game/rules/game_days.h"
#include "game/rules/hero_rules.h"
#include "game/rules/item_rules.h"
#include "game/rules/mail_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/quest_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/research_rules.h"
#include "game/rules/shop_rules.h"
#include "game/rules/stats.h"
#include "game/rules/vip_rules.h"
#include "game/rules/war_alerts.h"
#include "game/rules/war_rules.h"
#include "game/rules/world_map.h"
#include "player.h"

namespace kelbrin {
namespace {

// Nor can they write to a copy of what they are given.
static_assert(!std::is_constructible_v<GameCore, const GameCore&>);
template <class Got, class Copy = std::remove_cvref_t<Got>>
constexpr int WRITES =
    requires(Copy copy) { copy.clear(); } || requires(Copy copy) { copy.handle(); };
template <class Core>
constexpr int WRITABLE = WRITES<decltype(std::declval<Core>().list("squad"))> +
                         WRITES<decltype(std::declval<Core>().map("troops"))> +
                         WRITES<decltype(std::declval<Core>().template list<March>("marches"))> +
                         WRITES<decltype(std::declval<Core>().template map<Plot>("slots"))> +
                         WRITES<decltype(std::declval<Core>().template section<War>("war"))>;
static_assert(WRITABLE<GameCore&> == 5 && WRITABLE<const GameCore&> == 0);

void ask_base_and_army(const GameCore& core) {
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    BaseRules::unlocked(core, slot.id);
    BaseRules::build_of(core, slot.id);
    BaseRules::block_reason(core, slot.id);
    BaseRules::instant_price(core, slot.id);
    BaseRules::capacity(core, slot.id);
    BaseRules::pending(core, slot.id);
    ArmyRules::training(core, slot.id);
  }
  BaseRules::queue_free(core);
  BaseRules::free_seconds(core);
  BaseRules::income_per_hour(core, "gold");
  for (const std::string_view troop : Troops::all_ids()) {
    ArmyRules::count(core, troop);
    ArmyRules::wounded(core, troop);
    ArmyRules::train_seconds(core, troop, 5);
  }
  ArmyRules::highest_tier(core, "inf");
  ArmyRules::hospital_capacity(core);
  ArmyRules::heal_seconds(core);
  ArmyRules::heal_cost(core);
  const View<> army = ArmyRules::best_army(core, ArmyRules::march_limit(core));
  Battle::player_side(core, army, HeroRules::squad(core));
}

void ask_growth(const GameCore& core) {
  for (const Hero& hero : Heroes::DEFS) {
    HeroRules::data(core, hero.id);
    HeroRules::xp_to_cap(core, hero.id);
    HeroRules::shards(core, hero.id);
  }
  HeroRules::free_ready(core);
  for (const ResearchNode& node : Research::NODES) {
    ResearchRules::block_reason(core, node.id);
    ResearchRules::seconds(core, node.id, 1);
    Bonus::boost_left(core, node.key);
  }
  ResearchRules::active(core);
  for (const char* timer : {"build:hq", "train:barracks", "heal", "research"}) {
    ItemRules::timer_state(core, timer);
    ItemRules::speed_items_for(core, timer);
  }
  Stats::parts(core);
  VipRules::next_points(core);
  VipRules::chest_ready(core);
  MarchSkins::player(core);
  Tips::seen(core, "hq");
}

void ask_goals(const GameCore& core) {
  QuestRules::current(core);
  QuestRules::main_slot(core);
  QuestRules::has_claimable(core);
  QuestRules::daily_points(core);
  for (const DailyMission& mission : Quests::DAILY) QuestRules::daily_done(core, mission);
  for (const EventKind& event : Events::list()) {
    EventRules::run_end(core, event.id);
    EventRules::next_start(core, event.id);
    EventRules::points(core, event.id);
    EventRules::point_table(core, event.id);
  }
  EventRules::has_claimable(core);
  EventRules::login_state(core);
  for (const ShopBundle& bundle : Shop::BUNDLES) ShopRules::bundle_left(core, bundle);
  ShopRules::merchant_offers(core);
  ShopRules::merchant_refresh_price(core);
  ShopRules::merchant_left(core);
  MailRules::find(core, 1);
  MailRules::unread(core);
  ConquestRules::loot_pending(core);
  ArenaRules::next_bot(core);
  ArenaRules::tries_left(core);
  GameDays::account_day(core);
}

void ask_world(const GameCore& core) {
  for (const WorldSite* site :
       WorldMap::nearest(core, {WorldSite::Kind::FIELD, WorldSite::Kind::CAMP})) {
    MarchRules::targeted(core, site->id);
    MarchRules::field_left(core, site->id);
    MarchRules::camp_ready(core, site->id);
    MarchRules::shield_left(core, site->id);
  }
  MarchRules::limit(core);
  MarchRules::busy_tanks(core);
  MarchRules::busy_heroes(core);
  MarchRules::load_of(core, Dict{{"inf_1", 5}});
  WarRules::next_attack(core);
  WarRules::defenders(core);
  WarRules::defense_power(core, Edit<Raid>{{"troops", Dict{{"inf_1", 5}}}});
  WarAlerts::list(core);
  WarAlerts::blinking(core, {}, {});
  WarAlerts::urgent(core);
  BotBrain::awake(core);
  RallyRules::log_list(core);
  RallyRules::next_at(core);
  RallyRules::can_join(core, 1);
  AllianceRules::alliance_name(core);
  AllianceRules::alliance_tag(core);
  AllianceRules::signature(core);
  for (const std::string& timer : AllianceRules::timers(core)) {
    AllianceRules::can_request(core, timer);
  }
  AllianceRules::asks(core);
  AllianceRules::others(core);
  AllianceRules::donate_cost(core, "unity");
  AllianceRules::tech_xp(core, "unity");
  AllianceRules::donates_left(core);
  AllianceRules::gifts(core);
}

TEST(Questions, leave_the_game_as_it_is) {
  Player player;
  const std::pair<const char*, View<>> states[] = {
      {"empty", {}}, {"new", GameCommands::new_state()}, {"in the middle", DevStates::mid_game()}};
  for (const auto& [name, state] : states) {
    for (const bool live : {false, true}) {
      GameCore core;
      core.state = state.deep_copy();
      core.shared_world = live;
      core.who = live ? "p1" : "";
      ask_base_and_army(core);
      ask_growth(core);
      ask_goals(core);
      ask_world(core);
      EXPECT_EQ(to_json(core.state), to_json(state)) << name;
      EXPECT_TRUE(core.dirty.empty()) << name;
    }
  }
}

}  // namespace
}  // namespace kelbrin
