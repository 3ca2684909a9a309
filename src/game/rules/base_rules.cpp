#include "game/rules/base_rules.h"

#include <algorithm>
#include <cmath>

#include "core/message_id.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/shop.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/bonus.h"
#include "game/rules/item_rules.h"
#include "game/rules/refusals.h"
#include "game/rules/vip_rules.h"

namespace kelbrin::BaseRules {

namespace {

// Position of the plot's job in the build queue, -1 when none runs.
int64_t job_index(const GameCore& core, Buildings::PlotId slot) {
  const Views<Job> builds = core.list<Job>("builds");
  for (size_t i = 0; i < builds.size(); ++i) {
    if (builds[i].view("slot") == slot) return static_cast<int64_t>(i);
  }
  return -1;
}

// The plot's running job, to be changed; empty when none.
Edit<Job> own_build(GameCore& core, Buildings::PlotId slot) {
  const int64_t index = job_index(core, slot);
  return index < 0 ? Edit<Job>{} : core.list<Job>("builds")[index];
}

void complete(GameCore& core, Buildings::PlotId slot, int64_t to) {
  const std::string_view type = Buildings::type_of(slot);
  // What was made so far is paid at the old rate.
  if (!Buildings::produces(type).empty() && level(core, slot) > 0) collect(core, slot, false);

  Edit<Plot> plot = core.map<Plot>("slots").own(slot);
  plot.set("level", to);
  if (!plot.has("since")) plot.set("since", core.now());

  core.count("build_done");
  core.count("build_levels");
  core.notify(I18n::note("%s: level %d"_t, {MessageArg::building(type), to}));
  core.touch(ChangeTopic::SLOTS);
  core.touch(ChangeTopic::BUILDS);
  core.touch(ChangeTopic::POWER);
}

// What a production order that has run out since then has brought: whoever gives one before he
// leaves finds it when he comes back.
double from_ended_order(const GameCore& core, Buildings::PlotId slot, double since) {
  const View<Boost> order = core.map<Boost>("boosts")["prod_all"];
  const double end = order.num("end");
  if (end > core.now() || end <= since) return 0;  // while it runs, the rate has it
  const int64_t hourly = Buildings::rate(Buildings::type_of(slot), level(core, slot));
  const double hours = std::min((end - since) / 3600, stored_hours(core));
  return static_cast<double>(hourly) * order.num("pct") * hours;
}

CommandResult queue_full() {
  return CommandResult::refused("All builders are busy"_t, {{"code", "queue"}});
}

}  // namespace

int64_t level(const GameCore& core, Buildings::PlotId slot) {
  return core.map<Plot>("slots")[slot].whole("level");
}

int64_t type_level(const GameCore& core, std::string_view type) {
  int64_t best = 0;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    if (slot.type == type) best = std::max(best, level(core, slot.id));
  }
  return best;
}

int64_t hq(const GameCore& core) {
  return level(core, "hq");
}

bool unlocked(const GameCore& core, Buildings::PlotId slot) {
  const BuildingSlot* row = Buildings::slot(slot);
  return row && hq(core) >= row->unlock;
}

View<Job> build_of(const GameCore& core, Buildings::PlotId slot) {
  const int64_t index = job_index(core, slot);
  return index < 0 ? View<Job>() : core.list<Job>("builds")[index];
}

int64_t queue_limit(const GameCore& core) {
  return VipRules::has_builder(core) || Bonus::boost_left(core, "builder") > 0 ? 2 : 1;
}

bool queue_free(const GameCore& core) {
  return static_cast<int64_t>(core.list<Job>("builds").size()) < queue_limit(core);
}

CommandResult check(const GameCore& core, Buildings::PlotId slot) {
  const BuildingSlot* row = Buildings::slot(slot);
  if (!unlocked(core, slot)) return I18n::err("Unlocks at HQ %d"_t, {row ? row->unlock : 0});
  const int64_t next = level(core, slot) + 1;
  if (next > Buildings::MAX_LEVEL) return CommandResult::refused("Max level"_t);
  if (job_index(core, slot) >= 0) return CommandResult::refused("Already building"_t);
  for (const Buildings::Need& need : Buildings::needs(slot, next)) {
    if (level(core, need.slot) < need.level) {
      return I18n::err("Requires: %s Lv. %d"_t,
                       {MessageArg::building(Buildings::type_of(need.slot)), need.level});
    }
  }
  return CommandResult::done();
}

std::string block_reason(const GameCore& core, Buildings::PlotId slot) {
  return I18n::show(check(core, slot).record());
}

std::string_view plot_to_build(const GameCore& core, std::string_view asked) {
  int64_t lowest = Buildings::MAX_LEVEL;
  if (level(core, asked) < lowest && job_index(core, asked) < 0) return asked;
  std::string_view found;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    const int64_t now = level(core, slot.id);
    if (now >= lowest || !Features::slot(slot.id) || !check(core, slot.id)) continue;
    found = slot.id;
    lowest = now;
  }
  return found;
}

bool anything_to_build(const GameCore& core) {
  return std::ranges::any_of(Buildings::SLOTS, [&core](const BuildingSlot& slot) {
    const int64_t begun = level(core, slot.id) + (job_index(core, slot.id) < 0 ? 0 : 1);
    return begun < Buildings::MAX_LEVEL && Features::slot(slot.id);
  });
}

double build_seconds(const GameCore& core, Buildings::PlotId slot, int64_t level) {
  return Bonus::duration(core, "build_speed",
                         Buildings::build_seconds(Buildings::type_of(slot), level));
}

double remaining(const GameCore& core, const View<Job>& job) {
  return std::max(0.0, job.num("end") - core.now());
}

int64_t diamonds_for(double seconds) {
  return seconds > 0 ? to_whole(std::ceil(seconds / 60 * 0.5)) + 1 : 0;
}

double free_seconds(const GameCore& core) {
  return FREE_SECONDS + 60 * Shop::vip_perk(VipRules::level(core), "free_minutes");
}

int64_t instant_price(const GameCore& core, Buildings::PlotId slot) {
  const int64_t next = level(core, slot) + 1;
  const ResourceCost lack = core.lack(Buildings::cost(Buildings::type_of(slot), next));
  return ItemRules::lack_diamonds(lack) + diamonds_for(build_seconds(core, slot, next));
}

CommandResult start(GameCore& core, Buildings::PlotId slot) {
  if (CommandResult allowed = check(core, slot); !allowed) return allowed;
  if (!queue_free(core)) return queue_full();
  const int64_t next = level(core, slot) + 1;
  const ResourceCost cost = Buildings::cost(Buildings::type_of(slot), next);
  if (!core.pay(cost)) return Refusals::resources_short(core, cost);

  const double seconds = build_seconds(core, slot, next);
  core.list<Job>("builds").add(Edit<Job>{{"slot", slot},
                                         {"to", next},
                                         {"start", core.now()},
                                         {"end", core.now() + seconds},
                                         {"total", seconds},
                                         {"helps", 0}});
  core.count("build_started");
  core.touch(ChangeTopic::BUILDS);
  return CommandResult::done();
}

CommandResult finish_free(GameCore& core, Buildings::PlotId slot) {
  Edit<Job> job = own_build(core, slot);
  if (job.empty()) return CommandResult::refused("Nothing building"_t);
  const double window = free_seconds(core);
  if (remaining(core, job) > window) {
    return I18n::err("Free only in the last %d min"_t, {to_whole(window / 60)});
  }
  job.set("end", core.now());
  core.touch(ChangeTopic::BUILDS);
  return CommandResult::done();
}

CommandResult finish_diamonds(GameCore& core, Buildings::PlotId slot) {
  Edit<Job> job = own_build(core, slot);
  if (job.empty()) return CommandResult::refused("Nothing building"_t);
  if (!core.pay({{Res::DIAMONDS, diamonds_for(remaining(core, job))}}))
    return Refusals::diamonds_short();
  job.set("end", core.now());
  core.count("speedups");
  core.touch(ChangeTopic::BUILDS);
  return CommandResult::done();
}

CommandResult instant(GameCore& core, Buildings::PlotId slot) {
  if (CommandResult allowed = check(core, slot); !allowed) return allowed;
  if (!queue_free(core)) return queue_full();
  const auto price = static_cast<double>(instant_price(core, slot));
  if (core.res(Res::DIAMONDS) < price) return Refusals::diamonds_short();

  const ResourceCost cost = Buildings::cost(Buildings::type_of(slot), level(core, slot) + 1);
  const ResourceCost lack = core.lack(cost);
  core.add_res(Res::DIAMONDS, -price);
  for (auto [id, amount] : lack) core.add_res(id, amount.num());
  CommandResult result = start(core, slot);
  if (!result) return result;
  own_build(core, slot).set("end", core.now());
  core.count("speedups");
  return CommandResult::done();
}

std::vector<std::string> tick(GameCore& core) {
  std::vector<std::string> done;
  Edits<Job> builds = core.list<Job>("builds");
  for (size_t i = builds.size(); i-- > 0;) {
    const View<Job> job = builds[i];
    if (job.num("end") > core.now()) continue;
    builds.remove(i);
    const std::string slot = job.text("slot");
    if (!Buildings::slot(slot)) continue;
    complete(core, slot, job.whole("to"));
    done.push_back(slot);
  }
  return done;
}

bool speed(GameCore& core, Buildings::PlotId slot, double seconds) {
  Edit<Job> job = own_build(core, slot);
  if (job.empty()) return false;
  job.add("end", -seconds);
  core.touch(ChangeTopic::BUILDS);
  return true;
}

double rate(const GameCore& core, Buildings::PlotId slot) {
  return rate(core, Buildings::type_of(slot), level(core, slot));
}

double rate(const GameCore& core, std::string_view type, int64_t level) {
  const std::string_view resource = Buildings::produces(type);
  if (resource.empty()) return 0;
  const auto base = static_cast<double>(Buildings::rate(type, level));
  if (base <= 0) return 0;
  return base *
         (1 + Bonus::value(core, "prod_" + std::string(resource)) + Bonus::value(core, "prod_all"));
}

double stored_hours(const GameCore& core) {
  return Buildings::STORE_HOURS + Bonus::value(core, "store_hours");
}

double capacity(const GameCore& core, Buildings::PlotId slot) {
  return rate(core, slot) * stored_hours(core);
}

double pending(const GameCore& core, Buildings::PlotId slot) {
  const double hourly = rate(core, slot);
  if (hourly <= 0) return 0;
  const double since = core.map<Plot>("slots")[slot].num("since", core.now());
  return std::min(hourly * stored_hours(core), hourly * std::max(0.0, core.now() - since) / 3600) +
         from_ended_order(core, slot, since);
}

int64_t collect(GameCore& core, Buildings::PlotId slot, bool counted) {
  EditMap<Plot> slots = core.map<Plot>("slots");
  if (!slots.has(slot)) return 0;
  const int64_t amount = to_whole(pending(core, slot));
  slots.own(slot).set("since", core.now());
  if (amount >= 1) {
    core.add_res(Buildings::produces(Buildings::type_of(slot)), static_cast<double>(amount));
    if (counted) core.count("collect");
  }
  core.touch(ChangeTopic::SLOTS);
  return amount;
}

Dict collect_all(GameCore& core) {
  Dict got;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    const std::string_view resource = Buildings::produces(slot.type);
    if (resource.empty() || level(core, slot.id) <= 0) continue;
    const int64_t amount = collect(core, slot.id);
    if (amount > 0) got.set(resource, got.whole(resource) + amount);
  }
  return got;
}

double income_per_hour(const GameCore& core, std::string_view resource) {
  double sum = 0;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    if (Buildings::produces(slot.type) == resource) sum += rate(core, slot.id);
  }
  return sum;
}

int64_t power(const GameCore& core) {
  int64_t sum = 0;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    sum += Buildings::power(slot.type, level(core, slot.id));
  }
  return sum;
}

}  // namespace kelbrin::BaseRules
