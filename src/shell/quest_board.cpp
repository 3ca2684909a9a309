#include "shell/quest_board.h"

#include <algorithm>
#include <functional>

#include "core/format.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/resources.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/battle.h"
#include "game/rules/march_rules.h"
#include "game/rules/quest_rules.h"
#include "game/rules/world_map.h"
#include "game/time_text.h"
#include "online/other_players.h"

namespace kelbrin::QuestBoard {

namespace {

constexpr std::string_view DAILY = "daily:";

QuestGoal goal_of(const DailyMission& mission) {
  return {.kind = QuestGoal::Kind::COUNTER, .target = mission.key, .value = mission.value};
}

// Where a free builder finds work. While nothing can rise, all wait for the headquarters.
std::string building_site(const GameCore& core) {
  const std::string_view plot = BaseRules::plot_to_build(core);
  return "slot:" + std::string(plot.empty() ? "hq" : plot);
}

std::string place_of(const GameCore& core, const QuestGoal& goal) {
  const bool any_build = goal.kind == QuestGoal::Kind::COUNTER && goal.target == "build_started";
  return any_build ? building_site(core) : QuestRules::goal_target(goal);
}

// The first running build; empty when all builders are free.
View<Job> running_build(const GameCore& core) {
  return core.list<Job>("builds")[0];
}

const DailyMission* mission_of(std::string_view id) {
  if (!id.starts_with(DAILY)) return nullptr;
  const auto mission = std::ranges::find(Quests::DAILY, id.substr(DAILY.size()), &DailyMission::id);
  return mission == Quests::DAILY.end() ? nullptr : &*mission;
}

// What the mission counts; empty when it counts nothing.
std::string_view counter_of(const GameCore& core, std::string_view id) {
  if (const DailyMission* mission = mission_of(id)) return mission->key;
  const std::optional<Quest> quest = QuestRules::current(core);
  return quest && quest->goal.kind == QuestGoal::Kind::COUNTER ? quest->goal.target : "";
}

bool can_be_visited(const GameCore& core, const OtherPlayers& others, const WorldSite& site) {
  if (MarchRules::targeted(core, site.id)) return false;
  switch (site.kind) {
    case WorldSite::Kind::FIELD:
      return MarchRules::field_left(core, site.id) > 0 && others.holder_of(core, site.id).empty();
    case WorldSite::Kind::CAMP:
      return MarchRules::camp_ready(core, site.id);
    case WorldSite::Kind::BASE:
      return MarchRules::shield_left(core, site.id) <= 0;
  }
  return false;
}

}  // namespace

std::optional<QuestBoardRow> main(const GameCore& core) {
  const std::optional<Quest> quest = QuestRules::current(core);
  if (!quest) return std::nullopt;
  const auto [have, need] = QuestRules::progress(core, quest->goal);
  const bool done = QuestRules::main_done(core);
  return QuestBoardRow{
      .id = "main",
      .title = std::string(quest->title.shown()),
      .section = done ? I18n::text("Quest complete"_t)
                      : I18n::fmt("Main quest · %s"_t, {I18n::text(quest->section)}),
      .progress = done ? "✓"
                       : Res::short_text(double(std::min(have, need))) + "/" +
                             Res::short_text(double(need)),
      .done = done,
      .rewards = quest->reward.bundle()};
}

std::optional<QuestBoardRow> builder(const GameCore& core) {
  const int64_t builders = BaseRules::queue_limit(core);
  const View<Job> job = running_build(core);
  QuestBoardRow row{.id = "builder", .title = {}, .section = I18n::text("Construction"_t)};
  if (job.empty()) {
    if (BaseRules::plot_to_build(core).empty()) return std::nullopt;
    row.title = I18n::text("Builder is free — upgrade a building"_t);
    row.progress = fill("0/%d", {builders});
    return row;
  }
  row.title = I18n::fmt("%s → Lv. %d · %s"_t,
                        {Buildings::name_of(Buildings::type_of(job.view("slot"))), job.whole("to"),
                         duration_text(BaseRules::remaining(core, job))});
  row.progress = fill("%d/%d", {core.list<Job>("builds").size(), builders});
  return row;
}

std::vector<QuestBoardRow> daily(const GameCore& core) {
  const Views<> claimed = QuestRules::daily(core).list("claimed");
  std::vector<QuestBoardRow> rows;
  for (const DailyMission& mission : Quests::DAILY) {
    if (std::ranges::any_of(claimed, [&](const Value& id) { return id.view() == mission.id; })) {
      continue;
    }
    const auto [have, need] = QuestRules::daily_progress(core, mission);
    rows.push_back({.id = std::string(DAILY) + std::string(mission.id),
                    .title = I18n::text(mission.title),
                    .progress = fill("%d/%d", {have, need}),
                    .done = have >= need,
                    .go = !QuestRules::goal_target(goal_of(mission)).empty()});
  }
  return rows;
}

Step step(const GameCore& core, std::string_view id) {
  if (id == "main") {
    if (QuestRules::main_done(core)) return {.command = "quest_claim"};
    const std::optional<Quest> quest = QuestRules::current(core);
    return {.target = quest ? place_of(core, quest->goal) : std::string()};
  }
  if (id == "builder") {
    const View<Job> job = running_build(core);
    return {.target = job.empty() ? building_site(core) : "slot:" + job.text("slot")};
  }
  const DailyMission* mission = mission_of(id);
  if (!mission) return {};
  if (QuestRules::daily_done(core, *mission)) {
    return {.command = "daily_claim", .args = {{"id", mission->id}}};
  }
  return {.target = place_of(core, goal_of(*mission))};
}

std::string site_for(const GameCore& core, const OtherPlayers& others, std::string_view id) {
  using Kind = WorldSite::Kind;
  constexpr size_t NEAR = 40;
  const std::string_view counter = counter_of(core, id);
  const Kind kind = counter == "gathered"   ? Kind::FIELD
                    : counter == "raid_win" ? Kind::BASE
                                            : Kind::CAMP;
  std::vector<const WorldSite*> near = WorldMap::nearest(core, {kind});
  if (near.size() > NEAR) near.resize(NEAR);
  const auto will_do = [&](const WorldSite* site) { return can_be_visited(core, others, *site); };
  if (kind == Kind::FIELD) {
    const auto free = std::ranges::find_if(near, will_do);
    return free != near.end() ? (*free)->id : std::string();
  }
  std::erase_if(near, std::not_fn(will_do));
  if (near.empty()) return {};
  // The fight itself tells: a mix of classes can beat more power than its own.
  const View<> army = ArmyRules::best_army(core, ArmyRules::march_limit(core));
  const View<BattleSide> squad = Battle::player_side(core, army, {});
  const auto beaten = std::ranges::find_if(near, [&squad](const WorldSite* site) {
    return Battle::fight(squad, WorldMap::site_army(*site)).flag("win");
  });
  return beaten != near.end() ? (*beaten)->id
                              : (*std::ranges::min_element(near, {}, &WorldSite::level))->id;
}

}  // namespace kelbrin::QuestBoard
