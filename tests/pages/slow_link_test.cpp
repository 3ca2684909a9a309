// Deeds whose answers are a while away. The server hears nothing while only the player's own frames
// run, so everything tapped in between meets the state of before.
#include "content/tanks.h"
#include "game/catalogue/buildings.h"
#include "game/rules/base_rules.h"
#include "game/rules/hero_rules.h"
#include "game/rules/item_rules.h"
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
    game().act("tip_seen", {{"id", "end"}, {"quiet", true}});
    ASSERT_TRUE(run([] { return game().core.state.dict("tips").has("end"); }));
  }
  void tap(Button* button) {
    ASSERT_TRUE(button);
    press_control(button);
  }
};

TEST_F(SlowLink, whoever_is_removed_from_the_lineup_stays_out) {
  show("screen.heroes", {{"tab", "squad"}});
  const List before = HeroRules::squad(served());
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

// The instant build also pays for what is missing: it would cost diamonds on top of the upgrade.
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
  tap(button("Upgrade"));
  for (Button* one : window->all_below<Button>()) {
    if (one->text().shown().starts_with("Instant")) press_control(one);
  }
  hear_server_out();
  EXPECT_FALSE(BaseRules::build_of(served(), plot->id).empty());
  EXPECT_EQ(served().res("diamonds"), diamonds);
}

}  // namespace
}  // namespace kelbrin
