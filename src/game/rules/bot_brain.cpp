#include "game/rules/bot_brain.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <vector>

#include "core/geometry.h"
#include "game/catalogue/bots.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/quests.h"
#include "game/catalogue/research.h"
#include "game/catalogue/troops.h"
#include "game/command_names.h"
#include "game/commands.h"
#include "game/game_core.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/battle.h"
#include "game/rules/hero_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/quest_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/research_rules.h"
#include "game/rules/world_map.h"

namespace kelbrin::BotBrain {

namespace {

constexpr double LOOK[] = {300, 900};  // seconds between two looks
constexpr double FIRST_LOOK = 30;
constexpr double SLEEP_HOURS = 7.5;
constexpr double CAMP_MARGIN = 1.3;  // least own power for a camp's
constexpr size_t NEAR = 40;          // nearest sites that are considered
constexpr int DONATES_PER_LOOK = 3;
constexpr int QUESTS_PER_LOOK = 5;

bool act(GameCore& core, CommandName command, const View<CommandArgs>& args = {}) {
  return GameCommands::run(core, command, args).ok();
}

void claim_rewards(GameCore& core) {
  act(core, "login_claim");
  for (int i = 0; i < QUESTS_PER_LOOK && act(core, "quest_claim"); ++i) continue;
  for (const DailyMission& mission : Quests::DAILY) act(core, "daily_claim", {{"id", mission.id}});
  for (size_t i = 0; i < Quests::DAILY_CHESTS.size(); ++i) act(core, "daily_chest", {{"index", i}});
  act(core, "mail_claim_all");
}

void build(GameCore& core) {
  // What the quest asks for, then the headquarters, then the lowest buildings.
  std::vector<std::string> order = {QuestRules::main_slot(core), "hq"};
  std::vector<const BuildingSlot*> slots;
  for (const BuildingSlot& slot : Buildings::SLOTS) slots.push_back(&slot);
  std::stable_sort(slots.begin(), slots.end(), [&](const BuildingSlot* a, const BuildingSlot* b) {
    return BaseRules::level(core, a->id) < BaseRules::level(core, b->id);
  });
  for (const BuildingSlot* slot : slots) order.emplace_back(slot->id);

  std::set<std::string> tried = {""};
  for (const std::string& slot : order) {
    if (!BaseRules::queue_free(core)) return;
    if (!tried.insert(slot).second || !BaseRules::block_reason(core, slot).empty()) continue;
    act(core, "build", {{"slot", slot}});
  }
}

void train(GameCore& core) {
  for (const std::string_view troop_class : Troops::CLASSES) {
    const std::string_view building = Troops::building(troop_class);
    const int64_t level = BaseRules::level(core, building);
    if (level <= 0 || !ArmyRules::training(core, building).empty()) continue;
    const std::string troop =
        Troops::id_of(troop_class, ArmyRules::highest_tier(core, troop_class));
    const int64_t batch = Buildings::batch(level);
    if (!act(core, "train", {{"troop", troop}, {"count", batch}})) {
      act(core, "train", {{"troop", troop}, {"count", std::max<int64_t>(1, batch / 4)}});
    }
  }
}

void research(GameCore& core) {
  if (!ResearchRules::active(core).empty()) return;
  std::vector<const ResearchNode*> nodes;
  for (const ResearchNode& node : Research::NODES) nodes.push_back(&node);
  std::stable_sort(nodes.begin(), nodes.end(), [&](const ResearchNode* a, const ResearchNode* b) {
    return ResearchRules::level(core, a->id) < ResearchRules::level(core, b->id);
  });
  for (const ResearchNode* node : nodes) {
    if (ResearchRules::block_reason(core, node->id).empty() &&
        act(core, "research", {{"node", node->id}})) {
      return;
    }
  }
}

bool send_squad(GameCore& core, Edit<CommandArgs> args) {
  const View<> troops = ArmyRules::best_army(core, ArmyRules::march_limit(core));
  if (troops.empty()) return false;
  const Views<> busy = MarchRules::busy_heroes(core);
  List heroes;
  for (const Value& hero : HeroRules::squad(core)) {
    if (!busy.contains(hero)) heroes.add(hero);
  }
  args.set("troops", troops);
  args.set("heroes", heroes);
  return act(core, "march", args);
}

void help_allies(GameCore& core) {
  const View<BotPlan> plan = core.section<BotPlan>("bot");
  if (!AllianceRules::joined(core)) {
    if (BaseRules::hq(core) >= AllianceRules::JOIN_HQ) {
      act(core, "alliance_join", {{"index", plan.whole("alliance")}});
    }
    return;
  }
  act(core, "alliance_help_all");
  for (const std::string& timer : AllianceRules::timers(core)) {
    if (AllianceRules::can_request(core, timer))
      act(core, "alliance_help_request", {{"timer", timer}});
  }
  act(core, "alliance_gifts");

  const int64_t hour = to_whole(core.now() / 3600);
  for (int i = 0; i < DONATES_PER_LOOK && AllianceRules::donates_left(core) > 0; ++i) {
    const size_t choice = modulo(plan.whole("n") + i + hour, std::size(AllianceRules::TECH));
    act(core, "alliance_donate", {{"tech", AllianceRules::TECH[choice].id}});
  }
  for (const View<Rally> rally : RallyRules::list(core)) {
    if (!RallyRules::can_join(core, rally.whole("id")).empty()) continue;
    send_squad(core, {{"rally", rally["id"]}});
    return;
  }
}

// The nearest camp that the squad beats, else the nearest field with something left.
const WorldSite* choose_target(const GameCore& core, double power) {
  std::vector<const WorldSite*> near =
      WorldMap::nearest(core, {WorldSite::Kind::CAMP, WorldSite::Kind::FIELD});
  if (near.size() > NEAR) near.resize(NEAR);
  const WorldSite* field = nullptr;
  for (const WorldSite* site : near) {
    if (MarchRules::targeted(core, site->id)) continue;
    if (site->kind == WorldSite::Kind::FIELD) {
      if (!field && MarchRules::field_left(core, site->id) > 0) field = site;
      continue;
    }
    const auto foe = static_cast<double>(WorldMap::army_power(WorldMap::camp_army(site->level)));
    if (MarchRules::camp_ready(core, site->id) && foe * CAMP_MARGIN <= power) return site;
  }
  return field;
}

void march(GameCore& core) {
  const int64_t queues = MarchRules::limit(core);
  for (int64_t i = 0; i < queues; ++i) {
    if (static_cast<int64_t>(MarchRules::marches(core).size()) >= queues) return;
    const View<> troops = ArmyRules::best_army(core, ArmyRules::march_limit(core));
    if (troops.empty()) return;
    const WorldSite* site = choose_target(core, static_cast<double>(Battle::army_power(troops)));
    if (!site || !send_squad(core, {{"site", site->id}})) return;
  }
}

}  // namespace

void make(GameCore& core, int64_t number, int64_t alliance) {
  core.state.set("bot", Edit<BotPlan>{{"n", number},
                                      {"alliance", alliance},
                                      {"next", core.now() + FIRST_LOOK},
                                      {"shift", to_whole(24 * Bots::unit(number, 71))}});
}

bool is_bot(const GameCore& core) {
  return core.state["bot"].is_dict();
}

bool awake(const GameCore& core) {
  const double hour = core.now() / 3600 + core.section<BotPlan>("bot").num("shift");
  return hour - 24 * std::floor(hour / 24) >= SLEEP_HOURS;
}

bool tick(GameCore& core) {
  Edit<BotPlan> plan = core.section<BotPlan>("bot");
  if (core.now() < plan.num("next")) return false;
  const double u = Bots::unit(to_whole(core.now()), 73 + plan.whole("n"));
  plan.set("next", core.now() + lerp(LOOK[0], LOOK[1], u));
  if (!awake(core)) return false;
  play(core);
  return true;
}

void play(GameCore& core) {
  act(core, "collect_all");
  claim_rewards(core);
  act(core, "heal");
  build(core);
  train(core);
  research(core);
  help_allies(core);
  march(core);
}

}  // namespace kelbrin::BotBrain
