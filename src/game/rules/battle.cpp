#include "game/rules/battle.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "game/catalogue/heroes.h"
#include "game/catalogue/tech.h"
#include "game/catalogue/troops.h"
#include "game/game_core.h"
#include "game/rules/bonus.h"
#include "game/rules/hero_rules.h"

namespace kelbrin::Battle {

namespace {

constexpr int CLASSES = 3;  // in the order of the battle line
constexpr double MOST_SHIELD = 0.6;
// Back rows are struck in this order of classes.
constexpr std::array<int, CLASSES> FRONT = {0, 1, 2};
constexpr std::array<int, CLASSES> BACK = {2, 1, 0};
constexpr std::string_view BOSS = "boss";

int class_number(std::string_view troop_class) {
  for (int i = 0; i < CLASSES; ++i) {
    if (Troops::FRONT_ORDER[i] == troop_class) return i;
  }
  return 0;
}

// One group of units. Fractions of a unit remain in the count, but a rest below one unit neither
// strikes nor is struck.
struct Stack {
  std::string_view id;
  int cls = 0;
  double count = 0;
  int64_t start = 0;
  Troops::Stats stats;
  double unit_power = 0;

  bool alive() const { return count >= 1; }
  int64_t shown() const { return count > 0 ? to_whole(std::ceil(count - 0.001)) : 0; }
};

struct Leader {
  const Hero* hero = nullptr;
  double mult = 0;
};

using ByClass = std::array<double, CLASSES>;

struct Army {
  std::vector<Stack> stacks;
  std::vector<Leader> leaders;
  bool boss = false;
  Dict counts;  // sample of a round's record: every stack in order
  double dealt = 0;
};

struct Hits {
  double front = 0;
  double back = 0;
};

double& stat_of(Troops::Stats& stats, std::string_view stat) {
  if (stat == "def") return stats.def;
  return stat == "hp" ? stats.hp : stats.atk;
}

// What leading a class adds to its stats.
std::array<Troops::Stats, CLASSES> commands(const View<BattleSide>& side, Army& army) {
  std::array<Troops::Stats, CLASSES> add{};
  const View<> levels = side.dict("levels");
  for (const Value& id : side.list("heroes")) {
    const Hero* hero = Heroes::def(id.view());
    if (!hero) continue;
    const Views<> pair = levels.list(id.view());
    const int64_t level = pair[0].whole(1), stars = pair[1].whole(1);
    army.leaders.push_back({hero, Heroes::battle_mult(hero->id, stars)});
    stat_of(add[class_number(hero->cls)], hero->command.stat) +=
        Heroes::command_pct(hero->id, level, stars);
  }
  return add;
}

Army make_army(const View<BattleSide>& side) {
  Army army;
  const View<> bonus = side.dict("bonus");
  std::array<Troops::Stats, CLASSES> factor = commands(side, army);
  for (int i = 0; i < CLASSES; ++i) {
    const std::string cls(Troops::FRONT_ORDER[i]);
    factor[i].atk += 1 + bonus.num(cls + "_atk") + bonus.num("all_atk") + bonus.num("atk_all");
    factor[i].def += 1 + bonus.num(cls + "_def") + bonus.num("all_def");
    factor[i].hp += 1 + bonus.num(cls + "_hp") + bonus.num("all_hp");
  }

  const View<> troops = side.dict("troops");
  army.stacks.reserve(troops.size() + 1);
  for (auto [id, value] : troops) {
    const int64_t count = value.whole();
    if (count <= 0) continue;
    const int cls = class_number(Troops::class_of(id));
    const Troops::Stats base = Troops::stats(id);
    army.stacks.push_back(
        {id,
         cls,
         static_cast<double>(count),
         count,
         {base.atk * factor[cls].atk, base.def * factor[cls].def, base.hp * factor[cls].hp},
         static_cast<double>(Troops::power(id))});
  }
  if (side["boss"].is_dict()) {
    const View<BossStats> stats = side.record<BossStats>("boss");
    army.boss = true;
    army.stacks.push_back({BOSS,
                           class_number("tank"),
                           1,
                           1,
                           {stats.num("atk"), stats.num("def"), std::max(1.0, stats.num("hp"))},
                           0});
  }
  for (const Stack& stack : army.stacks) army.counts.set(stack.id, stack.start);
  return army;
}

bool standing(const Army& army) {
  return std::any_of(army.stacks.begin(), army.stacks.end(),
                     [](const Stack& s) { return s.alive(); });
}

// The class whose stacks stand in the front or the back line, -1 when nobody stands.
int line_class(const Army& army, const std::array<int, CLASSES>& order) {
  for (const int cls : order) {
    for (const Stack& stack : army.stacks) {
      if (stack.cls == cls && stack.alive()) return cls;
    }
  }
  return -1;
}

Dict shown_counts(const Army& army) {
  Dict counts = army.counts.copy();
  size_t i = 0;
  for (auto [id, value] : counts) value = army.stacks[i++].shown();
  return counts;
}

// What a side deals this round, from the counts before it.
Hits strike(const Army& army, const Army& enemy, int round, std::string_view side, List events) {
  const int target_class = line_class(enemy, FRONT);
  const auto target =
      std::find_if(enemy.stacks.begin(), enemy.stacks.end(),
                   [&](const Stack& stack) { return stack.cls == target_class && stack.alive(); });
  const double def = target->stats.def;
  std::array<bool, CLASSES> beats{};
  for (int i = 0; i < CLASSES; ++i) {
    beats[i] = Troops::beats(Troops::FRONT_ORDER[i]) == Troops::FRONT_ORDER[target_class];
  }

  Hits hits;
  ByClass by_class{};
  for (const Stack& stack : army.stacks) {
    if (!stack.alive()) continue;
    const double atk = stack.stats.atk;
    const double hit = stack.count * atk * atk / std::max(1e-9, atk + def) *
                       (beats[stack.cls] ? 1 + Troops::COUNTER_BONUS : 1) * DAMAGE_K;
    hits.front += hit;
    by_class[stack.cls] += hit;
  }

  static constexpr std::string_view KINDS[] = {"extra_hit", "backline", "shield"};
  for (const Leader& leader : army.leaders) {
    const Hero::Battle& skill = leader.hero->battle;
    if (!skill.fires(round)) continue;
    const double extra = by_class[class_number(leader.hero->cls)] * leader.mult;
    if (skill.kind == HeroSkill::EXTRA_HIT) hits.front += extra;
    if (skill.kind == HeroSkill::BACKLINE) hits.back += extra;
    events.add(Edit<BattleEvent>{{"side", side},
                                 {"hero", leader.hero->id},
                                 {"skill", skill.name.id()},
                                 {"kind", KINDS[static_cast<int>(skill.kind)]}});
  }
  return hits;
}

ByClass shields(const Army& army, int round) {
  ByClass shields{};
  for (const Leader& leader : army.leaders) {
    if (leader.hero->battle.kind != HeroSkill::SHIELD || !leader.hero->battle.fires(round))
      continue;
    double& shield = shields[class_number(leader.hero->cls)];
    shield = std::min(MOST_SHIELD, shield + leader.mult);
  }
  return shields;
}

// Spreads one hit over the line as it stands now and answers the damage dealt, overkill included.
double hit_line(Army& army, const std::array<int, CLASSES>& order, double damage,
                const ByClass& shields) {
  const int cls = line_class(army, order);
  if (cls < 0) return 0;
  double total = 0;
  for (const Stack& stack : army.stacks) {
    if (stack.cls == cls && stack.alive()) total += stack.count;
  }
  double dealt = 0;
  for (Stack& stack : army.stacks) {
    if (stack.cls != cls || !stack.alive()) continue;
    const double share = damage * stack.count / total * (1 - shields[cls]);
    stack.count -= std::min(stack.count, share / stack.stats.hp);
    dealt += share;
  }
  return dealt;
}

void apply(Army& attacker, Army& enemy, const Hits& hits, const ByClass& shields) {
  attacker.dealt += hit_line(enemy, FRONT, hits.front, shields);
  if (hits.back > 0) attacker.dealt += hit_line(enemy, BACK, hits.back, shields);
}

double power_left(const Army& army) {
  double power = 0;
  for (const Stack& stack : army.stacks) power += std::max(0.0, stack.count) * stack.unit_power;
  return power;
}

Dict losses(const Army& army) {
  Dict losses;
  for (const Stack& stack : army.stacks) {
    const int64_t lost = stack.start - stack.shown();
    if (lost >= 1 && stack.id != BOSS) losses.set(stack.id, lost);
  }
  return losses;
}

}  // namespace

Edit<BattleReport> fight(const View<BattleSide>& side_a, const View<BattleSide>& side_b) {
  Army a = make_army(side_a);
  Army b = make_army(side_b);
  List rounds;
  for (int round = 1; round <= ROUNDS && standing(a) && standing(b); ++round) {
    List events;
    const Hits from_a = strike(a, b, round, "a", events);
    const Hits from_b = strike(b, a, round, "b", events);
    const ByClass shields_a = shields(a, round), shields_b = shields(b, round);
    apply(a, b, from_a, shields_b);
    apply(b, a, from_b, shields_a);
    rounds.add(Edit<BattleRound>{
        {"round", round}, {"a", shown_counts(a)}, {"b", shown_counts(b)}, {"events", events}});
  }

  const double left_a = power_left(a), left_b = power_left(b);
  return {{"win", b.boss || left_b <= 0 || (left_a > 0 && left_a > left_b)},
          {"rounds", rounds},
          {"last_round", rounds.size()},
          {"a_losses", losses(a)},
          {"b_losses", losses(b)},
          {"a_left", shown_counts(a)},
          {"b_left", shown_counts(b)},
          {"damage_a", a.dealt},
          {"damage_b", b.dealt}};
}

int64_t army_power(const View<>& troops) {
  int64_t power = 0;
  for (auto [id, count] : troops) power += Troops::power(id) * count.whole();
  return power;
}

Edit<BattleSide> player_side(const GameCore& core, const View<>& troops, const Views<>& heroes,
                             std::string_view tank) {
  static constexpr std::string_view KEYS[] = {
      "inf_atk", "tank_atk", "art_atk", "inf_def", "tank_def", "art_def", "inf_hp",
      "tank_hp", "art_hp",   "all_atk", "all_def", "all_hp",   "atk_all"};
  Dict levels;
  for (const Value& hero : heroes) {
    levels.set(hero.view(),
               List{HeroRules::level(core, hero.view()), HeroRules::stars(core, hero.view())});
  }
  Dict bonus;
  for (const std::string_view key : KEYS) {
    bonus.set(key, Bonus::value(core, key) + Tech::bonus(tank, key));
  }
  return {{"troops", troops}, {"heroes", heroes}, {"levels", levels}, {"bonus", bonus}};
}

}  // namespace kelbrin::Battle
