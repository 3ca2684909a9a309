#include "game/rules/conquest_rules.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "core/message_id.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/troops.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/army_rules.h"
#include "game/rules/battle.h"
#include "game/rules/bonus.h"
#include "game/rules/hero_rules.h"

namespace kelbrin::ConquestRules {

namespace {

constexpr double BONUS_STEP = 0.02;  // of the enemy's stats, a stage
constexpr int64_t MANUAL_XP = 100;   // experience in one of the items that trophies are paid in

constexpr std::array<MessageId, 10> CHAPTER_NAMES = {
    "Borderlands"_t,  "Rusty Hills"_t, "Dead City"_t, "Oil Fields"_t,      "Grey Pass"_t,
    "Steel Valley"_t, "Swamps"_t,      "Railroad"_t,  "Scorched Steppe"_t, "Colossus Lair"_t};

double real(int64_t number) {
  return static_cast<double>(number);
}

// The fight for the stage that is next, with the best squad at home.
Edit<BattleReport> battle(const GameCore& core) {
  const int64_t number = stage(core);
  const Views<> heroes = HeroRules::squad(core);
  const View<> troops = ArmyRules::best_army(core, ArmyRules::march_limit(core));
  const View<BattleSide> foe = enemy(number);
  Edit<BattleReport> report = Battle::fight(Battle::player_side(core, troops, heroes), foe);
  report.set("stage", number);
  report.set("drill", true);
  report.set("mine", troops);
  report.set("enemy", foe.dict("troops"));
  report.set("heroes", heroes);
  return report;
}

}  // namespace

int64_t stage(const GameCore& core) {
  return std::max<int64_t>(1, core.section<Conquest>("conquest").whole("stage", 1));
}

int64_t cleared(const GameCore& core) {
  return stage(core) - 1;
}

std::string chapter_name(int64_t stage) {
  const int64_t chapter = std::max<int64_t>(0, stage - 1) / CHAPTER;
  const auto names = static_cast<int64_t>(CHAPTER_NAMES.size());
  std::string name = I18n::text(CHAPTER_NAMES[chapter % names]);
  if (chapter >= names) name += " " + std::to_string(chapter / names + 1);
  return name;
}

int64_t enemy_tier(int64_t stage) {
  return std::clamp<int64_t>(1 + (stage - 1) / 12, 1, Troops::MAX_TIER);
}

Edit<BattleSide> enemy(int64_t stage) {
  const double units = std::round(30 * std::pow(real(stage), 1.3));
  Dict troops;
  for (size_t i = 0; i < Troops::FRONT_ORDER.size(); ++i) {
    const int64_t amount = to_nearest(units * MIXES[stage % 4][i]);
    if (amount > 0) troops.set(Troops::id_of(Troops::FRONT_ORDER[i], enemy_tier(stage)), amount);
  }
  const double bonus = BONUS_STEP * real(stage);
  return {{"troops", troops},
          {"heroes", List()},
          {"bonus", Dict{{"all_atk", bonus}, {"all_def", bonus}, {"all_hp", bonus}}}};
}

int64_t enemy_power(int64_t stage) {
  return to_whole(real(Battle::army_power(enemy(stage).dict("troops"))) *
                  (1 + BONUS_STEP * real(stage)));
}

Dict first_reward(int64_t stage) {
  Dict reward{{Res::GOLD, Buildings::nice(150 * std::pow(real(stage), 1.15))},
              {"xp_100", 1 + stage / 5}};
  if (stage >= 5) reward.set(Res::STEEL, Buildings::nice(60 * std::pow(real(stage), 1.1)));
  if (stage % 5 == 0) reward.set(Res::DIAMONDS, 30);
  if (stage % 10 == 0) reward.set("chest_rare", 1);
  if (stage % 20 == 0) reward.set("recruit_token", 1);
  return reward;
}

Dict loot_rate(int64_t cleared) {
  Dict rate;
  if (cleared <= 0) return rate;
  const double growth = std::pow(real(cleared), 1.1);
  rate.set(Res::GOLD, 80 * growth);
  if (cleared >= 5) rate.set(Res::STEEL, 40 * growth);
  if (cleared >= 15) rate.set(Res::OIL, 20 * real(cleared));
  rate.set("xp", 30 * real(cleared));
  return rate;
}

double loot_hours(const GameCore& core) {
  const double since = core.section<Conquest>("conquest").num("loot_since", core.now());
  return std::min(LOOT_HOURS, std::max(0.0, core.now() - since) / 3600);
}

double loot_grows_at(const GameCore& core) {
  constexpr double STEP = 180;  // tenths of an hour are shown, rounded
  const double hours = loot_hours(core);
  if (cleared(core) <= 0 || hours >= LOOT_HOURS) return 0;
  return core.now() + STEP - std::fmod(hours * 3600, STEP);
}

Dict loot_pending(const GameCore& core) {
  const double factor = loot_hours(core) * (1 + Bonus::value(core, "conquest_loot"));
  Dict pending;
  for (auto [id, rate] : loot_rate(cleared(core))) {
    pending.set(id, to_whole(std::floor(rate.num() * factor)));
  }
  return pending;
}

bool wins(const GameCore& core) {
  return battle(core).flag("win");
}

CommandResult fight(GameCore& core) {
  const int64_t number = stage(core);
  Edit<BattleReport> report = battle(core);
  if (report.dict("mine").empty()) {
    return CommandResult::refused("No troops: train soldiers in the barracks"_t);
  }
  if (report.flag("win")) {
    const RewardBundle reward = first_reward(number);
    core.grant(reward, {"Stage %d cleared"_t, {number}}, false);
    report.set("reward", reward);
    Edit<Conquest> section = core.section<Conquest>("conquest");
    if (!section.has("loot_since")) section.set("loot_since", core.now());
    section.set("stage", number + 1);
    core.count("conquest_win");
    core.touch(ChangeTopic::POWER);
  }
  core.count("conquest_fight");
  core.touch(ChangeTopic::CONQUEST);
  return CommandResult::done({{"report", report}});
}

CommandResult collect(GameCore& core) {
  Dict got;
  for (auto [id, value] : loot_pending(core)) {
    const bool xp = id == "xp";
    const int64_t amount = xp ? value.whole() / MANUAL_XP : value.whole();
    if (amount > 0) got.set(xp ? "xp_100" : id, amount);
  }
  core.section<Conquest>("conquest").set("loot_since", core.now());
  if (got.empty()) return CommandResult::refused("No trophies yet"_t);
  core.grant(got, "Conquest trophies"_t);
  core.count("conquest_loot");
  core.touch(ChangeTopic::CONQUEST);
  return CommandResult::done({{"got", got}});
}

}  // namespace kelbrin::ConquestRules
