// The shop.
#include "core/clock.h"
#include "game/catalogue/shop.h"
#include "game/rules/shop_rules.h"
#include "kit/chrome.h"
#include "kit/ui_items.h"
#include "page_test.h"

namespace kelbrin {
namespace {

class StorePages : public PageTest {
 protected:
  // The button at the end of the row or card with that text.
  Button* price_of(std::string_view text) {
    for (Label* label : window->all_below<Label>()) {
      if (!label->seen() || label->text().shown() != text) continue;
      for (Element* outer = label->parent(); outer; outer = outer->parent()) {
        if (const auto buttons = outer->all_below<Button>(); !buttons.empty()) return buttons[0];
      }
    }
    return nullptr;
  }
};

TEST_F(StorePages, pictures) {
  for (const char* tab : {"bundles", "diamonds", "supply", "merchant", "vip"}) {
    save(std::string("store_") + tab, "screen.store", {{"tab", tab}});
  }
}

TEST_F(StorePages, packs_run_out) {
  open("screen.store");
  const ShopBundle& pack = Shop::BUNDLES[0];
  ASSERT_EQ(pack.limit, 1);
  press_control(price_of("Recruit pack"));
  EXPECT_EQ(ShopRules::bundle_left(game().core, pack), 0);
  ASSERT_TRUE(button("Bought"));
  EXPECT_TRUE(button("Bought")->disabled());
}

TEST_F(StorePages, first_diamonds_bring_twice_the_bonus) {
  open("screen.store", {{"tab", "diamonds"}});
  const DiamondPack* pack = nullptr;
  for (const DiamondPack& one : Shop::DIAMOND_PACKS) {
    if (!pack && one.bonus > 0) pack = &one;
  }
  ASSERT_TRUE(pack);
  const std::string once = "+" + Chrome::grouped_number(pack->bonus);
  const std::string twice = "+" + Chrome::grouped_number(pack->bonus * 2) + " (first ×2)\n";
  EXPECT_TRUE(reads(twice));
  press(std::string(pack->price) + " · test");
  EXPECT_TRUE(reads(once + "\n"));
  EXPECT_FALSE(reads(twice));
}

TEST_F(StorePages, diamonds_decide_what_can_be_bought) {
  state.own_dict("res").set("diamonds", Shop::SUPPLY[0].diamonds);
  open("screen.store", {{"tab", "supply"}});
  const std::string item(Shop::SUPPLY[0].item);
  const int64_t had = game().core.item_count(item);
  press(std::to_string(Shop::SUPPLY[0].diamonds) + " ◆");
  EXPECT_EQ(game().core.item_count(item), had + 1);
  EXPECT_TRUE(reads("You have 0 ◆"));
  for (Button* one : window->all_below<Button>()) {
    if (one->text().shown().ends_with("◆")) EXPECT_TRUE(one->disabled());
  }
}

// What a button buys is what stands beside it, also when the stock has changed meanwhile.
TEST_F(StorePages, merchant_stock_follows_the_clock) {
  ManualClock time(clock().unix_time());
  const ClockInUse in_use(time);
  open("screen.store", {{"tab", "merchant"}});
  const auto first_title = [] {
    const auto offers = ShopRules::merchant_offers(game().core);
    const std::string name(UiItems::tile(offers[0].goods->item).title.shown());
    return offers[0].goods->count > 1 ? name + " ×" + std::to_string(offers[0].goods->count) : name;
  };
  const std::string old = first_title();
  EXPECT_TRUE(reads(old + "\n"));
  do {
    time.advance(8 * 3600);
    frames(80);
    EXPECT_TRUE(reads(first_title() + "\n"));
  } while (first_title() == old);
}

}  // namespace
}  // namespace kelbrin
