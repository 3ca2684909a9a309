#include "game/catalogue/heroes.h"

#include <algorithm>
#include <cmath>

#include "core/value.h"
#include "game/i18n.h"

namespace kelbrin {
namespace {

constexpr HeroSkill EXTRA_HIT = HeroSkill::EXTRA_HIT;
constexpr HeroSkill BACKLINE = HeroSkill::BACKLINE;
constexpr HeroSkill SHIELD = HeroSkill::SHIELD;

}  // namespace

// One hero a row.
// clang-format off
constinit const std::array<Hero, 12> Heroes::DEFS = {{
    {"stuzhin", "Arkady Stuzhin"_t, "Storm guardsman"_t, "inf", "legendary",
     "Arkady once walked out of a thunderstorm with a warm rifle and has not felt the "
     "cold since. He leads every charge and counts every guardsman back to the hospital "
     "door."_t,
     {"Chain lightning"_t, EXTRA_HIT, {2, 4, 6}, 0.55}, {"Storm guard"_t, "atk"},
     {"Field hospitals"_t, "heal_speed"}},
    {"voltova", "Kira Voltova"_t, "\"Discharge\" commander"_t, "tank", "legendary",
     "Kira treats a front line like a queue: she goes straight to the head of it. Where "
     "her tanks break through in the morning, a new base stands by evening."_t,
     {"Storm breakthrough"_t, EXTRA_HIT, {1, 3, 5}, 0.55}, {"Steel avalanche"_t, "atk"},
     {"Rush construction"_t, "build_speed"}},
    {"orudin", "Lev Orudin"_t, "God of war"_t, "art", "legendary",
     "Half the army learned gunnery from Lev's textbook, the other half by standing at the "
     "wrong end of his guns. He speaks softly; the guns do the rest."_t,
     {"Fire wall"_t, BACKLINE, {3, 5}, 0.8}, {"God of war"_t, "atk"},
     {"Military academies"_t, "train_speed"}},
    {"shkval", "Miron Shkval"_t, "Stormtrooper"_t, "inf", "epic",
     "Miron is always first through the door, usually without opening it. Whatever the "
     "enemy leaves behind he sorts, labels and carries home."_t,
     {"Assault"_t, EXTRA_HIT, {1, 3, 5}, 0.35}, {"Onslaught"_t, "atk"},
     {"Salvage team"_t, "conquest_loot"}},
    {"zorina", "Asya Zorina"_t, "Sniper"_t, "inf", "epic",
     "Asya can lie in the grass until birds nest on her helmet. She knows every trail in "
     "the district, and which ones lead to something useful."_t,
     {"Rear shot"_t, BACKLINE, {2, 4, 6}, 0.3}, {"Camouflage"_t, "hp"},
     {"Scout trails"_t, "gather_speed"}},
    {"taranov", "Gleb Taranov"_t, "Tank ace"_t, "tank", "epic",
     "For Gleb the shortest way is a straight line, walls included. He has never been "
     "late, and the workshop has never forgiven him."_t,
     {"Ram"_t, EXTRA_HIT, {2, 4}, 0.5},
     {"Armored fist"_t, "atk"}, {"Forced march"_t, "march_speed"}},
    {"gromova", "Nina Gromova"_t, "Armor engineer"_t, "tank", "epic",
     "Nina welds under fire and scolds the shells for spoiling her seams. One plate is "
     "good, she says, and two with a gap between them are a night's sleep."_t,
     {"Field repair"_t, SHIELD, {3, 6}, 0.3}, {"Spaced armor"_t, "def"},
     {"Rolling mill"_t, "prod_steel"}},
    {"gulko", "Ostap Gulko"_t, "Rocketeer"_t, "art", "epic",
     "Ostap drilled for oil until he found out that pipes can fly. He counts rockets by "
     "the pack, and has yet to bring a full one home."_t,
     {"Rocket pack"_t, EXTRA_HIT, {1, 4}, 0.55}, {"Rocket salvo"_t, "atk"},
     {"Drilling crew"_t, "prod_oil"}},
    {"klyuch", "Vera Klyuch"_t, "Spotter"_t, "art", "epic",
     "Vera corrects gunners, maps and professors in the same quiet voice. She is right so "
     "often that the artillery stopped arguing and started taking notes."_t,
     {"Fire correction"_t, BACKLINE, {2, 5}, 0.4}, {"Covered positions"_t, "hp"},
     {"Science department"_t, "research_speed"}},
    {"grach", "Ivan Grach"_t, "Sergeant Major"_t, "inf", "rare",
     "Ivan has dug more trenches than most people have had breakfasts. Under his eye "
     "nobody runs away, and nobody is late for drill."_t,
     {"Hold the line!"_t, SHIELD, {2, 4}, 0.2},
     {"Trench drill"_t, "def"}, {"Drill training"_t, "train_speed"}},
    {"sokol", "Lida Sokol"_t, "Driver-mechanic"_t, "tank", "rare",
     "Lida repairs her tank while driving it, and sings while doing both. Her crew once "
     "put up a bathhouse in a single night, on a bet."_t,
     {"Full throttle"_t, EXTRA_HIT, {1, 3}, 0.35}, {"Tight crew"_t, "atk"},
     {"Assembly crew"_t, "build_speed"}},
    {"bury", "Pyotr Bury"_t, "hero.Gunner"_t, "art", "rare",
     "Pyotr is a mining engineer who came to the front to see what his explosives were up "
     "to. His first shell goes short, his second goes long, and nobody waits for the third."_t,
     {"Ranging fire"_t, EXTRA_HIT, {2, 5}, 0.35}, {"Precise aim"_t, "atk"},
     {"Mining engineer"_t, "prod_gold"}},
}};
// clang-format on

namespace Heroes {
namespace {

struct Rarity {
  std::string_view id;
  MessageId name;
  Color color;
  double k;  // strength
};
constexpr Rarity RARITY_ROWS[] = {
    {"rare", "Rare"_t, {0.23f, 0.52f, 0.92f}, 1.0},
    {"epic", "Epic"_t, {0.62f, 0.33f, 0.90f}, 1.35},
    {"legendary", "Legendary"_t, {0.96f, 0.70f, 0.20f}, 1.8},
};

// Anything unknown counts as rare.
const Rarity& rarity_row(std::string_view id) {
  for (const Rarity& one : RARITY_ROWS) {
    if (one.id == id) return one;
  }
  return RARITY_ROWS[0];
}

struct Label {
  std::string_view key;
  MessageId name;
};
constexpr Label STATS[] = {{"atk", "attack"_t}, {"def", "defense"_t}, {"hp", "health"_t}};
constexpr Label SPECIALS[] = {
    {"build_speed", "Build speed"_t},    {"research_speed", "Research speed"_t},
    {"train_speed", "Training speed"_t}, {"heal_speed", "Healing speed"_t},
    {"prod_gold", "Gold production"_t},  {"prod_steel", "Steel production"_t},
    {"prod_oil", "Oil production"_t},    {"gather_speed", "Map gathering speed"_t},
    {"march_speed", "March speed"_t},    {"conquest_loot", "Conquest trophies"_t},
};

template <size_t N>
MessageId label(const Label (&rows)[N], std::string_view key) {
  for (const Label& one : rows) {
    if (one.key == key) return one.name;
  }
  return {};
}

// Stars of stored states, brought into their range.
double sane(int64_t stars) {
  return static_cast<double>(std::clamp<int64_t>(stars, 1, MAX_STARS));
}

double strength(std::string_view id) {
  return rarity_row(rarity_of(id)).k;
}

}  // namespace

MessageId rarity_name(std::string_view rarity) {
  return rarity_row(rarity).name;
}

MessageId stat_name(std::string_view stat) {
  return label(STATS, stat);
}

MessageId special_name(std::string_view key) {
  return label(SPECIALS, key);
}

Color rarity_color(std::string_view rarity) {
  return rarity_row(rarity).color;
}

const Hero* def(std::string_view id) {
  for (const Hero& one : DEFS) {
    if (one.id == id) return &one;
  }
  return nullptr;
}

std::string name_of(std::string_view id) {
  const Hero* hero = def(id);
  return hero ? I18n::text(hero->name) : std::string(id);
}

std::string_view rarity_of(std::string_view id) {
  const Hero* hero = def(id);
  return hero ? hero->rarity : RARITIES[0];
}

std::string_view cls_of(std::string_view id) {
  const Hero* hero = def(id);
  return hero ? hero->cls : "inf";
}

int64_t level_cap(int64_t stars) {
  return 10 + 10 * static_cast<int64_t>(sane(stars));
}

int64_t xp_to_next(int64_t level) {
  return to_nearest(50 * std::pow(static_cast<double>(level), 1.5));
}

int64_t star_cost(int64_t stars) {
  return stars < 1 || stars >= MAX_STARS ? 0 : STAR_SHARDS[stars - 1];
}

double star_k(int64_t stars) {
  return 1 + 0.2 * (sane(stars) - 1);
}

double command_pct(std::string_view id, int64_t level, int64_t stars) {
  return strength(id) * (0.04 + 0.002 * static_cast<double>(level)) * star_k(stars);
}

double battle_mult(std::string_view id, int64_t stars) {
  const Hero* hero = def(id);
  return (hero ? hero->battle.mult : Hero::Battle().mult) * (1 + 0.15 * (sane(stars) - 1));
}

double special_pct(std::string_view id, int64_t stars) {
  return 0.02 * strength(id) * sane(stars);
}

int64_t power(std::string_view id, int64_t level, int64_t stars) {
  return to_nearest(strength(id) *
                    (60 * static_cast<double>(level) + 800 * static_cast<double>(stars)));
}

std::string portrait_path(std::string_view id) {
  return "heroes/" + std::string(id) + "/portrait.png";
}

}  // namespace Heroes
}  // namespace kelbrin
