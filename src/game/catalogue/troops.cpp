#include "game/catalogue/troops.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "game/catalogue/resources.h"
#include "game/i18n.h"

namespace kelbrin::Troops {
namespace {

struct ClassRow {
  std::string_view id;
  MessageId name;
  std::string_view beats;
  std::string_view building;
  Stats base;               // of tier 1
  double seconds;           // to train one of tier 1
  double gold, steel, oil;  // for one of tier 1; oil only from OIL_TIER on
  std::array<MessageId, MAX_TIER> names;
};

constexpr double STAT_GROWTH = 1.2;
constexpr double COST_GROWTH = 1.32;
constexpr double TIME_GROWTH = 1.25;
constexpr int64_t OIL_TIER = 3;
constexpr double HEAL_COST = 0.25;  // of training
constexpr double HEAL_TIME = 0.3;

// One class a row.
// clang-format off
constexpr ClassRow ROWS[] = {
    {"inf", "Infantry"_t, "tank", "barracks", {10, 10, 60}, 1.0, 20, 0, 0,
     {"Recruit"_t, "Rifleman"_t, "Gunner"_t, "Grenadier"_t, "Stormtrooper"_t, "Flamer"_t,
      "Guardsman"_t, "Stormer"_t, "Shock stormer"_t, "Exo-trooper"_t}},
    {"tank", "Tanks"_t, "art", "factory", {11, 12, 66}, 1.6, 26, 12, 6,
     {"\"Hedgehog\" armored car"_t, "\"Lynx\" light tank"_t, "\"Wolf\" medium tank"_t,
      "\"Bison\" heavy tank"_t, "\"Boar\" assault tank"_t, "\"Hammer\" twin-barrel tank"_t,
      "\"Discharge\" storm tank"_t, "\"Bastion\" siege tank"_t, "\"Cliff\" super-heavy tank"_t,
      "\"Titan\" fortress tank"_t}},
    {"art", "Artillery"_t, "inf", "artillery", {13, 7, 48}, 1.5, 24, 10, 5,
     {"Mortar"_t, "Field gun"_t, "Howitzer"_t, "\"Downpour\" rocket launcher"_t,
      "\"Rumble\" self-propelled gun"_t, "\"Flash\" missile system"_t,
      "\"Squall\" heavy launcher"_t, "\"Blaze\" long-range gun"_t, "\"Thunder\" storm cannon"_t,
      "\"Dawn\" ballistic system"_t}},
};
// clang-format on

constexpr std::array<int64_t, MAX_TIER> POWER = {3, 4, 6, 9, 13, 18, 24, 32, 42, 55};
constexpr std::string_view ROMAN[] = {"—",  "I",   "II",   "III", "IV", "V",
                                      "VI", "VII", "VIII", "IX",  "X"};

const ClassRow* find(std::string_view troop_class) {
  for (const ClassRow& one : ROWS) {
    if (one.id == troop_class) return &one;
  }
  return nullptr;
}

double grown(double base, double growth, int64_t tier) {
  return base * std::pow(growth, static_cast<double>(tier - 1));
}

ResourceCost rounded_up(const ResourceCost& one, double factor) {
  Dict total;
  for (auto [id, amount] : one) total.set(id, to_whole(std::ceil(amount.num() * factor)));
  return total;
}

}  // namespace

std::string_view beats(std::string_view troop_class) {
  const ClassRow* row = find(troop_class);
  return row ? row->beats : std::string_view();
}

std::string_view building(std::string_view troop_class) {
  const ClassRow* row = find(troop_class);
  return row ? row->building : std::string_view();
}

std::string_view roman(int64_t tier) {
  return ROMAN[std::clamp<int64_t>(tier, 0, MAX_TIER)];
}

std::string id_of(std::string_view troop_class, int64_t tier) {
  return std::string(troop_class) + "_" + std::to_string(tier);
}

std::string_view class_of(std::string_view troop) {
  return troop.substr(0, troop.find('_'));
}

int64_t tier_of(std::string_view troop) {
  const size_t line = troop.find('_');
  int64_t tier = 0;
  if (line != troop.npos)
    std::from_chars(troop.data() + line + 1, troop.data() + troop.size(), tier);
  return tier;
}

const std::array<std::string_view, 30>& all_ids() {
  static constexpr std::array<std::string_view, 30> IDS = {
      "inf_1",  "inf_2",  "inf_3",  "inf_4",   "inf_5",  "inf_6",  "inf_7",  "inf_8",
      "inf_9",  "inf_10", "tank_1", "tank_2",  "tank_3", "tank_4", "tank_5", "tank_6",
      "tank_7", "tank_8", "tank_9", "tank_10", "art_1",  "art_2",  "art_3",  "art_4",
      "art_5",  "art_6",  "art_7",  "art_8",   "art_9",  "art_10"};
  return IDS;
}

bool known(std::string_view troop) {
  return std::find(all_ids().begin(), all_ids().end(), troop) != all_ids().end();
}

std::string name_of(std::string_view troop) {
  const ClassRow* row = find(class_of(troop));
  const int64_t tier = tier_of(troop);
  if (!row || tier < 1 || tier > MAX_TIER) return std::string(troop);
  return I18n::text(row->names[tier - 1]);
}

MessageId class_name_of(std::string_view troop_class) {
  const ClassRow* row = find(troop_class);
  return row ? row->name : MessageId();
}

Stats stats(std::string_view troop) {
  const ClassRow* row = find(class_of(troop));
  const Stats& base = (row ? *row : ROWS[0]).base;
  const double k = grown(1, STAT_GROWTH, tier_of(troop));
  return {base.atk * k, base.def * k, base.hp * k};
}

int64_t power(std::string_view troop) {
  return POWER[std::clamp<int64_t>(tier_of(troop), 1, MAX_TIER) - 1];
}

ResourceCost cost(std::string_view troop) {
  const ClassRow* found = find(class_of(troop));
  const ClassRow& row = found ? *found : ROWS[0];
  const int64_t tier = tier_of(troop);
  Dict cost{{Res::GOLD, grown(row.gold, COST_GROWTH, tier)}};
  if (row.steel > 0) cost.set(Res::STEEL, grown(row.steel, COST_GROWTH, tier));
  if (row.oil > 0 && tier >= OIL_TIER) cost.set(Res::OIL, grown(row.oil, COST_GROWTH, tier));
  return cost;
}

double seconds(std::string_view troop) {
  const ClassRow* row = find(class_of(troop));
  return grown(row ? row->seconds : 1.0, TIME_GROWTH, tier_of(troop));
}

ResourceCost batch_cost(std::string_view troop, int64_t count) {
  return rounded_up(cost(troop), static_cast<double>(count));
}

ResourceCost heal_cost(std::string_view troop, int64_t count) {
  return rounded_up(cost(troop), static_cast<double>(count) * HEAL_COST);
}

double heal_seconds(std::string_view troop, int64_t count) {
  return seconds(troop) * static_cast<double>(count) * HEAL_TIME;
}

std::string icon_path(std::string_view troop) {
  return "units/troops/" + std::string(class_of(troop)) + "_" + std::to_string(tier_of(troop)) +
         "/icon.png";
}

}  // namespace kelbrin::Troops
