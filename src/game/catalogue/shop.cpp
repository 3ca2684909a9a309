#include "game/catalogue/shop.h"

#include <algorithm>

#include "core/message_id.h"

namespace kelbrin {

constinit const std::array<DiamondPack, 6> Shop::DIAMOND_PACKS = {{
    {"d_100", 100, 0, "99 ₽", 10},
    {"d_550", 500, 50, "449 ₽", 50},
    {"d_1200", 1000, 200, "899 ₽", 100},
    {"d_2600", 2000, 600, "1 790 ₽", 200},
    {"d_6800", 5000, 1800, "4 490 ₽", 500},
    {"d_14000", 10000, 4000, "8 990 ₽", 1000},
}};

constinit const std::array<ShopBundle, 5> Shop::BUNDLES = {{
    {"b_start",
     "Recruit pack"_t,
     "99 ₽",
     20,
     1,
     false,
     10,
     {{"diamonds", 500},
      {"gold_10k", 5},
      {"speed_1h", 3},
      {"recruit_token", 3},
      {"hero:sokol", 1}}},
    {"b_builder",
     "Builder pack"_t,
     "449 ₽",
     12,
     3,
     false,
     50,
     {{"diamonds", 1200}, {"builder_48h", 1}, {"build_1h", 10}, {"steel_10k", 5}}},
    {"b_storm",
     "Storm pack"_t,
     "899 ₽",
     10,
     2,
     false,
     100,
     {{"diamonds", 2500}, {"recruit_elite", 5}, {"shard_stuzhin", 10}, {"xp_10k", 3}}},
    {"b_army",
     "Army pack"_t,
     "1 790 ₽",
     8,
     5,
     false,
     200,
     {{"diamonds", 5000}, {"train_1h", 20}, {"boost_attack", 3}, {"oil_100k", 2}}},
    {"b_daily",
     "Daily ration"_t,
     "99 ₽",
     6,
     1,
     true,
     10,
     {{"diamonds", 120}, {"speed_5m", 5}, {"gold_10k", 1}}},
}};

constinit const std::array<SupplyOffer, 16> Shop::SUPPLY = {{
    {"speed_5m", 15},
    {"speed_1h", 150},
    {"speed_8h", 1100},
    {"build_1h", 120},
    {"research_1h", 120},
    {"train_1h", 120},
    {"gold_10k", 60},
    {"steel_10k", 90},
    {"oil_10k", 130},
    {"xp_1k", 80},
    {"recruit_token", 140},
    {"recruit_elite", 280},
    {"boost_prod", 250},
    {"boost_attack", 300},
    {"shield_8h", 500},
    {"builder_48h", 900},
}};

constinit const std::array<MerchantGoods, 15> Shop::MERCHANT_POOL = {{
    {"speed_5m", 5, "gold", 12000},
    {"speed_1h", 1, "diamonds", 150},
    {"xp_1k", 2, "gold", 30000},
    {"xp_10k", 1, "diamonds", 700},
    {"steel_10k", 1, "gold", 25000},
    {"oil_10k", 1, "gold", 40000},
    {"recruit_token", 1, "diamonds", 140},
    {"build_1h", 1, "gold", 60000},
    {"research_1h", 1, "gold", 60000},
    {"train_1h", 1, "gold", 60000},
    {"boost_prod", 1, "diamonds", 250},
    {"chest_rare", 1, "diamonds", 200},
    {"shard_shkval", 5, "diamonds", 600},
    {"shard_taranov", 5, "diamonds", 600},
    {"shard_gulko", 5, "diamonds", 600},
}};

constinit const std::array<VipPerk, 5> Shop::VIP_PERKS = {{
    {"free_minutes", "Free speedup, min"_t, {0, 1, 2, 3, 4, 5, 6, 8, 10, 12, 15, 20, 25}},
    {"prod_all",
     "bonus.Production"_t,
     {0, 0.02, 0.03, 0.05, 0.07, 0.1, 0.12, 0.15, 0.18, 0.2, 0.25, 0.3, 0.35}},
    {"build_speed",
     "Build speed"_t,
     {0, 0, 0.02, 0.03, 0.05, 0.06, 0.08, 0.1, 0.12, 0.14, 0.16, 0.18, 0.2}},
    {"train_speed",
     "Training speed"_t,
     {0, 0, 0, 0.03, 0.05, 0.06, 0.08, 0.1, 0.12, 0.14, 0.16, 0.18, 0.2}},
    {"all_atk",
     "Troop attack"_t,
     {0, 0, 0, 0, 0.01, 0.02, 0.03, 0.04, 0.05, 0.06, 0.08, 0.1, 0.12}},
}};

namespace Shop {
namespace {

template <class Table>
auto find(const Table& table, std::string_view id) -> decltype(table.data()) {
  for (const auto& row : table) {
    if (row.id == id) return &row;
  }
  return nullptr;
}

}  // namespace

double vip_perk(int64_t level, std::string_view key) {
  for (const VipPerk& perk : VIP_PERKS) {
    if (perk.key == key) return perk.values[std::clamp<int64_t>(level, 0, MAX_VIP)];
  }
  return 0;
}

RewardBundle vip_chest(int64_t level) {
  Dict chest;
  if (level <= 0) return chest;
  level = std::min(level, MAX_VIP);
  chest.set("speed_5m", 2 + level);
  chest.set("gold_10k", std::max<int64_t>(1, level / 2));
  if (level >= 3) chest.set("xp_1k", level / 3);
  if (level >= 6) chest.set("recruit_token", 1);
  if (level >= 9) chest.set("diamonds", 50 * (level - 8));
  return chest;
}

const ShopBundle* bundle(std::string_view id) {
  return find(BUNDLES, id);
}

const DiamondPack* diamond_pack(std::string_view id) {
  return find(DIAMOND_PACKS, id);
}

}  // namespace Shop
}  // namespace kelbrin
