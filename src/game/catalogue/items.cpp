#include "game/catalogue/items.h"

#include "core/text.h"
#include "game/catalogue/bonuses.h"
#include "game/catalogue/heroes.h"
#include "game/catalogue/resources.h"
#include "game/i18n.h"
#include "game/time_text.h"

namespace kelbrin {
namespace {

using Kind = ItemUse::Kind;

constexpr ItemUse res(std::string_view id, double amount) {
  return {Kind::RES, id, amount};
}
constexpr ItemUse speed(std::string_view timer, double seconds) {
  return {Kind::SPEED, timer, seconds};
}
constexpr ItemUse boost(BonusName key, double share, double hours) {
  return {Kind::BOOST, key, share, hours};
}

constexpr MessageId MANUAL = "Field manual"_t;

}  // namespace

// One item a row.
// clang-format off
constinit const std::array<Item, 41> Items::DEFS = {{
    {"gold_1k", "Gold"_t, "res", 0, "1K", res(Res::GOLD, 1000)},
    {"gold_10k", "Gold"_t, "res", 1, "10K", res(Res::GOLD, 10000)},
    {"gold_100k", "Gold"_t, "res", 2, "100K", res(Res::GOLD, 100000)},
    {"gold_1m", "Gold"_t, "res", 3, "1M", res(Res::GOLD, 1000000)},
    {"steel_1k", "Steel"_t, "res", 0, "1K", res(Res::STEEL, 1000)},
    {"steel_10k", "Steel"_t, "res", 1, "10K", res(Res::STEEL, 10000)},
    {"steel_100k", "Steel"_t, "res", 2, "100K", res(Res::STEEL, 100000)},
    {"oil_1k", "Oil"_t, "res", 0, "1K", res(Res::OIL, 1000)},
    {"oil_10k", "Oil"_t, "res", 1, "10K", res(Res::OIL, 10000)},
    {"oil_100k", "Oil"_t, "res", 2, "100K", res(Res::OIL, 100000)},
    {"diamonds_50", "Diamonds"_t, "res", 2, "50", res(Res::DIAMONDS, 50)},

    {"speed_1m", "Speedup"_t, "speed", 0, "1m", speed("any", 60)},
    {"speed_5m", "Speedup"_t, "speed", 0, "5m", speed("any", 300)},
    {"speed_1h", "Speedup"_t, "speed", 1, "1h", speed("any", 3600)},
    {"speed_8h", "Speedup"_t, "speed", 2, "8h", speed("any", 28800)},
    {"speed_24h", "Speedup"_t, "speed", 3, "24h", speed("any", 86400)},
    {"build_5m", "Build speedup"_t, "speed", 0, "5m", speed("build", 300)},
    {"build_1h", "Build speedup"_t, "speed", 1, "1h", speed("build", 3600)},
    {"build_8h", "Build speedup"_t, "speed", 2, "8h", speed("build", 28800)},
    {"research_5m", "Research speedup"_t, "speed", 0, "5m", speed("research", 300)},
    {"research_1h", "Research speedup"_t, "speed", 1, "1h", speed("research", 3600)},
    {"train_5m", "Training speedup"_t, "speed", 0, "5m", speed("train", 300)},
    {"train_1h", "Training speedup"_t, "speed", 1, "1h", speed("train", 3600)},
    {"heal_5m", "Healing speedup"_t, "speed", 0, "5m", speed("heal", 300)},

    {"boost_prod", "Production order"_t, "boost", 2, "+25%", boost("prod_all", 0.25, 8),
     "All resource production +25% for 8 hours."_t},
    {"boost_attack", "Battle order"_t, "boost", 2, "+10%", boost("atk_all", 0.1, 2),
     "All troop attack +10% for 2 hours."_t},
    {"boost_train", "Training order"_t, "boost", 2, "+20%", boost("train_speed", 0.2, 8),
     "Training speed +20% for 8 hours."_t},
    {"boost_gather", "Gathering order"_t, "boost", 1, "+50%", boost("gather_speed", 0.5, 8),
     "Map gathering speed +50% for 8 hours."_t},
    {"shield_8h", "Camo net"_t, "boost", 3, "8h", boost("shield", 1, 8),
     "Your base is hidden on the world map for 8 hours."_t},

    {"xp_100", MANUAL, "hero", 0, "100", {Kind::XP, "", 100}, "100 XP to the chosen hero."_t},
    {"xp_1k", MANUAL, "hero", 1, "1K", {Kind::XP, "", 1000}, "1,000 XP to the chosen hero."_t},
    {"xp_10k", MANUAL, "hero", 2, "10K", {Kind::XP, "", 10000}, "10,000 XP to the chosen hero."_t},
    {"recruit_token", "Recruit token"_t, "hero", 1, "", {Kind::RECRUIT, "normal"},
     "One standard recruit."_t},
    {"recruit_elite", "Special token"_t, "hero", 3, "", {Kind::RECRUIT, "elite"},
     "One special recruit."_t},

    {"chest_common", "Supply crate"_t, "other", 1, "", {Kind::CHEST, "common"},
     "A random set from the table: resources and speedups."_t},
    {"chest_rare", "Quartermaster crate"_t, "other", 2, "", {Kind::CHEST, "rare"},
     "Resources, speedups and hero XP."_t},
    {"chest_hero", "Hero crate"_t, "other", 3, "", {Kind::CHEST, "hero"},
     "Hero tokens and manuals."_t},
    {"vip_100", "VIP points"_t, "other", 2, "100", {Kind::VIP, "", 100}},
    {"vip_1000", "VIP points"_t, "other", 3, "1K", {Kind::VIP, "", 1000}},
    {"builder_48h", "Second builder"_t, "other", 3, "48h", {Kind::BUILDER, "", 0, 48},
     "A second build queue for 48 hours."_t},
    {"rename", "Name change"_t, "other", 2, "", {Kind::RENAME}, "A new name for your general."_t},
}};
// clang-format on

namespace Items {
namespace {

constexpr ChestRow COMMON[] = {
    {40, {{"gold_1k", 3}}},  {25, {{"steel_1k", 2}}}, {15, {{"oil_1k", 2}}},
    {15, {{"speed_5m", 2}}}, {5, {{"speed_1h", 1}}},
};
constexpr ChestRow RARE[] = {
    {30, {{"gold_10k", 2}}}, {20, {{"steel_10k", 1}}}, {15, {{"oil_10k", 1}}},
    {20, {{"xp_1k", 2}}},    {10, {{"speed_1h", 2}}},  {5, {{"recruit_token", 1}}},
};
constexpr ChestRow HERO[] = {
    {50, {{"xp_1k", 3}}},
    {30, {{"recruit_token", 1}}},
    {15, {{"xp_10k", 1}}},
    {5, {{"recruit_elite", 1}}},
};

bool is_shard(std::string_view id) {
  return id.starts_with(SHARD);
}
std::string_view hero_of(std::string_view shard) {
  return shard.substr(SHARD.size());
}

MessageId speed_target(std::string_view timer) {
  if (timer == "any") return "any timer"_t;
  if (timer == "build") return "building"_t;
  if (timer == "research") return "research"_t;
  if (timer == "train") return "training"_t;
  if (timer == "heal") return "healing"_t;
  return "timer"_t;
}

}  // namespace

MessageId cat_name(std::string_view cat) {
  if (cat == "res") return "Resources"_t;
  if (cat == "speed") return "Speedups"_t;
  if (cat == "boost") return "Boosts"_t;
  if (cat == "hero") return "Heroes"_t;
  if (cat == "other") return "Other"_t;
  return {};
}

const Item* def(std::string_view id) {
  for (const Item& one : DEFS) {
    if (one.id == id) return &one;
  }
  return nullptr;
}

bool exists(std::string_view id) {
  return is_shard(id) || def(id);
}

std::string name_of(std::string_view id) {
  if (is_shard(id)) return I18n::fmt("Tokens: %s"_t, {Heroes::name_of(hero_of(id))});
  const Item* item = def(id);
  if (!item) return std::string(id);
  const std::string name = I18n::text(item->name), tag = tag_of(id);
  return tag.empty() ? name : name + " " + tag;
}

Text about(std::string_view id) {
  if (is_shard(id)) return "Hero tokens: saved for stars; the first ten unlock the hero."_t;
  const Item* item = def(id);
  if (!item) return {};
  if (!item->about.empty()) return item->about;
  const ItemUse& use = item->use;
  switch (use.kind) {
    case Kind::RES:
      return I18n::fmt("%s %s to the base warehouse."_t,
                       {Res::short_text(use.amount), Res::lower_name_of(use.target)});
    case Kind::SPEED:
      return I18n::fmt("Cuts %s by %s."_t,
                       {I18n::text(speed_target(use.target)), duration_text(use.amount)});
    case Kind::VIP:
      return I18n::fmt("%d VIP points."_t, {to_whole(use.amount)});
    default:
      return {};
  }
}

std::string_view cat_of(std::string_view id) {
  if (is_shard(id)) return "hero";
  const Item* item = def(id);
  return item ? item->cat : "other";
}

int grade_of(std::string_view id) {
  if (is_shard(id)) {
    const std::string_view rarity = Heroes::rarity_of(hero_of(id));
    return rarity == "legendary" ? 4 : rarity == "epic" ? 3 : 2;
  }
  const Item* item = def(id);
  return item ? item->grade : 0;
}

std::string tag_of(std::string_view id) {
  const Item* item = def(id);
  const std::string_view tag = item ? item->tag : std::string_view();
  const MessageId time = tag.ends_with('m') ? "%dm"_t : tag.ends_with('h') ? "%dh"_t : MessageId();
  if (time.empty()) return std::string(tag);
  return I18n::fmt(time, {read_whole(tag.substr(0, tag.size() - 1))});
}

ItemUse use_of(std::string_view id) {
  if (is_shard(id)) return {Kind::SHARDS, hero_of(id)};
  const Item* item = def(id);
  return item ? item->use : ItemUse();
}

std::string icon_path(std::string_view id) {
  if (is_shard(id)) return Heroes::portrait_path(hero_of(id));
  const ItemUse use = use_of(id);
  if (use.kind == Kind::RES) return std::string(Res::icon(use.target));
  // All sizes of a speed-up and of a manual share one picture.
  const bool shared = use.kind == Kind::SPEED || use.kind == Kind::XP;
  const std::string_view folder = shared ? id.substr(0, id.find('_')) : id;
  return "items/" + std::string(folder) + "/icon.png";
}

std::span<const ChestRow> chest(std::string_view table) {
  if (table == "common") return COMMON;
  if (table == "rare") return RARE;
  if (table == "hero") return HERO;
  return {};
}

std::vector<std::pair<RewardBundle, double>> chest_odds(std::string_view table) {
  double sum = 0;
  for (const ChestRow& row : chest(table)) sum += row.weight;
  std::vector<std::pair<RewardBundle, double>> odds;
  for (const ChestRow& row : chest(table))
    odds.emplace_back(row.bundle.bundle(), 100 * row.weight / sum);
  return odds;
}

}  // namespace Items
}  // namespace kelbrin
