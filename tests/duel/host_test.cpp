// The match host as players and the server program meet it.
#include <algorithm>

#include "core/clock.h"
#include "core/log.h"
#include "duel/duel_host.h"
#include "duel_fixture.h"

namespace kelbrin {
namespace {

class HostTest : public DuelTest {
 protected:
  HostTest() { make_host(map); }

  void make_host(std::shared_ptr<const DuelMap> field) {
    host = std::make_unique<DuelHost>(
        DuelHost::Links{.send =
                            [this](const std::string& id, const View<>& message) {
                              sent.emplace_back(id, message);
                              return id != "offline" && !id.starts_with("bot_");
                            },
                        .name_of = [](const std::string& id) { return "General " + id; },
                        .on_ranked =
                            [this](const auto&, int winner) {
                              ++settled;
                              return winner == 0 ? std::array<int64_t, 2>{20, -15}
                                                 : std::array<int64_t, 2>{-15, 20};
                            },
                        .is_here = [this](const std::string& id) { return id != gone; }},
        std::move(field));
  }
  void run(double seconds) {
    for (int i = 0; i < std::lround(seconds * 20); ++i) {
      time.advance(STEP);
      host->process(STEP);
    }
  }
  void say(const std::string& id, Dict message) { host->on_message(id, message); }
  // The last message of a kind to a player, or an empty one.
  View<> last(const std::string& id, std::string_view kind) const {
    for (auto entry = sent.rbegin(); entry != sent.rend(); ++entry) {
      if (entry->first == id && entry->second.view("t") == kind) return entry->second;
    }
    return {};
  }
  int64_t count(const std::string& id, std::string_view kind) const {
    return std::ranges::count_if(sent, [&](const auto& entry) {
      return entry.first == id && entry.second.view("t") == kind;
    });
  }
  // Ann (side 0) against Bob, both ready, countdown over.
  void fight(bool ranked = false) {
    host->start("ann", "bob", ranked);
    say("ann", {{"t", "duel_ready"}});
    say("bob", {{"t", "duel_ready"}});
    run(DuelSim::COUNTDOWN + STEP);
  }
  void fight_to_the_end();
  Vec2 pos(int side) const {
    const Views<> row = last("ann", "duel_state").dict("state").list("tanks")[side].list();
    return {row[0].num(), row[1].num()};
  }
  void drive(const std::string& id, int64_t n, Vec2 to, Dict more = {}) {
    Dict input{{"t", "duel_input"}, {"n", n}, {"p", List{to.x, to.y}}};
    input.merge(more);
    say(id, input);
  }

  ManualClock time;
  ClockInUse in_use{time};
  std::unique_ptr<DuelHost> host;
  std::vector<std::pair<std::string, View<>>> sent;
  int settled = 0;
  std::string gone;  // this player has left the game
};

TEST_F(HostTest, refused_challenges_tell_why) {
  const auto why = [&] { return last("ann", "duel_declined").text("why"); };
  for (const std::string& to :
       {std::string(), std::string("ann"), "bot_" + std::string(999, 'x')}) {
    say("ann", {{"t", "duel_call"}, {"to", to}});
    EXPECT_EQ(why(), "not allowed");
  }
  say("ann", {{"t", "duel_call"}, {"to", "offline"}});
  EXPECT_EQ(why(), "offline");
  say("ann", {{"t", "duel_call"}, {"to", "bob"}});
  EXPECT_EQ(last("bob", "duel_invite").text("name"), "General ann");
  say("bob", {{"t", "duel_answer"}, {"from", "ann"}, {"yes", false}});
  EXPECT_EQ(why(), "declined");

  say("ann", {{"t", "duel_call"}, {"to", "bob"}});
  time.advance(61);
  say("bob", {{"t", "duel_answer"}, {"from", "ann"}, {"yes", true}});
  EXPECT_EQ(last("bob", "duel_declined").text("why"), "challenge expired");
  // A newer challenge takes the place of the older one.
  say("ann", {{"t", "duel_call"}, {"to", "bob"}});
  say("cat", {{"t", "duel_call"}, {"to", "bob"}});
  say("bob", {{"t", "duel_answer"}, {"from", "ann"}, {"yes", true}});
  EXPECT_FALSE(host->in_match("bob"));
  fight();
  say("cat", {{"t", "duel_call"}, {"to", "ann"}});
  EXPECT_EQ(last("cat", "duel_declined").text("why"), "already in battle");
  EXPECT_FALSE(host->on_message("ann", {{"t", "act"}}));
}

TEST_F(HostTest, nobody_waits_for_an_answer_that_cannot_come) {
  const auto call = [&] {
    sent.clear();
    say("ann", {{"t", "duel_call"}, {"to", "bob"}});
  };
  const auto why = [&](const char* id) { return last(id, "duel_declined").text("why"); };
  call();
  run(59);
  EXPECT_EQ(why("ann"), "");
  run(2);
  EXPECT_EQ(why("ann"), "challenge expired");
  call();
  host->on_lost("bob");
  EXPECT_EQ(why("ann"), "offline");
  call();
  say("cat", {{"t", "duel_call"}, {"to", "bob"}});
  EXPECT_EQ(why("ann"), "challenge expired") << "a newer one took its place";
  say("bob", {{"t", "duel_answer"}, {"from", "ann"}, {"yes", true}});
  EXPECT_EQ(why("cat"), "challenge expired") << "the answer to the older one crossed it";
  call();
  host->start("cat", "bob");
  EXPECT_EQ(why("ann"), "already in battle");
  say("bob", {{"t", "duel_leave"}});
  call();
  gone = "ann";
  say("bob", {{"t", "duel_answer"}, {"from", "ann"}, {"yes", true}});
  EXPECT_EQ(why("bob"), "offline");
  EXPECT_FALSE(host->in_match("bob"));
}

TEST_F(HostTest, a_challenge_becomes_a_fight_with_both_tanks) {
  say("ann", {{"t", "duel_call"}, {"to", "bob"}, {"tank", "laser"}});
  say("bob", {{"t", "duel_answer"}, {"from", "ann"}, {"yes", true}, {"tank", "no such tank"}});
  const View<> start = last("bob", "duel_start");
  EXPECT_EQ(start.whole("side"), 1);
  EXPECT_EQ(start["tanks"], (List{"laser", "heavy"}));
  EXPECT_EQ(start.dict("foe").text("name"), "General ann");
  EXPECT_EQ(start.whole("grid"), map->grid->sign());
  EXPECT_EQ(start.dict("state").num("go"), -1);
  run(1);
  EXPECT_EQ(last("ann", "duel_state").dict("state").num("go"), -1) << "waits for both";
}

TEST_F(HostTest, who_does_not_get_ready_loses_without_a_rating) {
  host->start("ann", "bob", true);
  say("bob", {{"t", "duel_ready"}});
  run(15.2);
  const View<> end = last("ann", "duel_end");
  EXPECT_EQ(end.text("why"), "noshow");
  EXPECT_EQ(end.whole("winner"), 1);
  EXPECT_FALSE(end.flag("again", true));
  EXPECT_EQ(settled, 0);
}

TEST_F(HostTest, one_time_budget_for_being_away) {
  fight(true);
  host->on_lost("ann");
  run(8);
  EXPECT_EQ(last("bob", "duel_wait").whole("left"), 7);
  const int64_t states = count("bob", "duel_state");
  host->on_back("ann");
  EXPECT_EQ(last("bob", "duel_wait").whole("side"), -1);
  run(1);
  EXPECT_EQ(count("bob", "duel_state"), states + 20);
  host->on_lost("ann");
  run(6.9);
  EXPECT_TRUE(host->in_match("bob"));
  run(0.3);
  const View<> end = last("bob", "duel_end");
  EXPECT_EQ(end.text("why"), "gone");
  EXPECT_EQ(end.whole("winner"), 1);
  EXPECT_EQ(end.whole("arena"), 20);
  EXPECT_EQ(last("ann", "duel_end").whole("arena"), -15);
  EXPECT_EQ(settled, 1);
}

TEST_F(HostTest, a_program_that_has_begun_anew_is_taken_in) {
  fight();
  drive("ann", 15, pos(0), {{"fc", 3}});
  run(0.1);
  const Vec2 there = pos(0);
  host->on_lost("ann");
  run(2);
  host->on_back("ann");
  sent.clear();
  say("ann", {{"t", "duel_ready"}, {"match", -1}});
  const View<> told = last("ann", "duel_start");
  EXPECT_EQ(told.dict("state").num("go"), 0);
  EXPECT_GT(told.dict("state").num("time"), 0) << "its clock goes on";
  EXPECT_EQ(told.dict("state").list("tanks")[0].list()[1].num(), there.y);
  run(2);
  EXPECT_EQ(last("bob", "duel_wait").whole("side"), 0) << "the fight waits for the field to come";
  EXPECT_EQ(count("bob", "duel_state"), 0);
  // Its inputs and shots count from the first.
  drive("ann", 1, there, {{"fc", 1}});
  run(0.1);
  EXPECT_EQ(last("bob", "duel_wait").whole("side"), -1);
  EXPECT_EQ(last("bob", "duel_state").dict("state").list("ack")[0], 1);
}

TEST_F(HostTest, a_program_that_begins_anew_before_the_fight_is_waited_for) {
  host->start("ann", "bob");
  say("ann", {{"t", "duel_ready"}, {"match", 1}});
  sent.clear();
  say("ann", {{"t", "duel_ready"}, {"match", -1}});
  EXPECT_EQ(count("ann", "duel_start"), 1);
  say("bob", {{"t", "duel_ready"}, {"match", 1}});
  run(1);
  EXPECT_EQ(last("bob", "duel_state").dict("state").num("go"), -1);
  say("ann", {{"t", "duel_ready"}, {"match", 1}});
  run(1);
  EXPECT_GT(last("bob", "duel_state").dict("state").num("go"), 0);
}

TEST_F(HostTest, who_was_ready_for_a_fight_that_is_off_is_waited_for_in_the_next) {
  host->start("ann", "bob");
  host->call_off("bob");
  host->start("ann", "cat");
  say("cat", {{"t", "duel_ready"}, {"match", 2}});
  say("ann", {{"t", "duel_ready"}, {"match", 1}});
  run(1);
  EXPECT_EQ(last("cat", "duel_state").dict("state").num("go"), -1);
}

TEST_F(HostTest, silence_counts_as_away_until_the_next_input) {
  fight();
  drive("ann", 1, pos(0));
  run(3.2);
  EXPECT_EQ(last("bob", "duel_wait").whole("side"), 0);
  drive("ann", 2, pos(0));
  EXPECT_EQ(last("bob", "duel_wait").whole("side"), -1);
}

TEST_F(HostTest, a_late_server_slows_the_fight_down) {
  fight();
  const int64_t states = count("bob", "duel_state");
  time.advance(1);
  host->process(1);
  EXPECT_EQ(count("bob", "duel_state"), states + 5);
}

TEST_F(HostTest, forged_poses_are_cut) {
  make_host(map_with_spawns({8, 24}, {8, 29}));
  fight();
  const Vec2 start = pos(0);
  const auto after = [&](int64_t n, Vec2 wanted, Dict more = {}) {
    drive("ann", n, wanted, more);
    run(STEP);
    return pos(0);
  };
  // No pose at all.
  EXPECT_EQ(after(1, {std::nan(""), 0}), start);
  EXPECT_EQ(after(2, {1, 1}, {{"p", "here"}, {"h", List{}}, {"s", 7}}), start);
  // Two numbers whose sum is none.
  EXPECT_TRUE(map->grid->fits(after(3, {1.7e308, 24}, {{"s", List{-1.7e308, 0}}}), 0.7));
  // Farther than any tank drives, and past the foe.
  const Vec2 far = after(4, {8, 1e300});
  EXPECT_LT(far.y, 29) << "stops before the foe";
  EXPECT_TRUE(map->grid->fits(far, 0.7));
  // On and on into the foe, many messages between two steps: around it perhaps, but never through
  // it.
  for (int64_t n = 5; n < 400; ++n) {
    drive("ann", n, {8, 34});
    if (n % 8 == 0) run(STEP);
    ASSERT_GT(pos(0).distance(pos(1)), 1.0);
  }
}

TEST_F(HostTest, nobody_drives_through_walls_or_water) {
  // West shore to middle: three cells of water and rock between, the next bridge is farther than
  // the budget.
  make_host(map_with_spawns({16, 34.5}, {50, 50}));
  host->set_tank("ann", "laser");
  fight();
  drive("ann", 1, {20.9, 35.5});
  run(STEP);
  EXPECT_LT(pos(0).x, 18);
  // Around the corner of a house there is a way.
  make_host(map_with_spawns({10.5, 33}, {50, 50}));
  fight();
  const Vec2 start = pos(0);
  drive("ann", 1, {13, 35.2});
  run(STEP);
  EXPECT_GT(pos(0).distance(start), 3) << "on the other side of the corner";
}

TEST_F(HostTest, old_and_foreign_inputs_are_ignored) {
  fight();
  const auto ack = [&] { return last("ann", "duel_state").dict("state").list("ack")[0].whole(); };
  drive("ann", 5, pos(0), {{"fc", 1}});
  drive("ann", 4, pos(0), {{"fc", 9}});
  run(STEP);
  EXPECT_EQ(ack(), 5);
  EXPECT_EQ(last("ann", "duel_state").dict("state").list("ev").size(), 1u)
      << "one shot, for one new press";
  // A straggler of an earlier, longer fight must not make all further inputs old.
  drive("ann", 4000, pos(0));
  drive("ann", 6, pos(0));
  run(STEP);
  EXPECT_EQ(ack(), 6);
  // An event is repeated for four steps and keeps its number.
  const View<> state = last("ann", "duel_state").dict("state");
  EXPECT_EQ(state.list("ev").size(), 1u);
  EXPECT_EQ(state.whole("e0"), 0);
  run(4 * STEP);
  EXPECT_TRUE(last("ann", "duel_state").dict("state").list("ev").empty());
  EXPECT_EQ(last("ann", "duel_state").dict("state").whole("e0"), 1);
}

TEST_F(HostTest, rematches) {
  fight();
  say("bob", {{"t", "duel_leave"}});
  EXPECT_EQ(last("ann", "duel_end").text("why"), "left");
  say("ann", {{"t", "duel_again"}, {"yes", true}});
  EXPECT_FALSE(last("ann", "duel_again").flag("yes", true)) << "who left has said no";

  // A bot always wants another one.
  say("ann", {{"t", "duel_call"}, {"to", "bot_7"}});
  EXPECT_TRUE(host->in_match("ann"));
  say("ann", {{"t", "duel_ready"}});
  for (int i = 0; host->in_match("ann") && i < 400; ++i) run(1);  // stands still and is shot
  EXPECT_EQ(last("ann", "duel_end").text("why"), "hp");
  say("ann", {{"t", "duel_again"}, {"yes", true}});
  EXPECT_TRUE(host->in_match("ann"));
}

// Ann shoots Bob.
void HostTest::fight_to_the_end() {
  make_host(map_with_spawns({8, 24}, {8, 30}));
  fight();
  for (int i = 0; host->in_match("ann") && i < 4000; ++i) {
    drive("ann", i + 1, pos(0), {{"tu", PI / 2}, {"fc", i}});
    drive("bob", i + 1, pos(1));
    run(STEP);
  }
}

TEST_F(HostTest, a_rematch_that_cannot_begin_tells_both) {
  fight_to_the_end();
  say("ann", {{"t", "duel_again"}, {"yes", true}});
  host->start("ann", "cat");
  say("bob", {{"t", "duel_again"}, {"yes", true}});
  EXPECT_FALSE(last("bob", "duel_again").flag("yes", true));
  EXPECT_FALSE(host->in_match("bob"));
}

// Whom Ann had challenged before accepts while she still looks at the end of a fight with a bot.
TEST_F(HostTest, a_rematch_is_with_the_last_opponent) {
  const auto fight_it_out = [&] {
    for (const char* id : {"ann", "cat"}) say(id, {{"t", "duel_ready"}});
    for (int i = 0; host->in_match("ann") && i < 8000; ++i) {
      if (host->in_match("cat")) {
        drive("ann", i + 1, pos(0), {{"tu", PI / 2}, {"fc", i}});
        drive("cat", i + 1, pos(1));
      }
      run(STEP);
    }
    ASSERT_EQ(last("ann", "duel_end").text("why"), "hp");
  };
  make_host(map_with_spawns({8, 24}, {8, 30}));
  host->start("ann", "bot_7");
  ASSERT_NO_FATAL_FAILURE(fight_it_out());
  host->start("ann", "cat");
  ASSERT_NO_FATAL_FAILURE(fight_it_out());
  for (const char* id : {"cat", "ann"}) say(id, {{"t", "duel_again"}, {"yes", true}});
  EXPECT_EQ(last("ann", "duel_start").dict("foe").text("id"), "cat");
  EXPECT_TRUE(host->in_match("cat"));
}

TEST_F(HostTest, nobody_waits_for_a_rematch_with_somebody_who_fights_elsewhere) {
  fight_to_the_end();
  say("ann", {{"t", "duel_again"}, {"yes", true}});
  host->start("bob", "cat");  // who has accepted an older challenge
  EXPECT_FALSE(last("ann", "duel_again").flag("yes", true));
  say("bob", {{"t", "duel_again"}, {"yes", false}});
  EXPECT_TRUE(host->in_match("cat")) << "he has left the end of the fight before";
  say("cat", {{"t", "duel_leave"}});
  say("bob", {{"t", "duel_again"}, {"yes", true}});
  EXPECT_FALSE(host->in_match("bob")) << "he means cat, not ann";
}

TEST_F(HostTest, who_wanted_a_rematch_and_left_is_not_called_back) {
  fight_to_the_end();
  say("ann", {{"t", "duel_again"}, {"yes", true}});
  EXPECT_TRUE(last("bob", "duel_again").flag("yes"));
  say("ann", {{"t", "duel_again"}, {"yes", false}});
  EXPECT_FALSE(last("bob", "duel_again").flag("yes", true));
  say("bob", {{"t", "duel_again"}, {"yes", true}});
  EXPECT_FALSE(host->in_match("ann"));

  fight_to_the_end();
  say("ann", {{"t", "duel_again"}, {"yes", true}});
  host->on_lost("ann");
  EXPECT_FALSE(last("bob", "duel_again").flag("yes", true));

  // The host has not missed her old link, but she has read that it was lost.
  fight_to_the_end();
  say("ann", {{"t", "duel_again"}, {"yes", true}});
  host->on_back("ann");
  EXPECT_FALSE(last("bob", "duel_again").flag("yes", true));

  // Her "no" and his "yes" are under way at the same time.
  fight_to_the_end();
  for (const char* id : {"ann", "bob"}) say(id, {{"t", "duel_again"}, {"yes", true}});
  ASSERT_TRUE(host->in_match("ann"));
  say("ann", {{"t", "duel_again"}, {"yes", false}});
  EXPECT_FALSE(host->in_match("ann") || host->in_match("bob"));
  EXPECT_EQ(last("bob", "duel_end").text("why"), "noshow");
}

TEST_F(HostTest, running_matches_keep_their_numbers) {
  const View<> weaker{{"tanks", Dict{{"heavy", Dict{{"hp", 100}}}}}};
  host->start("ann", "bob");
  host->set_numbers(weaker);
  host->start("cat", "dan");
  const auto hp = [&](const char* id) {
    return last(id, "duel_state").dict("state").list("tanks")[0].list()[4].whole();
  };
  run(1);
  EXPECT_EQ(hp("ann"), tables->hp(0, 1));
  EXPECT_EQ(hp("cat"), 100);
  EXPECT_EQ(last("cat", "duel_start").dict("balance"), weaker);
  EXPECT_TRUE(last("ann", "duel_start").dict("balance").empty());
}

TEST_F(HostTest, who_begins_and_leaves_fights_all_the_time_fills_no_log) {
  int lines = 0;
  const LogSink before = replace_log_sink([&lines](LogLevel, std::string_view) { ++lines; });
  for (int i = 0; i < 500; ++i) {
    say("ann", {{"t", "duel_call"}, {"to", "bob"}});
    say("bob", {{"t", "duel_answer"}, {"from", "ann"}, {"yes", true}});
    say("ann", {{"t", "duel_ready"}});
    say("bob", {{"t", "duel_ready"}});
    say("ann", {{"t", "duel_leave"}});
  }
  replace_log_sink(before);
  EXPECT_EQ(count("bob", "duel_end"), 500);
  EXPECT_LT(lines, 100);
}

TEST_F(HostTest, notes_cannot_forge_log_lines) {
  fight();
  say("ann", {{"t", "duel_note"}, {"text", "jump\n2026-01-01 forged " + std::string(500, 'x')}});
  say("ann", {{"t", "duel_note"}, {"text", "again"}});
  time.advance(1);
  say("ann", {{"t", "duel_note"}});
  const std::string log = *user_files().read("duel_desync.log");
  EXPECT_EQ(std::ranges::count(log, '\n'), 2);
  EXPECT_LT(log.size(), 600u);
  EXPECT_NE(log.find("(+1 похожих)"), std::string::npos);

  ASSERT_FALSE(user_files().write("duel_desync.log", std::string(5 << 20, 'x')));
  time.advance(1);
  say("ann", {{"t", "duel_note"}});
  EXPECT_LT(user_files().size_of("duel_desync.log"), 200) << "the log grows for ever";
}

}  // namespace
}  // namespace kelbrin
