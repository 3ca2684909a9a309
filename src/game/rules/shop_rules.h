// Purchases in the store (test purchases charge nothing), the supply list and the travelling
// merchant.
#pragma once

#include <string_view>
#include <vector>

#include "game/catalogue/shop.h"
#include "game/command_result.h"
#include "game/records.h"

namespace kelbrin {

class GameCore;

namespace ShopRules {

int64_t bought(const GameCore& core, std::string_view product);
// Purchases left, today or for ever.
int64_t bundle_left(const GameCore& core, const ShopBundle& bundle);
// What of it is shown to this player, on its card and when it comes: all that is of use to him now.
RewardBundle shown_goods(const GameCore& core, const ShopBundle& bundle);
CommandResult purchase(GameCore& core, std::string_view product);
CommandResult supply_buy(GameCore& core, int64_t index, int64_t amount = 1);

// The current stock. A new one begins every 8 hours of game time; it is stored once something was
// bought of it.
View<MerchantStock> merchant(const GameCore& core);

struct MerchantOffer {
  const MerchantGoods* goods = nullptr;
  int64_t discount = 0;  // percent
  int64_t price = 0;     // after the discount
  bool bought = false;
};
std::vector<MerchantOffer> merchant_offers(const GameCore& core);
// Who names the item and the price that he saw gets nothing else, though the stock has changed
// meanwhile.
constexpr int64_t ANY_PRICE = -1;
CommandResult merchant_buy(GameCore& core, int64_t index, std::string_view item = {},
                           int64_t price = ANY_PRICE);
CommandResult merchant_refresh(GameCore& core, int64_t price = ANY_PRICE);
int64_t merchant_refresh_price(const GameCore& core);
// Seconds until the stock changes.
double merchant_left(const GameCore& core);

}  // namespace ShopRules
}  // namespace kelbrin
