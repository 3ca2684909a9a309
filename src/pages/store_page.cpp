#include "pages/store_page.h"

#include <algorithm>
#include <cmath>

#include "game/catalogue/items.h"
#include "game/catalogue/resources.h"
#include "game/i18n.h"
#include "game/rules/item_rules.h"
#include "game/rules/shop_rules.h"
#include "game/rules/vip_rules.h"
#include "kit/countdown.h"
#include "kit/page_parts.h"
#include "kit/selectors.h"
#include "kit/spread.h"
#include "kit/tiles.h"
#include "shell/client.h"

namespace kelbrin {

using namespace UiKit;

namespace {

constexpr double OFFER_WIDTH = 500;  // least one at which its texts stay short

// Prices of one tab share a width, so that they stand in line.
std::unique_ptr<Button> price_tag(Text text) {
  constexpr double WIDTH = 190;
  auto made = button(std::move(text), GOLDEN, {WIDTH, CONTROL_H}, 22);
  made->fit_y(Fit::CENTRE);
  return made;
}

std::unique_ptr<Button> purchase(std::string_view product, std::string_view price) {
  auto made = price_tag(I18n::fmt("%s · test"_t, {price}));
  made->on_press(product,
                 [](const auto& product) { game().act("purchase", {{"product", product}}); });
  return made;
}

// Answers the button that buys it. A discount is told instead of what the item is for.
Button* offer(Element* place, std::string_view item, int64_t count, int64_t discount, Text price) {
  TileRow tile = UiItems::tile(item, count);
  if (count > 1)
    tile.title = std::string(tile.title.shown()) + " ×" + Chrome::grouped_number(count);
  tile.note = discount > 0 ? Text(I18n::fmt("%d%% off"_t, {discount})) : Items::about(item);
  return item_row(place, tile, discount > 0 ? OK : DIM)->add(price_tag(std::move(price)));
}

}  // namespace

Text StorePage::info_text() const {
  return "Test build: real-money purchases are test-only and charge nothing. The merchant restocks "
         "every 8 hours; odds and discounts are shown on the cards."_t;
}

void StorePage::on_ready() {
  body_ = add<PageBody>([this] { fill(); })->full_width(true);
  auto* tabs = body_->head()->add<TabStrip>();
  tabs->set_items({{"bundles", "Packs"_t},
                   {"diamonds", "Diamonds"_t},
                   {"supply", "Supplies"_t},
                   {"merchant", "Merchant"_t},
                   {"vip", "VIP"_t}});
  tabs->select(params.text("tab"));
  tabs->selected.connect(*body_, [this](const std::string& tab) { body_->open(tab); });
  body_->refresh_on(game().changed, {ChangeTopic::SHOP, ChangeTopic::RES, ChangeTopic::ITEMS,
                                     ChangeTopic::PROFILE, ChangeTopic::ALL});
  body_->open(tabs->current());
}

void StorePage::fill() {
  constexpr std::pair<std::string_view, void (StorePage::*)()> TABS[] = {
      {"bundles", &StorePage::show_packs},
      {"diamonds", &StorePage::show_diamonds},
      {"supply", &StorePage::show_supplies},
      {"merchant", &StorePage::show_merchant},
      {"vip", &StorePage::show_vip}};
  for (const auto& [tab, show] : TABS) {
    if (tab == body_->view()) (this->*show)();
  }
}

// ── For money ───────────────────────────────────────────────────────────────────────────────────

void StorePage::show_packs() {
  auto* packs = body_->column()->add<Spread>();
  for (const ShopBundle& pack : Shop::BUNDLES) {
    const int64_t left = ShopRules::bundle_left(game().core, pack);
    Column* about = card(packs, GAP_TIGHT);
    const RewardBundle goods = ShopRules::shown_goods(game().core, pack);
    // The value counts all goods of the pack.
    const bool whole = goods.size() == pack.items.size();
    about->add(title_row(pack.name, whole ? I18n::fmt("×%d value"_t, {pack.value}) : "", OK));
    about->add(tiles(goods, 84));
    Row* foot = about->add(row());
    foot->add(label(I18n::fmt(pack.daily ? "Left today: %d"_t : "Left: %d"_t, {left}), 22, DIM))
        ->expand_x();
    Button* buy = foot->add(purchase(pack.id, pack.price));
    if (left <= 0) buy->text("Bought"_t)->disabled(true);
  }
  purchases_.lead_to_backpack(*body_);
}

void StorePage::show_diamonds() {
  // Both lines of packs are in view on a tablet, too.
  const double picture_side = body_->has_columns() ? 68 : 116;
  auto* packs = body_->column()->add<Spread>(260, 3);
  for (const DiamondPack& pack : Shop::DIAMOND_PACKS) {
    const bool first = ShopRules::bought(game().core, pack.id) == 0;
    const int64_t bonus = pack.bonus * (first ? 2 : 1);
    Column* about = card(packs, 6);
    auto picture = icon(Texture::load("items/" + std::string(pack.id) + "/icon.png"), picture_side);
    picture->fit(Fit::CENTRE);
    about->add(stage(std::move(picture), picture_side + 8));
    about->add(label(Chrome::grouped_number(pack.diamonds), 32, GOLD))
        ->font(Font::bold())
        ->align(TextAlign::CENTRE);
    // An empty line keeps the prices of a row in line.
    std::string more = " ";
    if (bonus > 0) more = "+" + Chrome::grouped_number(bonus);
    if (bonus > 0 && first) more += I18n::text(" (first ×2)"_t);
    about->add(label(more, 20, OK, true))->align(TextAlign::CENTRE);
    about->add(purchase(pack.id, pack.price));
  }
}

// ── For diamonds ────────────────────────────────────────────────────────────────────────────────

void StorePage::show_supplies() {
  const double have = game().core.res(Res::DIAMONDS);
  body_->column()->add(
      remark(I18n::fmt("Items for diamonds. You have %s ◆."_t, {to_whole(std::floor(have))}), DIM));
  auto* offers = body_->column()->add<Spread>(OFFER_WIDTH);
  for (size_t index = 0; index < Shop::SUPPLY.size(); ++index) {
    const SupplyOffer& row = Shop::SUPPLY[index];
    if (!ItemRules::is_of_use(game().core, row.item)) continue;
    offer(offers, row.item, 1, 0, Chrome::diamonds(row.diamonds))
        ->disabled(have < static_cast<double>(row.diamonds))
        ->on_press(index, row.item, [this](const auto& index, const auto& item) {
          purchases_.buy("supply_buy", {{"index", index}}, item);
        });
  }
  purchases_.lead_to_backpack(*body_);
}

void StorePage::show_merchant() {
  const GameCore& core = game().core;
  const int64_t refresh = ShopRules::merchant_refresh_price(core);
  Row* head = card(body_->column())->add(row());
  auto* left = head->add(label({}, 22, TEXT, true))->expand_x()->font(Font::bold());
  count_down(left, core, core.now() + ShopRules::merchant_left(core),
             [](double left) { return I18n::fmt("New stock in %s"_t, {duration_text(left)}); });
  const std::string price = refresh > 0 ? Chrome::diamonds(refresh) : I18n::text("free"_t);
  head->add(button(I18n::fmt("Refresh stock · %s"_t, {price}), refresh > 0 ? GOLDEN : GREEN,
                   {0, CONTROL_H}, 22))
      ->fit_y(Fit::CENTRE)
      ->on_press(refresh,
                 [](const auto& refresh) { game().act("merchant_refresh", {{"price", refresh}}); });

  auto* offers = body_->column()->add<Spread>(OFFER_WIDTH);
  const std::vector<ShopRules::MerchantOffer> stock = ShopRules::merchant_offers(core);
  for (size_t index = 0; index < stock.size(); ++index) {
    const ShopRules::MerchantOffer& row = stock[index];
    if (!ItemRules::is_of_use(core, row.goods->item)) continue;
    const auto cost = static_cast<double>(row.price);
    const std::string unit =
        row.goods->res == Res::DIAMONDS ? std::string("◆") : I18n::text("gold"_t);
    offer(offers, row.goods->item, row.goods->count, row.discount,
          row.bought ? Text("Bought"_t) : Text(Res::short_text(cost) + " " + unit))
        ->disabled(row.bought || core.res(row.goods->res) < cost)
        ->on_press(index, row.goods->item, row.price,
                   [this](const auto& index, const auto& item, const auto& price) {
                     purchases_.buy("merchant_buy",
                                    {{"index", index}, {"item", item}, {"price", price}}, item);
                   });
  }
  purchases_.lead_to_backpack(*body_);
}

// ── VIP ─────────────────────────────────────────────────────────────────────────────────────────

void StorePage::show_vip() {
  const GameCore& core = game().core;
  const int64_t level = VipRules::level(core), next = std::min(level + 1, Shop::MAX_VIP);
  const bool highest = level == Shop::MAX_VIP;
  const int64_t points = VipRules::points(core), goal = VipRules::next_points(core);
  Column* about = card(body_->side(), GAP_TIGHT);
  auto badge = icon(Texture::load("items/vip_1000/icon.png"), 130);
  badge->fit(Fit::CENTRE);
  about->add(stage(std::move(badge), 150));
  about->add(label(I18n::fmt("VIP %d"_t, {level}), 34, GOLD))
      ->font(Font::bold())
      ->align(TextAlign::CENTRE);
  about->add(
      progress(static_cast<double>(points), static_cast<double>(goal),
               highest ? Text("Max"_t) : Text(I18n::fmt("VIP points %s / %s"_t, {points, goal}))));
  if (!highest) {
    about->add(remark(level == 0 ? "The VIP chest unlocks at VIP 1: VIP points come from purchases "
                                   "and VIP items."_t
                                 : "VIP points come from purchases and \"VIP points\" items."_t,
                      DIM));
  }

  Column* perks =
      section(body_->column(),
              highest ? Text("Your perks"_t) : Text(I18n::fmt("Perks: now → VIP %d"_t, {next})));
  for (const VipPerk& perk : Shop::VIP_PERKS) {
    const auto value = [&](int64_t at) {
      const double number = Shop::vip_perk(at, perk.key);
      return perk.key == "free_minutes" ? std::to_string(to_whole(number))
                                        : "+" + std::to_string(to_nearest(number * 100)) + "%";
    };
    perks->add(pair(perk.name, highest ? value(level) : value(level) + " → " + value(next), TEXT));
  }
  perks->add(
      pair("Second builder"_t, VipRules::has_builder(core) ? "yes"_t : "from VIP 2"_t, TEXT));

  const bool ready = VipRules::chest_ready(core);
  body_->decide(ready ? "Today's VIP chest"_t : "VIP chest already claimed"_t, GOLDEN)
      ->disabled(!ready)
      ->on_press([] { game().act("vip_chest"); });
}

}  // namespace kelbrin
