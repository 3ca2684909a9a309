#include "game/catalogue/quests.h"

#include <algorithm>
#include <cmath>

#include "game/catalogue/buildings.h"
#include "game/i18n.h"

namespace kelbrin {

constinit const std::array<DailyMission, 9> Quests::DAILY = {{
    {"login", "Log in"_t, "login", 1, 10},
    {"collect", "Collect resources 5 times"_t, "collect", 5, 10},
    {"build", "Start 2 builds"_t, "build_started", 2, 15},
    {"train", "Train 100 soldiers"_t, "trained", 100, 15},
    {"recruit", "action.Recruit"_t, "recruits", 1, 10},
    {"conquest", "Fight a conquest battle"_t, "conquest_fight", 1, 10},
    {"help", "Help allies 5 times"_t, "helps_given", 5, 10},
    {"speed", "Use 3 speedups"_t, "speedups", 3, 10},
    {"research", "Research a tech"_t, "research_done", 1, 10},
}};

constinit const std::array<DailyChest, 5> Quests::DAILY_CHESTS = {{
    {20, {{"gold_1k", 5}, {"speed_1m", 5}}},
    {40, {{"speed_5m", 3}, {"xp_100", 5}}},
    {60, {{"gold_10k", 1}, {"steel_1k", 5}}},
    {80, {{"xp_1k", 2}, {"speed_1h", 1}}},
    {100, {{"diamonds", 50}, {"chest_rare", 1}}},
}};

namespace Quests {
namespace {

using Kind = QuestGoal::Kind;

struct Row {
  MessageId title;
  MessageId section;
  std::string_view tip;
  QuestGoal goal;
  Amounts reward;
};

constexpr MessageId BUILD = "Construction"_t;
constexpr MessageId CONQUEST = "Conquest"_t;
constexpr MessageId GATHER = "Gathering"_t;
constexpr MessageId TROOPS = "Troops"_t;
constexpr MessageId HEROES = "Heroes"_t;
constexpr MessageId WORLD = "World map"_t;
constexpr MessageId ALLIANCE = "Alliance"_t;
constexpr MessageId RESEARCH = "Research"_t;
constexpr MessageId GROWTH = "Growth"_t;

constexpr QuestGoal slot(std::string_view id, int64_t level) {
  return {Kind::SLOT, id, level};
}
constexpr QuestGoal counter(std::string_view key, int64_t value) {
  return {Kind::COUNTER, key, value};
}
constexpr QuestGoal stage(int64_t value) {
  return {Kind::STAGE, "", value};
}

// One quest a row.
// clang-format off
constexpr Row MAIN[] = {
    {"Build Ore Plant"_t, BUILD, "refinery", slot("refinery_1", 1),
     {{"gold", 1500}, {"diamonds", 20}}},
    {"Collect gold from the plant"_t, GATHER, "collect", counter("collect", 1),
     {{"gold", 1000}, {"diamonds", 20}}},
    {"Build Barracks"_t, BUILD, "barracks", slot("barracks", 1), {{"gold", 1500}, {"speed_5m", 2}}},
    {"Train 20 infantry"_t, TROOPS, "train", counter("trained_inf", 20),
     {{"gold", 1200}, {"xp_100", 5}}},
    {"Upgrade HQ to Lv. 2"_t, BUILD, "hq", slot("hq", 2), {{"gold", 2000}, {"diamonds", 30}}},
    {"Build Steel Mill"_t, BUILD, "steel", slot("steel_1", 1), {{"gold", 1500}, {"steel", 500}}},
    {"Build Hospital"_t, BUILD, "hospital", slot("hospital", 1), {{"gold", 1500}, {"speed_5m", 2}}},
    {"Clear conquest stage 1"_t, CONQUEST, "conquest", stage(1), {{"diamonds", 30}, {"xp_100", 5}}},
    {"Upgrade Ore Plant to Lv. 2"_t, BUILD, "", slot("refinery_1", 2),
     {{"speed_5m", 2}, {"gold", 1200}}},
    {"Upgrade HQ to Lv. 3"_t, BUILD, "", slot("hq", 3), {{"gold", 3000}, {"steel", 1000}}},
    {"Build Recruitment Post"_t, BUILD, "recruit", slot("recruit", 1), {{"recruit_token", 2}}},
    {"Recruit a hero"_t, HEROES, "recruit_do", counter("recruits", 1),
     {{"xp_1k", 1}, {"diamonds", 30}}},
    {"Put two heroes in the lineup"_t, HEROES, "squad", {Kind::SQUAD, "", 2},
     {{"xp_100", 10}, {"gold", 2000}}},
    {"Build Tank Factory"_t, BUILD, "factory", slot("factory", 1),
     {{"gold", 3000}, {"steel", 1500}}},
    {"Destroy a raider camp"_t, WORLD, "world", counter("camp_win", 1),
     {{"diamonds", 40}, {"speed_5m", 3}}},
    {"Gather resources on the world map"_t, WORLD, "fields", counter("gathered", 1),
     {{"gold", 3000}, {"steel", 1500}}},
    {"Raise a hero to Lv. 5"_t, HEROES, "", {Kind::HERO_LEVEL, "", 5},
     {{"xp_1k", 1}, {"speed_5m", 3}}},
    {"Train 10 tanks"_t, TROOPS, "", counter("trained_tank", 10),
     {{"steel", 2000}, {"train_5m", 3}}},
    {"Upgrade HQ to Lv. 4"_t, BUILD, "", slot("hq", 4),
     {{"gold", 5000}, {"steel", 2500}, {"diamonds", 30}}},
    {"Join an alliance"_t, ALLIANCE, "alliance", {Kind::ALLIANCE},
     {{"diamonds", 100}, {"speed_1h", 1}}},
    {"Build Artillery Park"_t, BUILD, "artillery", slot("artillery", 1),
     {{"gold", 5000}, {"steel", 2500}}},
    {"Clear conquest stage 5"_t, CONQUEST, "", stage(5), {{"diamonds", 50}, {"chest_common", 2}}},
    {"Upgrade HQ to Lv. 5"_t, BUILD, "", slot("hq", 5),
     {{"gold", 8000}, {"steel", 4000}, {"build_1h", 1}}},
    {"Build Research Center"_t, BUILD, "lab", slot("lab", 1), {{"gold", 6000}, {"research_5m", 3}}},
    {"Research any tech"_t, RESEARCH, "", counter("research_done", 1),
     {{"diamonds", 50}, {"research_5m", 3}}},
    {"Build Oil Rig"_t, BUILD, "derrick", slot("derrick_1", 1), {{"gold", 6000}, {"oil", 1500}}},
    {"Upgrade HQ to Lv. 6"_t, BUILD, "", slot("hq", 6),
     {{"gold", 12000}, {"steel", 6000}, {"diamonds", 50}}},
    {"Build Command Post"_t, BUILD, "command", slot("command", 1),
     {{"gold", 8000}, {"speed_1h", 1}}},
    {"Train 300 soldiers"_t, TROOPS, "", counter("trained", 300),
     {{"train_1h", 1}, {"gold", 10000}}},
    {"Clear conquest stage 10"_t, CONQUEST, "", stage(10), {{"diamonds", 80}, {"chest_rare", 1}}},
    {"Upgrade HQ to Lv. 7"_t, BUILD, "", slot("hq", 7),
     {{"gold", 18000}, {"steel", 9000}, {"build_1h", 1}}},
    {"Build Power Plant"_t, BUILD, "power", slot("power", 1), {{"gold", 12000}, {"oil", 3000}}},
    {"Research 5 tech levels"_t, RESEARCH, "", counter("research_done", 5),
     {{"research_1h", 1}, {"diamonds", 50}}},
    {"Upgrade HQ to Lv. 8"_t, BUILD, "", slot("hq", 8),
     {{"gold", 25000}, {"steel", 12000}, {"oil", 4000}, {"diamonds", 80}}},
    {"Build Storm Tower"_t, BUILD, "tesla", slot("tesla_1", 1), {{"gold", 15000}, {"steel", 8000}}},
    {"Reach 50,000 power"_t, GROWTH, "", {Kind::POWER, "", 50000},
     {{"diamonds", 100}, {"recruit_elite", 1}}},
    {"Upgrade HQ to Lv. 10"_t, BUILD, "", slot("hq", 10),
     {{"gold", 60000}, {"steel", 30000}, {"oil", 10000}, {"diamonds", 150}}},
    {"Clear conquest stage 20"_t, CONQUEST, "", stage(20), {{"diamonds", 100}, {"chest_hero", 1}}},
};
// clang-format on
static_assert(std::size(MAIN) == MAIN_COUNT);

// The endless tail alternates the next headquarters level, up to the highest one, with ten more
// conquest stages.
Quest generated(int64_t extra) {
  const int64_t round = extra / 2;
  if (extra % 2 == 0) {
    const int64_t level = std::min(Buildings::MAX_LEVEL, 11 + round);
    const int64_t gold = Buildings::nice(30000 * std::pow(1.4, static_cast<double>(level - 10)));
    return {I18n::fmt("Upgrade HQ to Lv. %d"_t, {level}),
            BUILD,
            {},
            slot("hq", level),
            {{"gold", gold}, {"diamonds", 100 + 10 * level}}};
  }
  const int64_t wanted = 20 + 10 * (round + 1);
  return {I18n::fmt("Clear conquest stage %d"_t, {wanted}),
          CONQUEST,
          {},
          stage(wanted),
          {{"diamonds", 100}, {"chest_rare", 1}}};
}

}  // namespace

Quest main_quest(int64_t index) {
  index = std::clamp<int64_t>(index, 0, 1'000'000'000);
  if (index >= MAIN_COUNT) return generated(index - MAIN_COUNT);
  const Row& row = MAIN[index];
  return {row.title, row.section, row.tip, row.goal, row.reward};
}

}  // namespace Quests
}  // namespace kelbrin
