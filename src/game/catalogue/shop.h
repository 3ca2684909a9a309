// The store: diamond packs and bundles (test purchases that charge nothing), supplies, the
// travelling merchant, and the VIP levels.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "core/message_id.h"
#include "game/amounts.h"

namespace kelbrin {

struct DiamondPack {
  std::string_view id;
  int64_t diamonds = 0;
  int64_t bonus = 0;  // twice as much at the first purchase
  std::string_view price;
  int64_t vip = 0;
};

struct ShopBundle {
  std::string_view id;
  MessageId name;
  std::string_view price;
  int64_t value = 0;  // of the "×%d value" badge
  int64_t limit = 0;  // purchases an account, or a game day
  bool daily = false;
  int64_t vip = 0;
  Amounts items;
};

struct SupplyOffer {
  std::string_view item;
  int64_t diamonds = 0;
};

struct MerchantGoods {
  std::string_view item;
  int64_t count = 0;
  std::string_view res;
  int64_t price = 0;  // before the discount
};

struct VipPerk {
  std::string_view key;
  MessageId name;
  std::array<double, 13> values;  // by VIP level; minutes or shares
};

namespace Shop {

extern const std::array<DiamondPack, 6> DIAMOND_PACKS;
extern const std::array<ShopBundle, 5> BUNDLES;
extern const std::array<SupplyOffer, 16> SUPPLY;
// The order matters to the draw.
extern const std::array<MerchantGoods, 15> MERCHANT_POOL;
inline constexpr int64_t MERCHANT_SLOTS = 8;
inline constexpr double MERCHANT_HOURS = 8.0;
// A paid restock costs this much more each time.
inline constexpr int64_t MERCHANT_REFRESH_DIAMONDS = 50;
inline constexpr std::array<int64_t, 5> DISCOUNTS = {0, 10, 20, 30, 50};

inline constexpr int64_t MAX_VIP = 12;
inline constexpr std::array<int64_t, 13> VIP_POINTS = {
    0, 100, 300, 800, 1500, 3000, 6000, 12000, 25000, 50000, 100000, 200000, 400000};
extern const std::array<VipPerk, 5> VIP_PERKS;

double vip_perk(int64_t level, std::string_view key);
RewardBundle vip_chest(int64_t level);
// Null when there is none with that id.
const ShopBundle* bundle(std::string_view id);
const DiamondPack* diamond_pack(std::string_view id);

}  // namespace Shop
}  // namespace kelbrin
