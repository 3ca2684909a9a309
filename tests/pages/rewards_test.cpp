// What waits to be taken, and the backpack.
#include "game/rules/event_rules.h"
#include "game/rules/game_days.h"
#include "game/rules/quest_rules.h"
#include "page_test.h"

namespace kelbrin {
namespace {

class RewardsPages : public PageTest {
 protected:
  void SetUp() override {
    PageTest::SetUp();
    Features::reveal_all(true);
  }
};

TEST_F(RewardsPages, pictures) {
  save("rewards", "screen.rewards");
  state.own_dict("conquest").set("stage", 1);
  state.own_dict("profile").set("vip_points", 0);
  state.own_dict("alliance").remove("joined");
  save("rewards_none", "screen.rewards");
  save("backpack", "screen.inventory", {{"tab", "other"}});
  save("backpack_speed", "screen.inventory", {{"tab", "speed"}});
  state.set("items", Dict());
  save("backpack_empty", "screen.inventory");
}

TEST_F(RewardsPages, what_is_ready_can_be_taken_once) {
  const double now = state.num("clock");
  state.own_list("mail").add(
      Dict{{"id", 1}, {"attach", Dict{{"diamonds", 5}}}, {"claimed", false}, {"time", now}});
  open("screen.rewards");
  ASSERT_TRUE(EventRules::login_state(game().core).ready);
  press("Claim day " + std::to_string(EventRules::login_state(game().core).index + 1) + " reward");
  EXPECT_FALSE(EventRules::login_state(game().core).ready);
  EXPECT_TRUE(reads("Tomorrow — day"));
  const double diamonds = game().core.res("diamonds");
  EXPECT_TRUE(reads("Mail with attachments: 1"));
  press("Claim all");
  EXPECT_EQ(game().core.res("diamonds"), diamonds + 5);
  EXPECT_TRUE(button("Claim all")->disabled());
  press("To daily quests");
  EXPECT_EQ(asked_place, "screen.quests:daily");
}

TEST_F(RewardsPages, what_comes_with_time_comes_to_the_open_page) {
  ManualClock time(clock().unix_time());
  const ClockInUse in_use(time);
  const int64_t today = to_whole(state.num("clock") / GameDays::DAY) + 1;
  const double noon = (static_cast<double>(today) + 0.5) * GameDays::DAY;
  state.set("clock", noon);
  state.own_dict("profile").set("vip_day", today);
  state.set("conquest", Dict{{"stage", 5}, {"loot_since", noon - 3598}});
  open("screen.rewards");
  EXPECT_TRUE(button("Next in 12h"));
  EXPECT_TRUE(button("Collect trophies")->disabled());
  time.advance(3);
  frames(30);
  EXPECT_TRUE(button("Next in 11h 59m")) << written();
  EXPECT_FALSE(button("Collect trophies")->disabled());
}

TEST_F(RewardsPages, items_are_used_one_ten_or_all_at_once) {
  state.set("items", Dict{{"gold_1k", 12}, {"gold_10k", 1}, {"speed_1m", 3}, {"rename", 1}});
  state.own_dict("res").set("gold", 0);
  open("screen.inventory");
  press_control(entry("×12"));
  EXPECT_TRUE(button("All (12)"));
  press("×10");
  EXPECT_EQ(game().core.item_count("gold_1k"), 2);
  EXPECT_EQ(notice, "Received: 10K\u00A0gold");
  EXPECT_FALSE(button("×10"));
  press("All (2)");
  EXPECT_EQ(game().core.item_count("gold_1k"), 0);
  press("×1");
  EXPECT_EQ(game().core.item_count("gold_10k"), 0);
  EXPECT_TRUE(reads("Nothing here yet."));
  press("Speedups");
  EXPECT_FALSE(button("×1"));
  press("Other");
  press("Change name");
  EXPECT_EQ(asked_page, "screen.profile");
}

TEST_F(RewardsPages, boosts_tell_how_long_they_run) {
  state.set("items", Dict{{"boost_prod", 1}});
  state.set("boosts", Dict());
  open("screen.inventory", {{"tab", "boost"}});
  press("×1");
  EXPECT_EQ(notice, "Production order +25% · 8h left");
}

TEST_F(RewardsPages, buttons_lead_only_to_what_is_open) {
  state.set("items", Dict{{"recruit_token", 1}, {"xp_100", 1}});
  for (const bool all : {false, true}) {
    Features::reveal_all(all);
    const bool heroes = Features::on("heroes");
    open("screen.inventory", {{"tab", "hero"}});
    EXPECT_EQ(button("To heroes") != nullptr, heroes);
    press_control(entry("Recruit token"));
    EXPECT_EQ(button("To recruiting") != nullptr, heroes);
  }
}

}  // namespace
}  // namespace kelbrin
