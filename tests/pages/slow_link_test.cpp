// Deeds whose answers are a while away. The server hears nothing while only the player's own frames
// run, so everything tapped in between meets the state of before.
#include "content/tanks.h"
#include "engine/text_field.h"
#include "game/catalogue/buildings.h"
#include "game/rules/base_rules.h"
#include "game/rules/hero_rules.h"
#include "game/rules/item_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/world_map.h"
#include "hear_out.h"
#include "kit/selectors.h"
#include "online_page_test.h"

namespace kelbrin {
namespace {

class SlowLink : public OnlinePageTest {
 protected:
  void SetUp() override {
    OnlinePageTest::SetUp();
    GameCore& core = const_cast<GameCore&>(served());
    const double now = core.now();
    core.state = DevStates::mid_game();
    core.state.set("clock", now);
    core.grant({{"diamonds", 100'000}}, {}, false);
    core.touch(ChangeTopic::ALL);
    ASSERT_TRUE(run([] { return game().core.res("diamonds") >= 100'000; }));
  }
  const GameCore& served() { return *server.game_of(net().my_id()); }
  // Everything asked so far is answered.
  void hear_server_out() {
    std::optional<bool> heard;
    Owner waiting;
    waiting.start(hear_out(game(), heard));
    ASSERT_TRUE(run([&] { return heard == true; }));
  }
  void tap(Button* button) {
    ASSERT_TRUE(button);
    press_control(button);
  }
};

TEST_F(SlowLink, whoever_is_removed_from_the_lineup_stays_out) {
  show("screen.heroes", {{"tab", "squad"}});
  const Views<> before = HeroRules::squad(served());
  ASSERT_EQ(before.size(), 3);
  std::vector<Button*> removals;
  for (Button* one : window->all_below<Button>()) {
    if (one->seen() && one->text().shown() == "Remove") removals.push_back(one);
  }
  ASSERT_EQ(removals.size(), 3);
  tap(removals[0]);
  tap(removals[1]);
  hear_server_out();
  EXPECT_EQ(HeroRules::squad(served()), List{before[2]});
}

TEST_F(SlowLink, the_tank_chosen_last_fights) {
  show("screen.arena");
  const std::vector<Button*> tanks = window->all_below<TabStrip>().at(0)->all_below<Button>();
  ASSERT_GE(tanks.size(), 3);
  for (const int number : {1, 2, 1}) tap(tanks[number]);
  const std::string last = Tanks::kinds()[1].id;
  EXPECT_EQ(net().duels.arena_tank(), last) << "a search that begins now goes with it";
  EXPECT_TRUE(reads(std::string(Tanks::kinds()[1].name.shown())));
  hear_server_out();
  EXPECT_EQ(served().section<Profile>("profile").text("arena_tank"), last);
}

TEST_F(SlowLink, an_item_is_used_in_one_way) {
  show("screen.inventory");
  const auto count = [this] {
    int64_t sum = 0;
    for (auto [item, held] : served().map("items")) sum += held.whole();
    return sum;
  };
  const int64_t before = count();
  notice.clear();
  tap(button("×1"));
  for (Button* one : window->all_below<Button>()) {
    if (one->text().shown().starts_with("All (")) press_control(one);
  }
  hear_server_out();
  EXPECT_EQ(count(), before - 1);
  EXPECT_EQ(notice, "Received: 1K\u00A0gold") << "no refusal hides what was done";
}

TEST_F(SlowLink, a_squad_is_under_way_though_the_answer_was_lost) {
  const auto camp = std::ranges::find(WorldMap::sites(), WorldSite::Kind::CAMP, &WorldSite::kind);
  show("screen.march", {{"site", camp->id}});
  tap(button("March"));
  ASSERT_TRUE(wait_until([&] { return MarchRules::targeted(served(), camp->id); },
                         [this] { server.frame(); }));
  net().session.retry();
  ASSERT_TRUE(run([] { return net().connected(); }));
  EXPECT_TRUE(run([this] { return !window->is_open(); })) << "there is nothing left to send";
}

TEST_F(SlowLink, a_finished_timer_is_not_sped_up) {
  const BuildingSlot& plot = Buildings::SLOTS[0];
  GameCore& core = const_cast<GameCore&>(served());
  core.list("builds").clear();
  core.list("builds").add(Edit<Job>{{"slot", plot.id},
                                    {"to", 13},
                                    {"start", core.now()},
                                    {"end", core.now() + 5000},
                                    {"total", 5000}});
  core.add_item("speed_5m", 5);
  core.touch(ChangeTopic::ALL);
  hear_server_out();
  show("screen.speedup", {{"timer", ItemRules::build_timer(plot.id)}});
  notice.clear();
  const int64_t had = served().item_count("speed_5m");
  for (const std::string_view caption : {"Finish", "×1"}) {
    for (Button* one : window->all_below<Button>()) {
      if (!one->seen() || !one->text().shown().starts_with(caption)) continue;
      press_control(one);
      break;
    }
  }
  hear_server_out();
  EXPECT_TRUE(BaseRules::build_of(served(), plot.id).empty());
  EXPECT_EQ(served().item_count("speed_5m"), had);
  EXPECT_EQ(notice.find("Nothing to speed up"), notice.npos);
}

TEST_F(SlowLink, one_change_of_name_is_free) {
  show("screen.profile");
  press("Change name");
  auto* field = window->all_below<TextField>().at(0);
  field->text("Falcon");
  field->submitted("Falcon");
  frames(20);
  press("Change name");
  EXPECT_FALSE(field->seen());
}

// The link would go before the new password is set, and nobody knows the old one any more.
TEST_F(SlowLink, nobody_signs_out_before_his_new_password_is_set) {
  show("screen.settings", {{"section", "account"}});
  auto* password = window->all_below<TextField>().at(0);
  press_control(password);
  app->tree().input().type("another1");
  tap(button("Sign out"));
  app->tree().input().key(Key::ENTER, true), frames();
  EXPECT_FALSE(net().session.sets_password()) << "below the question";
  press("Cancel");
  tap(button("Save"));
  EXPECT_TRUE(button("Sign out")->disabled());
  password->insert("23");
  EXPECT_EQ(password->text(), "another1") << "what is typed now would be lost with the answer";
  ASSERT_TRUE(run([this] { return !button("Sign out")->disabled(); }));
  EXPECT_TRUE(reads("Password saved"));
}

TEST_F(SlowLink, a_refused_password_is_told_once_wherever_the_player_is) {
  const auto refused = [this] {
    notice.clear();
    net().session.set_password("short");
    return run([] { return !net().session.sets_password(); });
  };
  ASSERT_TRUE(refused());
  EXPECT_EQ(notice, "The new password was not saved");
  show("screen.settings", {{"section", "account"}});
  ASSERT_TRUE(refused());
  EXPECT_TRUE(reads("Password: at least 6 characters"));
  EXPECT_EQ(notice, "") << "he has read it beside the password";
  window->page()->go_back();
  frames();
  ASSERT_TRUE(refused());
  EXPECT_EQ(notice, "The new password was not saved");
}

TEST_F(SlowLink, a_plot_is_upgraded_in_one_way) {
  const auto plot = std::ranges::find_if(Buildings::SLOTS, [](const BuildingSlot& slot) {
    return BaseRules::level(game().core, slot.id) > 0 &&
           BaseRules::block_reason(game().core, slot.id).empty() &&
           game().core.can_pay(
               Buildings::cost(slot.type, BaseRules::level(game().core, slot.id) + 1));
  });
  ASSERT_NE(plot, Buildings::SLOTS.end());
  ASSERT_TRUE(BaseRules::queue_free(game().core));
  show("screen.building", {{"slot", plot->id}});
  const double diamonds = served().res("diamonds");
  notice.clear();
  tap(button("Upgrade"));
  for (Button* one : window->all_below<Button>()) {
    if (one->text().shown().starts_with("Instant")) press_control(one);
  }
  hear_server_out();
  EXPECT_FALSE(BaseRules::build_of(served(), plot->id).empty());
  EXPECT_EQ(served().res("diamonds"), diamonds);
  EXPECT_EQ(notice, "");
}

}  // namespace
}  // namespace kelbrin
