#include "game/rules/world_map.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <memory>

#include "core/format.h"
#include "core/lock.h"
#include "core/message_id.h"
#include "core/text.h"
#include "game/catalogue/bots.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/troops.h"
#include "game/game_core.h"
#include "game/rules/battle.h"
#include "game/rules/conquest_rules.h"
#include "game/rules/world_bake.h"
#include "game/rules/world_generator.h"
#include "game/rules/world_relief.h"

namespace kelbrin::WorldMap {

namespace {

constexpr int64_t FLAT_VERSION = 3, RELIEF_VERSION = 1001;

struct World {
  explicit World(bool flat) : relief(flat), sites(WorldGenerator::place_sites(flat, relief)) {
    relief.settle(sites);
  }
  explicit World(const View<WorldBake>& baked)
      : relief(WorldBake::relief(baked)),
        sites(WorldBake::sites(baked)),
        pictures(baked.dict("pictures")) {}
  WorldRelief relief;
  std::vector<WorldSite> sites;
  View<> pictures;
};

bool is_flat = true, is_fresh = false;
std::atomic<int> times_forgotten = 0;
Lock making;
std::unique_ptr<const World> owned;
std::atomic<const World*> made = nullptr;

std::unique_ptr<const World> make_world() {
  if (!is_fresh) {
    if (const auto baked = WorldBake::load_valid()) return std::make_unique<World>(*baked);
  }
  return std::make_unique<World>(is_flat);
}

// A server and players' games may ask from several threads.
const World& world() {
  if (const World* known = made.load(std::memory_order_acquire)) return *known;
  const Locked lock(making);
  if (!owned) owned = make_world();
  made.store(owned.get(), std::memory_order_release);
  return *owned;
}

double real(int64_t number) {
  return static_cast<double>(number);
}

int64_t squared_distance(Cell a, Cell b) {
  const int64_t x = a.x - b.x, y = a.y - b.y;
  return x * x + y * y;
}

int64_t tier_of(int64_t level) {
  return std::clamp<int64_t>(1 + (level - 1) / 3, 1, Troops::MAX_TIER);
}

Edit<BattleSide> make_army(double units, int64_t level, double bonus_step) {
  Dict troops;
  for (size_t i = 0; i < Troops::FRONT_ORDER.size(); ++i) {
    const int64_t amount = to_nearest(units * ConquestRules::MIXES[modulo(level, 4)][i]);
    if (amount > 0) troops.set(Troops::id_of(Troops::FRONT_ORDER[i], tier_of(level)), amount);
  }
  const double bonus = bonus_step * real(level);
  return {{"troops", troops},
          {"heroes", List()},
          {"bonus", Dict{{"all_atk", bonus}, {"all_def", bonus}, {"all_hp", bonus}}}};
}

}  // namespace

int radius(WorldSite::Kind kind) {
  return kind == WorldSite::Kind::BASE ? 3 : 2;
}

bool flat() {
  return is_flat;
}

void set_flat(bool on) {
  is_flat = on;
  reset_cache();
}

void reset_cache() {
  made = nullptr;
  owned.reset();
  ++times_forgotten;
}

void force_fresh(bool on) {
  is_fresh = on;
}

Edit<WorldBake> bake_fresh() {
  const bool before = std::exchange(is_fresh, true);
  reset_cache();
  Edit<WorldBake> record = WorldBake::make(relief(), sites());
  is_fresh = before;
  return record;
}

std::string_view baked_picture(std::string_view name) {
  return world().pictures.view(name);
}

int edition() {
  return times_forgotten;
}

int64_t version() {
  return is_flat ? FLAT_VERSION : RELIEF_VERSION;
}

const std::vector<WorldSite>& sites() {
  return world().sites;
}

const WorldRelief& relief() {
  return world().relief;
}

const WorldSite* site(std::string_view id) {
  if (!id.starts_with('s')) return nullptr;
  const int64_t number = read_whole(id.substr(1), -1);
  if (number < 0 || number >= static_cast<int64_t>(sites().size())) return nullptr;
  const WorldSite& site = sites()[number];
  return site.id == id ? &site : nullptr;
}

std::vector<const WorldSite*> sites_in(const CellRect& cells) {
  std::vector<const WorldSite*> found;
  for (const WorldSite& site : sites()) {
    if (cells.contains(site.cell)) found.push_back(&site);
  }
  return found;
}

std::vector<const WorldSite*> sites_near(Vec2 point, double distance) {
  std::vector<const WorldSite*> found;
  for (const WorldSite& site : sites()) {
    if (site.cell.centre().distance(point) <= distance) found.push_back(&site);
  }
  return found;
}

bool claimed(const GameCore& core, const WorldSite& site) {
  return core.claimed.has(site.id);
}

bool hidden(const GameCore& core, const WorldSite& site) {
  return claimed(core, site) || (core.hide_free_bases && site.kind == WorldSite::Kind::BASE);
}

std::vector<const WorldSite*> nearest(const GameCore& core,
                                      std::initializer_list<WorldSite::Kind> kinds) {
  std::vector<const WorldSite*> found;
  for (const WorldSite& site : sites()) {
    if (std::find(kinds.begin(), kinds.end(), site.kind) != kinds.end() && !claimed(core, site))
      found.push_back(&site);
  }
  std::stable_sort(found.begin(), found.end(), [&](const WorldSite* a, const WorldSite* b) {
    return squared_distance(a->cell, core.home_cell) < squared_distance(b->cell, core.home_cell);
  });
  return found;
}

int64_t field_amount(int64_t level) {
  return Buildings::nice(20000 * std::pow(1.8, real(level - 1)));
}

double gather_rate(int64_t level) {
  return 6000 * std::pow(1.45, real(level - 1));
}

Edit<BattleSide> camp_army(int64_t level) {
  return make_army(std::round(60 * std::pow(real(level), 1.35)), level, 0.03);
}

Edit<BattleSide> base_army(int64_t level) {
  Edit<BattleSide> army = make_army(std::round(90 * std::pow(real(level), 1.4)), level, 0.035);
  army.own_dict("bonus").add("all_def", 0.1);
  return army;
}

Edit<BattleSide> site_army(const WorldSite& site) {
  return site.kind == WorldSite::Kind::BASE ? base_army(site.level) : camp_army(site.level);
}

Edit<BattleSide> raid_army(double power, int64_t level) {
  double unit_power = 0;
  for (const std::string_view troop_class : Troops::FRONT_ORDER) {
    unit_power += real(Troops::power(Troops::id_of(troop_class, tier_of(level))));
  }
  unit_power /= real(std::size(Troops::FRONT_ORDER));
  return make_army(std::max(30.0, power / std::max(1.0, unit_power)), level, 0.02);
}

int64_t army_power(const View<BattleSide>& army) {
  return to_whole(real(Battle::army_power(army.dict("troops"))) *
                  (1 + army.dict("bonus").num("all_atk")));
}

RewardBundle camp_reward(int64_t level) {
  Dict reward{{Res::GOLD, Buildings::nice(1500 * std::pow(real(level), 1.3))},
              {"xp_100", 2 + level / 3}};
  if (level >= 5) reward.set(Res::STEEL, Buildings::nice(800 * std::pow(real(level), 1.25)));
  if (level >= 10) reward.set("speed_5m", 1 + level / 10);
  if (level % 5 == 0) reward.set("chest_common", 1);
  return reward;
}

RewardBundle base_loot(int64_t level) {
  Dict loot{{Res::GOLD, Buildings::nice(4000 * std::pow(real(level), 1.35))},
            {Res::STEEL, Buildings::nice(2200 * std::pow(real(level), 1.3))}};
  if (level >= 8) loot.set(Res::OIL, Buildings::nice(900 * std::pow(real(level), 1.3)));
  if (level >= 15) loot.set("chest_rare", 1);
  return loot;
}

MessageId camp_name(int64_t level) {
  if (level >= 20) return "Raider fortress"_t;
  return level >= 10 ? "Raider camp"_t : "Raider outpost"_t;
}

MessageId field_about(std::string_view resource) {
  if (resource == Res::GOLD) {
    return "A gold ore outcrop: the squad mines gold and brings it to base."_t;
  }
  if (resource == Res::STEEL) {
    return "A dump of wrecked vehicles: the squad strips it for steel and brings it to base."_t;
  }
  return "Oil right at the surface: the squad pumps it into barrels and brings it to base."_t;
}

Message site_name(const WorldSite* site, double player_power) {
  if (!site) return "Target"_t;
  switch (site->kind) {
    case WorldSite::Kind::FIELD:
      if (site->res == Res::GOLD) return "Ore field"_t;
      return site->res == Res::STEEL ? "Scrapyard"_t : "Oil patch"_t;
    case WorldSite::Kind::CAMP:
      return camp_name(site->level);
    case WorldSite::Kind::BASE:
      break;
  }
  const BotGeneral general = Bots::general(site->general, player_power);
  return {MessageId::from_data("[%s] %s"), {general.tag, general.name}};
}

double travel_seconds(Cell from, Cell to, double speed_bonus) {
  const double distance = std::sqrt(real(squared_distance(from, to)));
  return std::max(5.0, distance * SECONDS_PER_CELL / (1 + speed_bonus));
}

}  // namespace kelbrin::WorldMap
