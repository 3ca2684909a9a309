#include "game/rules/army_rules.h"

#include <algorithm>
#include <cmath>

#include "core/message_id.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/troops.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/base_rules.h"
#include "game/rules/battle.h"
#include "game/rules/bonus.h"
#include "game/rules/refusals.h"

namespace kelbrin::ArmyRules {

namespace {

// Of a building, to be changed; the hospital's is the healing. Empty when idle.
Edit<Job> own_job(GameCore& core, std::string_view building) {
  if (building == "hospital") return core.section<Job>("healing");
  EditMap<Job> training = core.map<Job>("training");
  return training.has(building) ? training.own(building) : Edit<Job>{};
}

void finish_training(GameCore& core, const std::string& building) {
  EditMap<Job> training = core.map<Job>("training");
  const View<Job> job = training[building];
  training.remove(building);
  const std::string troop = job.text("troop");
  const int64_t trained = job.whole("count");
  if (!Troops::known(troop) || trained <= 0) return;

  add(core, troop, trained);
  core.count("trained", trained);
  core.count("trained_" + std::string(Troops::class_of(troop)), trained);
  core.notify(I18n::note("Trained: %s × %d"_t, {MessageArg::troop(troop), trained}));
  core.touch(ChangeTopic::TRAINING);
}

void finish_healing(GameCore& core, const View<Job>& job) {
  const View<> troops = job.dict("troops");
  core.state.set("healing", Dict());
  int64_t healed = 0;
  for (auto [id, count] : troops) {
    add(core, id, count.whole());
    healed += count.whole();
  }
  core.count("healed", healed);
  core.notify(I18n::note("Hospital returned to duty: %d"_t, {healed}));
  core.touch(ChangeTopic::TRAINING);
}

}  // namespace

int64_t size_of(const View<>& troops) {
  int64_t sum = 0;
  for (auto [id, count] : troops) sum += count.whole();
  return sum;
}

int64_t count(const GameCore& core, std::string_view troop) {
  return core.map("troops").whole(troop);
}

void add(GameCore& core, std::string_view troop, int64_t amount) {
  Dict troops = core.map("troops");
  const int64_t left = troops.whole(troop) + amount;
  if (left > 0) {
    troops.set(troop, left);
  } else {
    troops.remove(troop);
  }
  core.touch(ChangeTopic::TROOPS);
  core.touch(ChangeTopic::POWER);
}

int64_t total(const GameCore& core, std::string_view troop_class) {
  int64_t sum = 0;
  for (auto [id, count] : core.map("troops")) {
    if (troop_class.empty() || Troops::class_of(id) == troop_class) sum += count.whole();
  }
  return sum;
}

int64_t wounded(const GameCore& core, std::string_view troop) {
  return core.map("wounded").whole(troop);
}

int64_t wounded_total(const GameCore& core) {
  return size_of(core.map("wounded"));
}

int64_t hospital_capacity(const GameCore& core) {
  return hospital_capacity(core, BaseRules::level(core, "hospital"));
}

int64_t hospital_capacity(const GameCore& core, int64_t level) {
  const auto room = static_cast<double>(Buildings::hospital_capacity(level));
  return to_whole(room * (1 + Bonus::value(core, "hospital_cap")));
}

bool has_hospital(const GameCore& core) {
  return hospital_capacity(core) > 0;
}

int64_t beds_left(const GameCore& core) {
  int64_t left = hospital_capacity(core) - wounded_total(core);
  for (const View<March> march : core.list<March>("marches")) left -= size_of(march.dict("hurt"));
  return left;
}

Casualties take_losses(GameCore& core, const View<>& losses) {
  Casualties casualties;
  int64_t room = std::max<int64_t>(0, hospital_capacity(core) - wounded_total(core));
  Dict wounded = core.map("wounded");
  for (auto [id, count] : losses) {
    const int64_t lost = count.whole();
    if (lost <= 0) continue;
    add(core, id, -lost);
    const int64_t saved = std::min(lost, room);
    room -= saved;
    if (saved > 0) wounded.set(id, wounded.whole(id) + saved);
    casualties.wounded += saved;
    casualties.dead += lost - saved;
  }
  core.touch(ChangeTopic::WOUNDED);
  return casualties;
}

int64_t highest_tier(const GameCore& core, std::string_view troop_class) {
  return Buildings::troop_tier(BaseRules::level(core, Troops::building(troop_class)));
}

View<Job> training(const GameCore& core, std::string_view building) {
  return core.map<Job>("training")[building];
}

double train_seconds(const GameCore& core, std::string_view troop, int64_t amount) {
  return Bonus::duration(core, "train_speed", Troops::seconds(troop) * static_cast<double>(amount));
}

CommandResult train(GameCore& core, std::string_view troop, int64_t amount) {
  if (!Troops::known(troop)) return {};
  const std::string_view building = Troops::building(Troops::class_of(troop));
  const int64_t level = BaseRules::level(core, building);
  if (level <= 0) return I18n::err("Build first: %s"_t, {MessageArg::building(building)});
  const int64_t tier = Troops::tier_of(troop);
  if (tier > Buildings::troop_tier(level)) {
    return I18n::err("Tier unlocks at building level %d"_t, {tier * 3 - 2});
  }
  if (!training(core, building).empty()) {
    return CommandResult::refused("The building is already training"_t);
  }
  amount = std::clamp<int64_t>(amount, 1, Buildings::batch(level));
  const ResourceCost cost = Troops::batch_cost(troop, amount);
  if (!core.pay(cost)) return Refusals::resources_short(core, cost);

  const double seconds = train_seconds(core, troop, amount);
  core.map<Job>("training")
      .set(building, Edit<Job>{{"troop", troop},
                               {"count", amount},
                               {"start", core.now()},
                               {"end", core.now() + seconds},
                               {"total", seconds}});
  core.touch(ChangeTopic::TRAINING);
  return CommandResult::done();
}

double heal_seconds(const GameCore& core) {
  double seconds = 0;
  for (auto [id, count] : core.map("wounded")) seconds += Troops::heal_seconds(id, count.whole());
  return Bonus::duration(core, "heal_speed", seconds);
}

Dict heal_cost(const GameCore& core) {
  Dict cost;
  for (auto [id, count] : core.map("wounded")) {
    for (auto [resource, amount] : Troops::heal_cost(id, count.whole()))
      cost.add(resource, amount.num());
  }
  return cost;
}

CommandResult heal(GameCore& core) {
  if (wounded_total(core) <= 0) return CommandResult::refused("No wounded"_t);
  if (!core.section<Job>("healing").empty()) return CommandResult::refused("Already healing"_t);
  const ResourceCost cost = heal_cost(core);
  if (!core.pay(cost)) return Refusals::resources_short(core, cost);

  const double seconds = std::max(1.0, heal_seconds(core));
  core.state.set("healing", Edit<Job>{{"troops", core.map("wounded")},
                                      {"start", core.now()},
                                      {"end", core.now() + seconds},
                                      {"total", seconds}});
  core.state.set("wounded", Dict());
  core.touch(ChangeTopic::WOUNDED);
  core.touch(ChangeTopic::TRAINING);
  return CommandResult::done();
}

void tick(GameCore& core) {
  std::vector<std::string> due;
  for (const auto& [building, job] : core.map<Job>("training")) {
    if (job.num("end") <= core.now()) due.emplace_back(building);
  }
  for (const std::string& building : due) finish_training(core, building);

  const View<Job> healing = core.section<Job>("healing");
  if (!healing.empty() && healing.num("end") <= core.now()) finish_healing(core, healing);
}

bool speed(GameCore& core, std::string_view building, double seconds) {
  Edit<Job> job = own_job(core, building);
  if (job.empty()) return false;
  job.add("end", -seconds);
  core.touch(ChangeTopic::TRAINING);
  return true;
}

int64_t power(const GameCore& core) {
  int64_t sum = Battle::army_power(core.map("troops"));
  for (const View<March> march : core.list<March>("marches"))
    sum += Battle::army_power(march.dict("troops"));
  return sum;
}

Dict best_army(const GameCore& core, int64_t limit) {
  Dict army;
  int64_t left = limit;
  for (const std::string_view troop_class : Troops::FRONT_ORDER) {
    int64_t share = limit / 3;
    for (int64_t tier = Troops::MAX_TIER; tier >= 1 && share > 0; --tier) {
      const std::string id = Troops::id_of(troop_class, tier);
      const int64_t taken = std::min(share, count(core, id));
      if (taken <= 0) continue;
      army.set(id, taken);
      share -= taken;
      left -= taken;
    }
  }
  for (auto [id, at_home] : core.map("troops")) {
    if (left <= 0) break;
    const int64_t taken = std::min(left, at_home.whole() - army.whole(id));
    if (taken <= 0) continue;
    army.set(id, army.whole(id) + taken);
    left -= taken;
  }
  return army;
}

int64_t march_limit(const GameCore& core) {
  return march_limit(core, BaseRules::level(core, "command"));
}

int64_t march_limit(const GameCore& core, int64_t command_level) {
  return Buildings::march_size(command_level) + to_whole(Bonus::value(core, "march_size"));
}

}  // namespace kelbrin::ArmyRules
