#include "game/rules/quest_rules.h"

#include <algorithm>

#include "core/message_id.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/conquest_rules.h"
#include "game/rules/game_days.h"
#include "game/rules/hero_rules.h"
#include "game/rules/research_rules.h"
#include "game/rules/stats.h"

namespace kelbrin::QuestRules {

namespace {

constexpr int64_t MOST_SKIPPED = 64;
constexpr std::string_view SLOT = "slot:";

// Higher stages take months, or cannot be cleared at all, and what comes behind them must not wait.
constexpr int64_t HIGHEST_STAGE = 30;
// Asks for the highest headquarters. Behind it the chain has nothing new that can be reached.
constexpr int64_t LAST_QUEST = 76;

// Where actions are counted.
struct Place {
  std::string_view counter;
  std::string_view target;
};
constexpr Place PLACES[] = {
    {"collect", "slot:refinery_1"},         {"trained_inf", "screen.troops:inf"},
    {"trained", "screen.troops:inf"},       {"healed", "screen.troops:inf"},
    {"trained_tank", "screen.troops:tank"}, {"trained_art", "screen.troops:art"},
    {"recruits", "screen.heroes:recruit"},  {"research_done", "screen.research"},
    {"conquest_fight", "screen.conquest"},  {"conquest_win", "screen.conquest"},
    {"helps_given", "screen.alliance"},     {"speedups", "slot:hq"},
    {"build_started", "slot:hq"},           {"marches", "screen.world"},
    {"gathered", "screen.world"},           {"camp_win", "screen.world"},
    {"raid_win", "screen.world"},
};
static_assert(std::ranges::all_of(PLACES, [](const Place& place) {
  return is_hud_target(place.target) || place.target.starts_with(SLOT);
}));

int64_t best_hero(const GameCore& core) {
  int64_t best = 0;
  for (const auto& [id, hero] : core.map<HeroRecord>("heroes"))
    best = std::max(best, hero.whole("level"));
  return best;
}

int64_t reached(const GameCore& core, const QuestGoal& goal) {
  switch (goal.kind) {
    case QuestGoal::Kind::SLOT:
      return BaseRules::level(core, goal.target);
    case QuestGoal::Kind::TYPE:
      return BaseRules::type_level(core, goal.target);
    case QuestGoal::Kind::COUNTER:
      return core.counter(goal.target);
    case QuestGoal::Kind::TROOPS:
      return ArmyRules::total(core);
    case QuestGoal::Kind::HERO_LEVEL:
      return best_hero(core);
    case QuestGoal::Kind::STAGE:
      return ConquestRules::cleared(core);
    case QuestGoal::Kind::POWER:
      return Stats::power(core);
    case QuestGoal::Kind::ALLIANCE:
      return AllianceRules::joined(core) ? 1 : 0;
    case QuestGoal::Kind::SQUAD:
      return static_cast<int64_t>(HeroRules::squad(core).size());
  }
  return 0;
}

Edit<DailyRecord> new_day(int64_t today) {
  return {
      {"day", today}, {"counters", Dict{{"login", 1}}}, {"claimed", List()}, {"chests", List()}};
}

bool can_be_done_again(const GameCore& core, const DailyMission& mission) {
  if (mission.key == "build_started") return BaseRules::anything_to_build(core);
  if (mission.key == "research_done") return ResearchRules::anything_to_research(core);
  return true;
}

const DailyMission* find_mission(std::string_view id) {
  for (const DailyMission& mission : Quests::DAILY) {
    if (mission.id == id) return &mission;
  }
  return nullptr;
}

}  // namespace

int64_t main_index(const GameCore& core) {
  int64_t index = core.section<QuestRecord>("quests").whole("main");
  for (int64_t i = 0; i < MOST_SKIPPED && !enabled(Quests::main_quest(index).goal); ++i) ++index;
  return index;
}

bool enabled(const QuestGoal& goal) {
  if (goal.kind == QuestGoal::Kind::POWER && !Features::on("power")) return false;
  if (goal.kind == QuestGoal::Kind::STAGE && goal.value > HIGHEST_STAGE) return false;
  return Features::target(goal_target(goal));
}

std::optional<Quest> current(const GameCore& core) {
  const int64_t index = main_index(core);
  if (index > LAST_QUEST) return std::nullopt;
  return Quests::main_quest(index);
}

Progress progress(const GameCore& core, const QuestGoal& goal) {
  return {reached(core, goal), goal.value};
}

bool done(const GameCore& core, const QuestGoal& goal) {
  return reached(core, goal) >= goal.value;
}

bool main_done(const GameCore& core) {
  const std::optional<Quest> quest = current(core);
  return quest && done(core, quest->goal);
}

CommandResult claim_main(GameCore& core) {
  if (!main_done(core)) return CommandResult::refused("Quest not complete yet"_t);
  const int64_t index = main_index(core);
  core.section<QuestRecord>("quests").set("main", index + 1);
  core.grant(Quests::main_quest(index).reward.bundle(), "Quest complete"_t);
  core.touch(ChangeTopic::QUESTS);
  return CommandResult::done();
}

View<DailyRecord> daily(const GameCore& core) {
  const View<DailyRecord> record = core.section<DailyRecord>("daily");
  const int64_t today = GameDays::day(core);
  if (record.whole("day", -1) == today) return record;
  return new_day(today);
}

Edit<DailyRecord> own_daily(GameCore& core) {
  Edit<DailyRecord> record = core.section<DailyRecord>("daily");
  const int64_t today = GameDays::day(core);
  if (record.whole("day", -1) == today) return record;
  core.state.set("daily", new_day(today));
  core.touch(ChangeTopic::QUESTS);
  return core.section<DailyRecord>("daily");
}

int64_t daily_count(const GameCore& core, std::string_view counter) {
  return daily(core).dict("counters").whole(counter);
}

Progress daily_progress(const GameCore& core, const DailyMission& mission) {
  const int64_t have =
      can_be_done_again(core, mission) ? daily_count(core, mission.key) : mission.value;
  return {std::min(have, mission.value), mission.value};
}

bool daily_done(const GameCore& core, const DailyMission& mission) {
  const auto [have, need] = daily_progress(core, mission);
  return have >= need;
}

int64_t daily_points(const GameCore& core) {
  const Views<> claimed = daily(core).list("claimed");
  int64_t points = 0;
  for (const DailyMission& mission : Quests::DAILY) {
    if (claimed.contains(mission.id)) points += mission.points;
  }
  return points;
}

CommandResult claim_daily(GameCore& core, std::string_view id) {
  const DailyMission* mission = find_mission(id);
  if (!mission) return CommandResult::refused("No such mission"_t);
  List claimed = own_daily(core).own_list("claimed");
  if (claimed.contains(id)) return CommandResult::refused("Already claimed"_t);
  if (!daily_done(core, *mission)) return CommandResult::refused("Mission not complete"_t);
  claimed.add(id);
  core.touch(ChangeTopic::QUESTS);
  return CommandResult::done();
}

CommandResult claim_chest(GameCore& core, int64_t index) {
  List opened = own_daily(core).own_list("chests");
  if (index < 0 || index >= static_cast<int64_t>(Quests::DAILY_CHESTS.size()) ||
      opened.contains(index)) {
    return CommandResult::refused("Chest unavailable"_t);
  }
  const DailyChest& chest = Quests::DAILY_CHESTS[index];
  if (daily_points(core) < chest.points) return I18n::err("Points needed: %d"_t, {chest.points});
  opened.add(index);
  core.grant(chest.reward.bundle(), "Activity chest"_t);
  core.touch(ChangeTopic::QUESTS);
  return CommandResult::done();
}

bool has_claimable(const GameCore& core) {
  if (main_done(core)) return true;
  if (!Features::on("daily")) return false;
  const Views<> claimed = daily(core).list("claimed");
  return std::any_of(Quests::DAILY.begin(), Quests::DAILY.end(), [&](const DailyMission& mission) {
    return daily_done(core, mission) && !claimed.contains(mission.id);
  });
}

std::string goal_target(const QuestGoal& goal) {
  switch (goal.kind) {
    case QuestGoal::Kind::SLOT:
      return std::string(SLOT) + std::string(goal.target);
    case QuestGoal::Kind::TYPE:
      for (const BuildingSlot& slot : Buildings::SLOTS) {
        if (slot.type == goal.target) return std::string(SLOT) + std::string(slot.id);
      }
      return {};
    case QuestGoal::Kind::COUNTER:
      for (const Place& place : PLACES) {
        if (place.counter == goal.target) return std::string(place.target);
      }
      return {};
    case QuestGoal::Kind::TROOPS:
      return "screen.troops";
    case QuestGoal::Kind::HERO_LEVEL:
      return "screen.heroes";
    case QuestGoal::Kind::STAGE:
      return "screen.conquest";
    case QuestGoal::Kind::POWER:
      return "screen.profile";
    case QuestGoal::Kind::ALLIANCE:
      return "screen.alliance";
    case QuestGoal::Kind::SQUAD:
      return "screen.heroes:squad";
  }
  return {};
}

std::string main_slot(const GameCore& core) {
  const std::optional<Quest> quest = current(core);
  if (!quest || done(core, quest->goal)) return {};
  const std::string target = goal_target(quest->goal);
  return target.starts_with(SLOT) ? target.substr(SLOT.size()) : std::string();
}

}  // namespace kelbrin::QuestRules
