#include "game/rules/shop_rules.h"

#include <algorithm>
#include <cmath>

#include "core/message_id.h"
#include "game/catalogue/resources.h"
#include "game/game_core.h"
#include "game/i18n.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/game_days.h"
#include "game/rules/item_rules.h"
#include "game/rules/refusals.h"
#include "game/rules/vip_rules.h"

namespace kelbrin::ShopRules {

namespace {

// More restocks than anybody can pay for in one period.
constexpr int64_t MOST_RESTOCKS = 10000;
constexpr double PERIOD = Shop::MERCHANT_HOURS * 3600;
constexpr MessageId STOCK_CHANGED = "The stock has changed"_t;

void count_one(Dict counts, std::string_view id) {
  counts.set(id, counts.whole(id) + 1);
}

// The seed outgrows the numbers that travel exactly, so it is worked out again from the period and
// the restocks instead of being read back.
int64_t seed_of(int64_t period, int64_t refreshes) {
  int64_t seed = wrap_add(wrap_mul(period, 7919), 17);
  for (int64_t i = 0; i < std::min(refreshes, MOST_RESTOCKS); ++i)
    seed = wrap_add(wrap_mul(seed, 31), 101);
  return seed;
}

int64_t period_of(const GameCore& core) {
  return to_whole(std::floor(core.now() / PERIOD));
}

Edit<MerchantStock> new_stock(int64_t period) {
  return {{"period", period}, {"seed", seed_of(period, 0)}, {"bought", List()}, {"refreshes", 0}};
}

// Today's purchases of the daily bundles.
View<> daily_counts(const GameCore& core) {
  const View<ShopRecord> shop = core.section<ShopRecord>("shop");
  return shop.whole("daily_day", -1) == GameDays::day(core) ? shop.dict("daily_count") : View<>();
}

void count_today(GameCore& core, std::string_view id) {
  Edit<ShopRecord> shop = core.section<ShopRecord>("shop");
  const int64_t today = GameDays::day(core);
  if (shop.whole("daily_day", -1) != today) {
    shop.set("daily_day", today);
    shop.set("daily_count", Dict());
  }
  count_one(shop.own_dict("daily_count"), id);
}

// The current stock, stored in the state for what changes it.
Edit<MerchantStock> own_merchant(GameCore& core) {
  Edit<ShopRecord> shop = core.section<ShopRecord>("shop");
  const int64_t period = period_of(core);
  if (shop.record<MerchantStock>("merchant").whole("period", -1) != period)
    shop.set("merchant", new_stock(period));
  return shop.own_record<MerchantStock>("merchant");
}

// What every purchase brings besides its contents.
CommandResult purchased(GameCore& core, int64_t vip, std::string_view price) {
  VipRules::add_points(core, vip);
  AllianceRules::gift_purchase(core, price);
  core.count("purchases");
  core.paid = true;
  core.touch(ChangeTopic::SHOP);
  return CommandResult::done({{"test", true}});
}

// One step of the offers' draw. Unlike the state's own generator its remainder keeps the sign.
int64_t draw(int64_t& seed) {
  seed = wrap_add(wrap_mul(seed, 1103515245), 12345) % 2147483648;
  return seed;
}

// A negative position counts from the end.
int64_t row_at(int64_t drawn, size_t rows) {
  const auto size = static_cast<int64_t>(rows);
  const int64_t index = drawn % size;
  return index < 0 ? index + size : index;
}

}  // namespace

int64_t bought(const GameCore& core, std::string_view product) {
  return core.section<ShopRecord>("shop").dict("bought").whole(product);
}

int64_t bundle_left(const GameCore& core, const ShopBundle& bundle) {
  const int64_t used = bundle.daily ? daily_counts(core).whole(bundle.id) : bought(core, bundle.id);
  return std::max<int64_t>(0, bundle.limit - used);
}

RewardBundle shown_goods(const GameCore& core, const ShopBundle& bundle) {
  Dict goods;
  for (const Amount& amount : bundle.items) {
    if (ItemRules::is_of_use(core, amount.id)) goods.set(amount.id, amount.count);
  }
  return goods;
}

CommandResult purchase(GameCore& core, std::string_view product) {
  Dict times_bought = core.section<ShopRecord>("shop").own_dict("bought");
  if (const DiamondPack* pack = Shop::diamond_pack(product)) {
    const bool first = bought(core, product) == 0;
    count_one(times_bought, product);
    core.grant({{Res::DIAMONDS, pack->diamonds + pack->bonus * (first ? 2 : 1)}},
               "Purchase (test): diamonds"_t);
    return purchased(core, pack->vip, pack->price);
  }
  const ShopBundle* bundle = Shop::bundle(product);
  if (!bundle) return CommandResult::refused("No such item"_t);
  if (bundle_left(core, *bundle) <= 0) return CommandResult::refused("Pack already bought"_t);
  if (bundle->daily) {
    count_today(core, product);
  } else {
    count_one(times_bought, product);
  }
  core.rewards.push_back(
      {{"Purchase (test): %s"_t, {MessageArg::message(bundle->name)}}, shown_goods(core, *bundle)});
  core.grant(bundle->items.bundle(), {}, false);
  return purchased(core, bundle->vip, bundle->price);
}

CommandResult supply_buy(GameCore& core, int64_t index, int64_t amount) {
  if (index < 0 || index >= static_cast<int64_t>(Shop::SUPPLY.size())) {
    return CommandResult::refused("No such item"_t);
  }
  const SupplyOffer& offer = Shop::SUPPLY[index];
  amount = std::max<int64_t>(1, amount);
  // Real numbers, so that a huge amount cannot wrap into a price that pays the player.
  const double price = static_cast<double>(offer.diamonds) * static_cast<double>(amount);
  if (!core.pay({{Res::DIAMONDS, price}})) return Refusals::diamonds_short();
  core.grant({{offer.item, amount}}, {}, false);
  core.count("shop_buys");
  core.touch(ChangeTopic::SHOP);
  return CommandResult::done();
}

View<MerchantStock> merchant(const GameCore& core) {
  const View<MerchantStock> stock =
      core.section<ShopRecord>("shop").record<MerchantStock>("merchant");
  const int64_t period = period_of(core);
  if (stock.whole("period", -1) == period) return stock;
  return new_stock(period);
}

std::vector<MerchantOffer> merchant_offers(const GameCore& core) {
  const View<MerchantStock> stock = merchant(core);
  const Views<> taken = stock.list("bought");
  int64_t seed = seed_of(stock.whole("period"), stock.whole("refreshes"));
  std::vector<const MerchantGoods*> pool;
  for (const MerchantGoods& goods : Shop::MERCHANT_POOL) pool.push_back(&goods);

  std::vector<MerchantOffer> offers;
  for (int64_t i = 0; i < Shop::MERCHANT_SLOTS; ++i) {
    MerchantOffer offer;
    const auto picked = pool.begin() + row_at(draw(seed), pool.size());
    offer.goods = *picked;
    pool.erase(picked);
    offer.discount = Shop::DISCOUNTS[row_at(draw(seed), Shop::DISCOUNTS.size())];
    offer.price =
        to_nearest(static_cast<double>(offer.goods->price * (100 - offer.discount)) / 100);
    offer.bought = taken.contains(i);
    offers.push_back(offer);
  }
  return offers;
}

CommandResult merchant_buy(GameCore& core, int64_t index, std::string_view item, int64_t price) {
  if (index < 0 || index >= Shop::MERCHANT_SLOTS) return CommandResult::refused("No such offer"_t);
  const MerchantOffer offer = merchant_offers(core)[index];
  const bool as_seen =
      (item.empty() || item == offer.goods->item) && (price == ANY_PRICE || price == offer.price);
  if (!as_seen) return CommandResult::refused(STOCK_CHANGED);
  if (offer.bought) return CommandResult::refused("Already bought"_t);
  if (!core.pay({{offer.goods->res, offer.price}})) {
    return I18n::err("Not enough: %s"_t, {MessageArg::lower_resource(offer.goods->res)},
                     {{"code", "lack"}});
  }
  own_merchant(core).own_list("bought").add(index);
  core.grant({{offer.goods->item, offer.goods->count}}, {}, false);
  core.count("shop_buys");
  core.touch(ChangeTopic::SHOP);
  return CommandResult::done();
}

int64_t merchant_refresh_price(const GameCore& core) {
  return Shop::MERCHANT_REFRESH_DIAMONDS * merchant(core).whole("refreshes");
}

CommandResult merchant_refresh(GameCore& core, int64_t price) {
  const int64_t present = merchant_refresh_price(core);
  if (price != ANY_PRICE && price != present) return CommandResult::refused(STOCK_CHANGED);
  if (!core.pay({{Res::DIAMONDS, present}})) return Refusals::diamonds_short();
  Edit<MerchantStock> stock = own_merchant(core);
  const int64_t refreshes = stock.whole("refreshes") + 1;
  stock.set("refreshes", refreshes);
  stock.set("seed", seed_of(stock.whole("period"), refreshes));
  stock.set("bought", List());
  core.touch(ChangeTopic::SHOP);
  return CommandResult::done();
}

double merchant_left(const GameCore& core) {
  return PERIOD - std::fmod(core.now(), PERIOD);
}

}  // namespace kelbrin::ShopRules
