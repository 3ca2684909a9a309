// Purchases in the store (test purchases charge nothing), the supply list and the travelling
// merchant.
//
// State: "shop" {bought, daily_day, daily_count, merchant: {period, seed, bought, refreshes}}.
#pragma once

#include <string_view>

#include "core/value.h"
#include "game/command_result.h"

namespace kelbrin {

class GameCore;

namespace ShopRules {

int64_t bought(GameCore& core, std::string_view product);
// Purchases left of a bundle, given its catalogue id.
int64_t bundle_left(GameCore& core, std::string_view bundle);
CommandResult purchase(GameCore& core, std::string_view product);
CommandResult supply_buy(GameCore& core, int64_t index, int64_t amount = 1);

// The current stock; a new one begins every 8 hours of game time.
Dict merchant(GameCore& core);
// Eight offers {item, count, res, price, discount, bought}.
List merchant_offers(GameCore& core);
CommandResult merchant_buy(GameCore& core, int64_t index);
CommandResult merchant_refresh(GameCore& core);
int64_t merchant_refresh_price(GameCore& core);
// Seconds until the stock changes.
double merchant_left(GameCore& core);

}  // namespace ShopRules
}  // namespace kelbrin
