// What a duel's screen takes over from snapshots: the own tank, events, running effects.
#include "duel/duel_effects.h"
#include "duel/duel_prediction.h"
#include "duel/duel_track.h"
#include "duel_fixture.h"

namespace kelbrin {
namespace {

class ScreenTest : public DuelTest {
 protected:
  ScreenTest() : host(fight("heavy", "laser")), own(host.tanks[0]) {}
  // The host's next snapshot, knowing the own inputs up to a number.
  DuelSnapshot snapshot(std::optional<int64_t> ack) const {
    Dict record = host.snapshot();
    if (ack) record.set("ack", List{*ack, 0});
    return *DuelSnapshot::read(record, *tables);
  }
  DuelPrediction::Change take(std::optional<int64_t> ack) {
    return own.take(host, snapshot(ack), 0, DuelPrediction::Source::HOST);
  }
  DuelSim host;
  DuelPrediction own;
};

TEST_F(ScreenTest, a_shots_reload_is_kept_until_the_host_has_seen_it) {
  const auto before = own.send(host), shot = own.send(host, true);
  EXPECT_EQ(own.fired_input(), shot.n);
  const double reload = own.tank.reload;
  EXPECT_GT(reload, 0);
  take(before.n);
  EXPECT_EQ(own.tank.reload, reload);
  take(shot.n);
  EXPECT_EQ(own.tank.reload, 0) << "the host refused the shot";
}

TEST_F(ScreenTest, without_acknowledgement_only_large_differences_count) {
  DuelTankState& there = host.tanks[0];
  const Vec2 start = there.pos;
  there.pos.x += 1.9;
  there.turret = positive_angle(there.turret + 0.5);
  take({});
  EXPECT_EQ(own.tank.pos, start);
  EXPECT_NEAR(angle_difference(own.tank.turret, there.turret), 0.5, 1e-3);
  there.pos.x += 0.2;
  there.turret = positive_angle(there.turret + 0.2);
  EXPECT_NEAR(take({}).jump, 2.1, 1e-3);
  EXPECT_NEAR(angle_difference(own.tank.turret, there.turret), 0, 1e-3);
}

TEST_F(ScreenTest, stars_and_effects_are_announced_once) {
  take(0);
  const int boost = tables->effect_index("boost");
  ASSERT_GE(boost, 0);
  host.tanks[0].star = 3;
  host.tanks[0].hp = 40;
  host.apply_effect(host.tanks[0], boost);
  const auto change = take(0);
  EXPECT_TRUE(change.more_stars);
  EXPECT_EQ(change.started, std::vector<int>{boost});
  EXPECT_EQ(own.tank.hp, 40);
  const auto again = take(0);
  EXPECT_FALSE(again.more_stars);
  EXPECT_TRUE(again.started.empty());

  const auto running = DuelEffects::active(*tables, own.tank);
  ASSERT_EQ(running.size(), 1u);
  EXPECT_EQ(running[0].id, "boost");
  EXPECT_GT(running[0].left, 1);
}

// He is taken to drive on, but only as he drove, and not for long.
TEST_F(ScreenTest, a_foe_who_has_not_driven_stands_where_he_is_reported) {
  constexpr double SPEED = 3, MOST = 2 * SPEED;
  struct Case {
    const char* name;
    int64_t input;  // his newest one
    double way;     // cells since the last report
  };
  for (const Case& now : {Case{"put elsewhere", 21, 5}, Case{"away for a while", 200, 4},
                          Case{"his program began anew", 1, 0}, Case{"a bot from now on", 0, 0}}) {
    DuelTrack track;
    DuelSnapshot state = snapshot({});
    const auto report = [&](int64_t input, double way) {
      state.ack = {0, input};
      state.tanks[1].pos.x += way;
      ++state.n;
      track.take(state, 1, MOST);
      track.frame(STEP);
    };
    for (int64_t input = 1; input <= 20; ++input) report(input, SPEED * STEP);
    report(now.input, now.way);
    EXPECT_EQ(track.pose().pos, state.tanks[1].pos) << now.name;
    report(now.input + 1, SPEED * STEP);
    track.frame(10);
    EXPECT_NEAR(track.pose().pos.x, state.tanks[1].pos.x, SPEED / 4)
        << now.name << ", then silence";
  }
}

// His inputs arrive in lumps when the link stalls, so that he is known of sooner than he is shown.
TEST_F(ScreenTest, a_foe_who_drives_off_is_not_seen_to_back_up_first) {
  constexpr double SPEED = 3;
  DuelTrack track;
  DuelSnapshot state = snapshot({});
  const double stood = state.tanks[1].pos.x;
  for (const int64_t input : {1, 2, 3, 4, 9, 10, 11}) {
    if (input > 4) state.tanks[1].pos.x += SPEED * STEP;
    state.ack = {0, input};
    track.take(state, 1, 2 * SPEED);
    track.frame(STEP);
    EXPECT_GE(track.pose().pos.x, stood) << input;
  }
}

TEST_F(ScreenTest, every_event_is_given_out_once) {
  DuelEventsSeen seen;
  const auto take = [&](int64_t first, size_t count) {
    DuelSnapshot state;
    state.first_event = first;
    for (size_t i = 0; i < count; ++i)
      state.events.push_back({.star = static_cast<int>(first + i)});
    std::string numbers;
    for (const DuelEvent& event : seen.take_new(state)) numbers += std::to_string(event.star) + " ";
    return numbers;
  };
  EXPECT_EQ(take(0, 2), "0 1 ");
  EXPECT_EQ(take(1, 3), "2 3 ");
  EXPECT_EQ(take(0, 2), "") << "overtaken by a newer one";
  EXPECT_EQ(take(7, 1), "7 ") << "some were lost for good";
  EXPECT_EQ(take(-1, 2), "-1 0 ") << "a fight on this device does not number them";
  EXPECT_EQ(take(8, 0), "");
}

}  // namespace
}  // namespace kelbrin
