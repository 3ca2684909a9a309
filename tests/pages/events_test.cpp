// The calendar of events, their points, and the login streak.
#include "game/rules/event_rules.h"
#include "game/rules/game_days.h"
#include "page_test.h"
#include "pages/event_timeline.h"

namespace kelbrin {
namespace {

constexpr int64_t FRIDAY = 20'455;  // 2 January 2026: the raider hunt begins

class EventsPages : public PageTest {
 protected:
  void SetUp() override {
    PageTest::SetUp();
    Features::reveal_all(true);
    state.set("clock", (FRIDAY + 0.4) * GameDays::DAY);
    state.set("events", Dict{{"marauders", Dict{{"day", FRIDAY}, {"points", 350}}},
                             {"muster", Dict{{"streak", 9}, {"claimed_day", FRIDAY - 1}}}});
  }
  // On the row of that number, counted from 0; −1 is the header.
  void tap_calendar(int row) {
    const Rect week = window->all_below<EventTimeline>().front()->view_rect();
    const Vec2 at{week.x + 300, week.y + EventTimeline::HEAD + EventTimeline::ROW * (row + 0.5)};
    for (const bool down : {true, false}) app->tree().input().button(at, down), frames(1);
    frames(25);
  }
};

TEST_F(EventsPages, pictures) {
  save("events", "screen.events");
  save("events_points", "screen.events", {{"tab", "marauders"}});
  save("events_later", "screen.events", {{"tab", "drill"}});
  save("events_login", "screen.events", {{"tab", "muster"}});
}

TEST_F(EventsPages, the_calendar_opens_events_and_back_returns) {
  open("screen.events", {{"tab", "made_up"}});
  EXPECT_TRUE(reads("Running now"));
  EXPECT_TRUE(reads("Points: 350 · 2d 14h left · 350 to reward"));
  EXPECT_TRUE(reads("Day 3 of 7 · reward waiting"));
  EXPECT_TRUE(reads("Starts in 2d 14h · Carry out the task of the day"));
  tap_calendar(-1);
  EXPECT_TRUE(reads("Running now")) << "days are no buttons";
  tap_calendar(0);
  EXPECT_TRUE(reads("How to score"));
  press("To the map");
  EXPECT_EQ(asked_place, "screen.world");
  EXPECT_TRUE(window->page()->go_back());
  frames();
  EXPECT_TRUE(reads("Running now"));
  EXPECT_FALSE(window->page()->go_back());
}

TEST_F(EventsPages, the_list_counts_down) {
  ManualClock time(clock().unix_time());
  const ClockInUse in_use(time);
  open("screen.events");
  time.advance(3600);
  frames(30);
  EXPECT_TRUE(reads("Points: 350 · 2d 13h left")) << written();
}

TEST_F(EventsPages, reached_goals_are_claimed_once_and_only_while_the_event_runs) {
  open("screen.events", {{"tab", "marauders"}});
  EXPECT_EQ(EventRules::claimable(game().core, "marauders"), 2);
  press("Claim");
  EXPECT_EQ(EventRules::claimable(game().core, "marauders"), 1);
  EXPECT_TRUE(button("✓")->disabled());
  press("Claim");
  EXPECT_TRUE(button("Claim")->disabled());

  open("screen.events", {{"tab", "drill"}});
  EXPECT_TRUE(reads("0 / 50"));
  EXPECT_TRUE(reads("The theme changes daily; no event today."));
  EXPECT_TRUE(button("Claim")->disabled());
}

TEST_F(EventsPages, a_new_day_brings_its_rewards_to_the_open_page) {
  state.set("clock", (FRIDAY + 1) * GameDays::DAY - 0.5);
  state.own_dict("events").set("muster", Dict{{"streak", 2}, {"claimed_day", FRIDAY}});
  open("screen.events", {{"tab", "muster"}});
  EXPECT_FALSE(button("Claim"));
  EXPECT_TRUE(wait_until([this] { return button("Claim"); }, [this] { frames(1); }));
}

TEST_F(EventsPages, the_login_streak_begins_anew_after_its_last_day) {
  state.own_dict("events").set("muster", Dict{{"streak", 6}});
  open("screen.events", {{"tab", "muster"}});
  press("Claim");
  EXPECT_FALSE(EventRules::login_state(game().core).ready);
  EXPECT_FALSE(button("Claim"));
  state.set("events", game().core.map("events").deep_copy());
  state.set("clock", state.num("clock") + GameDays::DAY);
  open("screen.events", {{"tab", "muster"}});
  EXPECT_TRUE(button("Claim"));
  EXPECT_FALSE(reads("✓"));
}

}  // namespace
}  // namespace kelbrin
