/*
 * Spends items from the bag and shortens running timers for items or diamonds. use() looks up what
 * an item does and passes the work on: experience to the heroes, points to VIP, seconds to
 * whatever runs the timer. Timers go by text names, and both job_of(), which reads a job, and
 * speed_timer(), which shortens it, pick the job from that name, so a new kind of timer needs a
 * branch in each. The last functions price missing resources in diamonds and buy them.
 */
#include "game/rules/item_rules.h"

#include <algorithm>
#include <cmath>

#include "core/message_id.h"
#include "game/catalogue/features.h"
#include "game/catalogue/items.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/troops.h"
#include "game/game_core.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/hero_rules.h"
#include "game/rules/refusals.h"
#include "game/rules/research_rules.h"
#include "game/rules/vip_rules.h"
#include "game/rules/war_rules.h"

namespace kelbrin::ItemRules {

namespace {

struct Price {
  std::string_view resource;
  // Units that one diamond buys, so a larger number means a cheaper resource.
  double per_diamond;
};
// Opened at once; the others stay in the bag.
constexpr int64_t MOST_CHESTS = 10'000;
constexpr Price PRICES[] = {{Res::GOLD, 150}, {Res::STEEL, 90}, {Res::OIL, 60}};

// The running job behind a timer, empty when idle or when the name is none of a timer.
View<Job> job_of(const GameCore& core, std::string_view timer) {
  if (timer == HEAL_TIMER) return core.section<Job>("healing");
  if (timer == RESEARCH_TIMER) return ResearchRules::active(core);
  // What follows the prefix is the id of the building whose job is meant.
  if (timer.starts_with(BUILD_TIMER))
    return BaseRules::build_of(core, timer.substr(BUILD_TIMER.size()));
  if (timer.starts_with(TRAIN_TIMER))
    return ArmyRules::training(core, timer.substr(TRAIN_TIMER.size()));
  return {};
}

bool fits(const ItemUse& use, std::string_view timer) {
  // Unless it is "any", the target is compared as a prefix, so one item can fit the timers of many
  // buildings.
  return use.target == "any" || timer.starts_with(use.target);
}

// Runs the boost longer; its strength does not add up.
void extend_boost(GameCore& core, std::string_view key, double share, double seconds) {
  EditMap<Boost> boosts = core.map<Boost>("boosts");
  // A running boost is extended from its end, an expired or missing one starts now. With 2 hours
  // left, an 8-hour item makes it end 10 hours from now.
  const double from = std::max(core.now(), boosts[key].num("end"));
  // The new strength replaces the old one for the time that was still left as well.
  boosts.set(key, Edit<Boost>{{"pct", share}, {"end", from + seconds}});
}

CommandResult grant_got(GameCore& core, const RewardBundle& got) {
  core.grant(got, {}, false);
  return CommandResult::done({{"got", got}});
}

CommandResult speed_up(GameCore& core, std::string_view item, const ItemUse& use, int64_t count,
                       std::string_view timer) {
  if (!fits(use, timer)) return CommandResult::refused("This item speeds up something else"_t);
  if (!speed_timer(core, timer, use.amount * static_cast<double>(count))) {
    return CommandResult::refused("Nothing to speed up"_t);
  }
  // All the items are spent once the timer moved, even if fewer would have finished the job.
  core.add_item(item, -count);
  core.count("speedups", count);
  return CommandResult::done();
}

RewardBundle open_chests(GameCore& core, std::string_view table, int64_t count) {
  Dict got;
  const auto rows = Items::chest(table);
  // A chest without rows gives an empty bundle; the check keeps the draw from running on an empty
  // table.
  for (int64_t i = 0; i < count && !rows.empty(); ++i) {
    for (const Amount& amount : core.pick_weighted(rows).bundle) {
      // Adds up by id, so three chests with 5, 5 and 10 of the same item become one entry of 20.
      got.set(amount.id, got.whole(amount.id) + amount.count);
    }
  }
  return got;
}

}  // namespace

CommandResult use(GameCore& core, std::string_view item, int64_t count, std::string_view target) {
  // A count of zero or less is treated as one, which also keeps the removals below from adding
  // items.
  count = std::max<int64_t>(1, count);
  if (core.item_count(item) < count) return CommandResult::refused("Not enough items"_t);
  const ItemUse use = Items::use_of(item);
  const auto times = static_cast<double>(count);
  switch (use.kind) {
    // These act first and are spent only when that worked.
    case ItemUse::Kind::SPEED:
      return speed_up(core, item, use, count, target);
    case ItemUse::Kind::XP: {
      if (target.empty()) return CommandResult::refused("Choose a hero"_t);
      CommandResult result = HeroRules::add_xp(core, target, to_whole(use.amount * times));
      // At the level cap add_xp() refuses and the items stay in the bag.
      if (result) core.add_item(item, -count);
      return result;
    }
    case ItemUse::Kind::RES:
      core.add_item(item, -count);
      return grant_got(core, {{use.target, to_whole(use.amount * times)}});
    case ItemUse::Kind::CHEST:
      // Has to come before the removal, or the chests above the limit would be spent unopened.
      count = std::min(count, MOST_CHESTS);
      core.add_item(item, -count);
      return grant_got(core, open_chests(core, use.target, count));
    case ItemUse::Kind::BOOST:
      core.add_item(item, -count);
      // Several items add time and not strength: two of 8 hours give 8 * 3600 * 2 = 57,600
      // seconds.
      extend_boost(core, use.target, use.amount, use.hours * 3600 * times);
      core.touch(ChangeTopic::BOOSTS);
      core.touch(ChangeTopic::SLOTS);
      return CommandResult::done();
    case ItemUse::Kind::BUILDER:
      core.add_item(item, -count);
      // Kept among the boosts under a fixed key, so further items lengthen it in the same way.
      extend_boost(core, "builder", 1, use.hours * 3600 * times);
      core.touch(ChangeTopic::BUILDS);
      return CommandResult::done();
    case ItemUse::Kind::VIP:
      core.add_item(item, -count);
      VipRules::add_points(core, to_whole(use.amount * times));
      return CommandResult::done();
    default:
      // Tokens for heroes and for recruiting end up here and are not spent.
      return CommandResult::refused("This item is used in its own section"_t);
  }
}

bool is_of_use(const GameCore& core, std::string_view reward) {
  // A hero reward is not an item, so it is answered before the item lookup.
  if (reward.starts_with("hero:")) return Features::on("heroes");
  const ItemUse use = Items::use_of(reward);
  switch (use.kind) {
    case ItemUse::Kind::XP:
    case ItemUse::Kind::SHARDS:
    case ItemUse::Kind::RECRUIT:
      return Features::on("heroes");
    case ItemUse::Kind::SPEED:
      return use.target != "research" || Features::on("research");
    case ItemUse::Kind::BOOST:
      return use.target != "shield" || !WarRules::peaceful(core);
    case ItemUse::Kind::CHEST:
      // A chest is of use as soon as one of its possible contents is. Chests inside chests are
      // followed too, so a chest must not contain itself, directly or through another.
      return std::ranges::any_of(Items::chest(use.target), [&core](const ChestRow& row) {
        return std::ranges::any_of(
            row.bundle, [&core](const Amount& amount) { return is_of_use(core, amount.id); });
      });
    case ItemUse::Kind::BUILDER:
      return !VipRules::has_builder(core);
    default:
      return true;
  }
}

TimerState timer_state(const GameCore& core, std::string_view timer) {
  const View<Job> job = job_of(core, timer);
  if (job.empty()) return {};
  // A job past its end has 0 seconds left. The total falls back to 1, so a share worked out from
  // the two does not divide by zero.
  return {std::max(0.0, job.num("end") - core.now()), job.num("total", 1)};
}

bool speed_timer(GameCore& core, std::string_view timer, double seconds) {
  if (timer == HEAL_TIMER) return ArmyRules::speed(core, "hospital", seconds);
  if (timer == RESEARCH_TIMER) return ResearchRules::speed(core, seconds);
  if (timer.starts_with(BUILD_TIMER))
    return BaseRules::speed(core, timer.substr(BUILD_TIMER.size()), seconds);
  if (!timer.starts_with(TRAIN_TIMER)) return false;
  // The hospital is no training building, though its job is sped up under that name.
  const std::string_view building = timer.substr(TRAIN_TIMER.size());
  // A name that matches no timer gives false, which speed_up() turns into a refusal before any
  // item is spent.
  return building != "hospital" && ArmyRules::speed(core, building, seconds);
}

std::vector<std::string> speed_items_for(const GameCore& core, std::string_view timer) {
  std::vector<const Item*> fitting;
  for (const Item& item : Items::DEFS) {
    if (item.use.kind == ItemUse::Kind::SPEED && fits(item.use, timer) &&
        core.item_count(item.id) > 0) {
      fitting.push_back(&item);
    }
  }
  // The shortest speed-ups come first; those of equal length keep their catalogue order.
  std::stable_sort(fitting.begin(), fitting.end(),
                   [](const Item* a, const Item* b) { return a->use.amount < b->use.amount; });
  std::vector<std::string> ids;
  for (const Item* item : fitting) ids.emplace_back(item->id);
  return ids;
}

CommandResult finish_diamonds(GameCore& core, std::string_view timer) {
  const double left = timer_state(core, timer).left;
  // Catches idle timers and finished jobs before anything is paid.
  if (left <= 0) return CommandResult::refused("Nothing to speed up"_t);
  if (!core.pay({{Res::DIAMONDS, BaseRules::diamonds_for(left)}}))
    return Refusals::diamonds_short();
  // One second more than is left puts the end clearly in the past, so no rounding can leave the
  // job unfinished after it was paid for.
  speed_timer(core, timer, left + 1);
  core.count("speedups");
  return CommandResult::done();
}

int64_t lack_diamonds(const View<>& lack) {
  double sum = 0;
  // The shares are added before rounding up: 75 gold, 45 steel and 60 oil make 0.5 + 0.5 + 1 = 2
  // diamonds, where rounding each would make 3. A negative lack counts as 0 and does not lower the
  // price of the others.
  for (const Price& price : PRICES)
    sum += std::max(0.0, lack.num(price.resource)) / price.per_diamond;
  return to_whole(std::ceil(sum));
}

CommandResult buy_lack(GameCore& core, const View<>& lack) {
  const auto price = static_cast<double>(lack_diamonds(lack));
  // Nothing lacking counts as success, so a caller can go on without a case of its own.
  if (price <= 0) return CommandResult::done();
  if (core.res(Res::DIAMONDS) < price) return Refusals::diamonds_short();
  core.add_res(Res::DIAMONDS, -price);
  for (const Price& row : PRICES) {
    // Gives exactly the missing amount, not what the rounded-up price would buy. Resources outside
    // the price table are neither charged nor given.
    if (const double amount = lack.num(row.resource); amount > 0)
      core.add_res(row.resource, amount);
  }
  return CommandResult::done();
}

}  // namespace kelbrin::ItemRules
