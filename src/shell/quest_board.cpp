#include "shell/quest_board.h"

#include <algorithm>

#include "core/format.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/resources.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/base_rules.h"
#include "game/rules/quest_rules.h"
#include "game/time_text.h"

namespace kelbrin::QuestBoard {

namespace {

constexpr std::string_view DAILY = "daily:";

QuestGoal goal_of(const DailyMission& mission) {
  return {.kind = QuestGoal::Kind::COUNTER, .target = mission.key, .value = mission.value};
}

// The first running build; empty when all builders are free.
View<Job> running_build(const GameCore& core) {
  return core.list<Job>("builds")[0];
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

QuestBoardRow builder(const GameCore& core) {
  const int64_t builders = BaseRules::queue_limit(core);
  const View<Job> job = running_build(core);
  QuestBoardRow row{.id = "builder", .title = {}, .section = I18n::text("Construction"_t)};
  if (job.empty()) {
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
  const List claimed = QuestRules::daily(core).list("claimed");
  std::vector<QuestBoardRow> rows;
  for (const DailyMission& mission : Quests::DAILY) {
    if (std::ranges::any_of(claimed, [&](const Value& id) { return id.view() == mission.id; })) {
      continue;
    }
    const int64_t count = QuestRules::daily_count(core, mission.key);
    rows.push_back({.id = std::string(DAILY) + std::string(mission.id),
                    .title = I18n::text(mission.title),
                    .progress = fill("%d/%d", {std::min(count, mission.value), mission.value}),
                    .done = count >= mission.value,
                    .go = !QuestRules::goal_target(goal_of(mission)).empty()});
  }
  return rows;
}

Step step(const GameCore& core, std::string_view id) {
  if (id == "main") {
    if (QuestRules::main_done(core)) return {.command = "quest_claim"};
    const std::optional<Quest> quest = QuestRules::current(core);
    return {.target = quest ? QuestRules::goal_target(quest->goal) : std::string()};
  }
  if (id == "builder") {
    const View<Job> job = running_build(core);
    return {.target = "slot:" + (job.empty() ? "hq" : job.text("slot"))};
  }
  if (!id.starts_with(DAILY)) return {};
  const auto mission = std::ranges::find(Quests::DAILY, id.substr(DAILY.size()), &DailyMission::id);
  if (mission == Quests::DAILY.end()) return {};
  if (QuestRules::daily_done(core, *mission)) {
    return {.command = "daily_claim", .args = {{"id", mission->id}}};
  }
  return {.target = QuestRules::goal_target(goal_of(*mission))};
}

}  // namespace kelbrin::QuestBoard
