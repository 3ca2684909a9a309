// The shop.
#include "core/clock.h"
#include "game/catalogue/shop.h"
#include "game/rules/game_days.h"
#include "game/rules/shop_rules.h"
#include "kit/button_spinner.h"
#include "kit/chrome.h"
#include "kit/ui_items.h"
#include "online_page_test.h"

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

TEST_F(StorePages, a_new_day_brings_its_goods_to_the_open_page) {
  const int64_t today = GameDays::day(game().core);
  state.set("clock", static_cast<double>(today + 1) * GameDays::DAY - 0.5);
  state.own_dict("profile").merge({{"vip_points", 1'000'000}, {"vip_day", today}});
  open("screen.store", {{"tab", "vip"}});
  EXPECT_FALSE(button("Today's VIP chest"));
  EXPECT_TRUE(wait_until([this] { return button("Today's VIP chest"); }, [this] { frames(1); }));
}

TEST_F(StorePages, back_from_the_backpack_leads_to_the_goods) {
  open("screen.store", {{"tab", "supply"}});
  press("Backpack");
  ASSERT_EQ(asked_page, "screen.inventory");
  window->open("screen.inventory", asked_with);
  EXPECT_TRUE(window->page()->as<Page>()->go_back());
  EXPECT_EQ(asked_page, "screen.store");
  EXPECT_EQ(asked_with.text("tab"), "supply");
  window->open("screen.inventory", {});
  EXPECT_FALSE(window->page()->as<Page>()->go_back());
}

TEST_F(StorePages, the_backpack_shows_what_was_bought) {
  open("screen.store", {{"tab", "supply"}});
  press_control(price_of("Battle order +10%"));
  press("Backpack");
  window->open("screen.inventory", asked_with);
  frames(20);
  press("×1");
  EXPECT_EQ(notice, "Battle order +10% · 2h left");
}

TEST_F(StorePages, packs_promise_the_value_of_what_they_show) {
  state.own_dict("profile").set("vip_points", 0);
  open("screen.store");
  EXPECT_TRUE(reads("×12 value")) << "Builder pack";
  EXPECT_EQ(reads("×10 value"), Features::on("heroes"))
      << "Storm pack, without heroes it is worth less";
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

TEST_F(StorePages, nobody_is_sold_what_he_cannot_use) {
  const auto sells = [this](std::string_view tab, std::string_view item) {
    open("screen.store", {{"tab", tab}});
    return reads(item);
  };
  EXPECT_TRUE(sells("supply", "Camo net"));
  const std::pair<const char*, std::string_view> USELESS[] = {{"Recruit token", "heroes"},
                                                              {"Special token", "heroes"},
                                                              {"Field manual", "heroes"},
                                                              {"Research speedup", "research"}};
  for (const auto& [item, without] : USELESS) {
    if (Features::on(without)) continue;
    EXPECT_FALSE(sells("supply", item)) << item;
    EXPECT_FALSE(sells("merchant", item)) << item;
    open("screen.alliance", {{"tab", "store"}});
    EXPECT_FALSE(reads(item)) << item;
  }
  EXPECT_FALSE(sells("supply", "Second builder")) << "he works for VIPs anyway";
  state.own_dict("profile").set("vip_points", 0);
  open("screen.store", {{"tab", "supply"}});
  press("900 ◆");
  EXPECT_EQ(game().core.item_count("builder_48h"), state["items"].dict().whole("builder_48h") + 1)
      << "the last one, though others are left out before it";
  Features::reveal_all(true);
  EXPECT_TRUE(sells("supply", "Special token"));
}

// What a button buys is what stands beside it, also when the stock has changed meanwhile.
TEST_F(StorePages, merchant_stock_follows_the_clock) {
  Features::reveal_all(true);  // else some of the stock is left out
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

// The server hears nothing while only the player's own frames run.
class ServedStore : public OnlinePageTest {
 protected:
  void SetUp() override {
    OnlinePageTest::SetUp();
    const_cast<GameCore&>(*server.game_of(net().my_id())).grant({{"diamonds", 1000}}, {}, false);
    game().act("tip_seen");
    ASSERT_TRUE(run([] { return game().core.res("diamonds") >= 1000; }));
    show("screen.store", {{"tab", "supply"}});
  }
  Button* offer() { return button(std::to_string(Shop::SUPPLY[0].diamonds) + " ◆"); }
  double diamonds() { return server.game_of(net().my_id())->res("diamonds"); }
  void tap_offer() {
    const Vec2 at = offer()->view_rect().centre();
    for (const bool down : {true, false}) app->tree().input().button(at, down), frames(1);
  }
  bool answered() {
    return run([this] { return !offer()->resting(); });
  }
};

TEST_F(ServedStore, an_offer_rests_until_the_server_has_answered) {
  const double had = diamonds(), price = double(Shop::SUPPLY[0].diamonds);
  const auto spinner = [this] { return offer()->all_below<ButtonSpinner>()[0]; };
  tap_offer();
  frames(10);
  EXPECT_TRUE(offer()->resting());
  EXPECT_FALSE(spinner()->visible()) << "a quick answer shows no waiting";
  frames(20);
  EXPECT_TRUE(spinner()->visible());
  EXPECT_FALSE(reads("Camo net")) << "nobody raids bases in the shared world";
  app->frame(1.0 / 60);
  keep_picture(app->picture(), "pages/store_waits");
  tap_offer();
  ASSERT_TRUE(answered());
  EXPECT_EQ(diamonds(), had - price);
  tap_offer();
  ASSERT_TRUE(answered());
  EXPECT_EQ(diamonds(), had - price) << "nobody can have seen yet that it is paid";
  frames(30);
  tap_offer();
  ASSERT_TRUE(answered());
  EXPECT_EQ(diamonds(), had - 2 * price) << "meant this time";
  frames(30);
  tap_offer();
  EXPECT_TRUE(offer()->resting());
  server.stop();
  EXPECT_TRUE(wait_until([this] { return !offer()->resting(); }, [this] { frames(1); }))
      << "a lost link ends the rest";
}

}  // namespace
}  // namespace kelbrin
