// Duels over real links: a whole fight on a bad network, and coming back in the middle of one.
#include "duel/duel_balance.h"
#include "duel/duel_bot.h"
#include "duel/duel_prediction.h"
#include "duel/duel_snapshot.h"
#include "game/rules/arena_rules.h"
#include "server/online_play.h"
#include "server/relay.h"

namespace kelbrin {
namespace {

// Plays a client's duel as the duel screen does: its own tank at once, the rest by the server's
// word.
class Pilot {
 public:
  explicit Pilot(OnlineClient& client) : net_(client.net) {
    net_.duels.duel_state.connect(client.watcher, [this](const auto& state) { take(state); });
    net_.duels.duel_ended.connect(client.watcher, [this](int winner, std::string why) {
      ++ends;
      this->winner = winner;
      this->why = std::move(why);
    });
  }

  void frame(double seconds) {
    if (!net_.duels.duel_live()) return;
    if (!sim_ || match_ != net_.duels.duel["match"]) begin();
    send_in_ -= seconds;
    if (send_in_ > 0) return;
    send_in_ = std::max(send_in_ + STEP, 0.0);
    DuelTankState& own = sim_->tanks[side_];
    const DuelInput input = sim_->frozen() ? DuelInput() : bot_->think(*sim_, side_, STEP);
    if (!sim_->frozen()) {
      sim_->drive(prediction_->tank, sim_->tanks[1 - side_].body(), input, STEP);
      own = prediction_->tank;
    }
    const auto [n, pose] = prediction_->send(*sim_);
    net_.duels.duel_input(n, pose.pos, pose.heading, pose.turret, input.fire, 0.2,
                          prediction_->shove_seen());
  }

  int side() const { return side_; }
  int ends = 0, winner = -1, corrections = 0, snapshots = 0;
  std::string why;

 private:
  static constexpr double STEP = 0.05;

  void begin() {
    match_ = net_.duels.duel["match"];
    side_ = static_cast<int>(net_.duels.duel.whole("side"));
    const Views<> kinds = net_.duels.duel.list("tanks");
    sim_ = std::make_unique<DuelSim>(DuelMap::named(net_.duels.duel.view("map")),
                                     DuelBalance::tables(),
                                     std::array{kinds[0].text(), kinds[1].text()});
    EXPECT_EQ(net_.duels.duel.whole("grid"), sim_->grid().sign());
    prediction_.emplace(sim_->tanks[side_]);
    bot_.emplace(sim_->tables(), -1, 1 + side_);
    take(net_.duels.duel.record<Wire::DuelSnapshot>("state"));
    net_.duels.duel_ready();
  }

  void take(const View<Wire::DuelSnapshot>& record) {
    if (!sim_) return;
    const auto state = DuelSnapshot::read(record, sim_->tables());
    ASSERT_TRUE(state);
    ++snapshots;
    sim_->start_in = state->start_in;
    for (int side = 0; side < 2; ++side) {
      const DuelSnapshot::Tank& seen = state->tanks[side];
      DuelTankState& tank = side == side_ ? prediction_->tank : sim_->tanks[side];
      tank.hp = seen.hp;
      tank.star = seen.star;
      tank.reload = seen.reload;
      tank.effects = seen.effects;
      if (side == side_) continue;
      tank.pos = seen.pos;
      tank.heading = seen.heading;
      tank.turret = seen.turret;
    }
    if (state->ack) {
      const DuelSnapshot::Tank& own = state->tanks[side_];
      prediction_->take_shove(state->shoved[side_]);
      corrections +=
          prediction_->reconcile(*sim_, (*state->ack)[side_], own.pos, own.heading, own.turret);
    }
    sim_->tanks[side_] = prediction_->tank;
  }

  Net& net_;
  Value match_;
  int side_ = 0;
  std::unique_ptr<DuelSim> sim_;
  std::optional<DuelPrediction> prediction_;
  std::optional<DuelBot> bot_;
  double send_in_ = 0;
};

class DuelPlay : public OnlinePlay {
 protected:
  // Frames of everybody, with their pilots and networks.
  bool fight(const std::function<bool()>& done, double limit = 120) {
    double last = time.steady();
    return run(
        [&] {
          const double now = time.steady();
          for (auto& relay : relays) relay->poll();
          for (auto& pilot : pilots) pilot->frame(now - last);
          last = now;
          return done();
        },
        limit);
  }
  OnlineClient& join_over_relay(const std::string& id, const std::string& name) {
    relays.push_back(std::make_unique<Relay>(server->port(), relays.size() + 1));
    clients.push_back(std::make_unique<OnlineClient>(relays.back()->address(), id));
    OnlineClient& client = *clients.back();
    client.net.session.register_player({.name = name, .password = "secret1"});
    EXPECT_TRUE(fight([&] { return client.net.connected(); }))
        << client.net.session.register_error.text();
    return client;
  }
  std::vector<std::unique_ptr<Relay>> relays;
  std::vector<std::unique_ptr<Pilot>> pilots;
};

TEST_F(DuelPlay, a_whole_duel_over_a_bad_network) {
  // Thin armour, so that the fight does not take minutes.
  const std::string tank = Tanks::first();
  const View<> balance{
      {"tanks",
       Dict{{tank, Dict{{"hp", std::floor(DuelBalance::base("tanks", tank, "hp") / 10)}}}}}};
  start_server();
  ASSERT_EQ(server->tune_duels(balance), "");
  OnlineClient& anna = join_over_relay("a1", "Anna");
  OnlineClient& boris = join_over_relay("b2", "Boris");
  for (OnlineClient* client : {&anna, &boris}) pilots.push_back(std::make_unique<Pilot>(*client));

  anna.net.duels.duel_call("b2");
  ASSERT_TRUE(fight([&] { return !boris.net.duels.duel_invite.empty(); }));
  boris.net.duels.duel_answer(true);
  ASSERT_TRUE(fight([&] { return anna.net.duels.duel_live() && boris.net.duels.duel_live(); }));
  ASSERT_TRUE(fight([&] { return pilots[0]->ends > 0 && pilots[1]->ends > 0; }, 180));

  // Both heard the same end, once, and the fight was fought out.
  const int64_t sent = anna.net.duels.duel.record<Wire::DuelSnapshot>("state").whole("n");
  for (const auto& pilot : pilots) {
    EXPECT_EQ(pilot->ends, 1);
    EXPECT_EQ(pilot->why, "hp");
    EXPECT_EQ(pilot->winner, pilots[0]->winner);
    // Nearly all snapshots arrive, and few of them move the own tank.
    EXPECT_GT(pilot->snapshots, sent * 8 / 10);
    EXPECT_LT(pilot->corrections, pilot->snapshots / 10);
  }
  EXPECT_EQ(anna.net.duels.duel_result.stats, boris.net.duels.duel_result.stats);
  EXPECT_EQ(DuelBalance::diff(), balance) << "the clients fight with the server's numbers";
  DuelBalance::apply({});
  for (const auto& relay : relays) EXPECT_GT(relay->lost, 10);
}

TEST_F(DuelPlay, a_lost_link_pauses_the_duel_and_the_ladder_goes_on) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  pilots.push_back(std::make_unique<Pilot>(anna));
  anna.net.duels.arena_request();
  ASSERT_TRUE(fight([&] { return anna.net.duels.arena.has("rows"); }));
  EXPECT_TRUE(anna.net.duels.arena.flag("ladder"));

  anna.net.duels.arena_find();
  ASSERT_TRUE(fight([&] { return pilots[0]->snapshots > 80; }));
  anna.net.session.retry();
  EXPECT_EQ(anna.net.duels.duel_wait.side, pilots[0]->side());
  EXPECT_TRUE(anna.net.duels.duel_live()) << "the link may come back";
  ASSERT_TRUE(fight([&] { return anna.net.connected(); }));
  const int seen = pilots[0]->snapshots;
  ASSERT_TRUE(fight([&] { return pilots[0]->snapshots > seen + 20; }));
  EXPECT_EQ(anna.net.duels.duel_wait.side, -1);

  anna.net.duels.duel_leave();
  ASSERT_TRUE(fight([&] { return pilots[0]->ends == 1; }));
  EXPECT_EQ(pilots[0]->why, "left");
  EXPECT_TRUE(anna.net.duels.duel_result.ranked);
}

// The link dies while the field loads, and only the player's program knows.
TEST_F(DuelPlay, a_lost_word_that_all_is_ready_is_said_again) {
  start_server();
  OnlineClient &anna = join_over_relay("a1", "Anna"), &boris = join("b2", "Boris");
  anna.net.duels.duel_call("b2");
  ASSERT_TRUE(fight([&] { return !boris.net.duels.duel_invite.empty(); }));
  boris.net.duels.duel_answer(true);
  ASSERT_TRUE(fight([&] { return anna.net.duels.duel_live() && boris.net.duels.duel_live(); }));
  relays[0]->move();
  for (OnlineClient* client : {&anna, &boris}) {
    pilots.push_back(std::make_unique<Pilot>(*client));
    pilots.back()->frame(0);
  }
  anna.net.session.retry();
  const auto begun = [&] {
    return anna.net.duels.duel.record<Wire::DuelSnapshot>("state").num("go") == 0;
  };
  EXPECT_TRUE(fight([&] { return begun() || pilots[0]->ends > 0; }));
  EXPECT_EQ(pilots[0]->why, "");
}

// Nothing arrives any more, and nobody says so.
TEST_F(DuelPlay, a_silent_link_is_left_for_a_new_one) {
  start_server();
  OnlineClient& anna = join_over_relay("a1", "Anna");
  pilots.push_back(std::make_unique<Pilot>(anna));
  DuelClient& duels = anna.net.duels;
  duels.arena_find();
  ASSERT_TRUE(fight([&] { return pilots[0]->snapshots > 80; }));
  relays[0]->loss = 1;
  double silent = 0;
  for (; duels.duel_wait.side < 0 && silent < 30; silent += 0.5) {
    time.sleep(0.5);
    run_for(0.02);
    EXPECT_EQ(anna.net.shown_silence(), 0) << "the duel has its own sign";
  }
  EXPECT_NEAR(silent, DuelClient::SILENT_LINK, 3);
  EXPECT_FALSE(anna.net.connected());
  EXPECT_NEAR(duels.duel_wait.left, DuelHost::AWAY_WAIT + DuelHost::SILENT - silent, 3);
  relays[0]->loss = 0;
  EXPECT_TRUE(fight([&] { return anna.net.connected(); }));
}

TEST_F(DuelPlay, who_has_left_a_fight_can_go_on_there_with_one_from_another_device) {
  start_server();
  OnlineClient& desk = join("a1", "Anna");
  desk.net.duels.arena_find();
  ASSERT_TRUE(run([&] { return desk.net.duels.duel_live(); }));
  desk.net.duels.duel_leave();
  clients.push_back(
      std::make_unique<OnlineClient>("127.0.0.1:" + std::to_string(server->port()), "a1"));
  OnlineClient& phone = *clients.back();
  ASSERT_TRUE(run([&] { return phone.net.connected() && desk.net.session.register_pending; }));
  phone.net.duels.arena_find();
  ASSERT_TRUE(run([&] { return phone.net.duels.duel_live(); }));
  desk.net.session.login("Anna", "secret1");
  EXPECT_TRUE(run([&] { return desk.net.duels.duel_live(); }, 5));
}

TEST_F(DuelPlay, a_sleep_is_no_silent_link) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  pilots.push_back(std::make_unique<Pilot>(anna));
  anna.net.duels.arena_find();
  ASSERT_TRUE(fight([&] { return pilots[0]->snapshots > 80; }));
  anna.net.session.expect_answer();
  time.sleep(DuelClient::SILENT_LINK + 1);
  anna.frame();
  EXPECT_TRUE(anna.net.connected());
  const int before = pilots[0]->snapshots;
  EXPECT_TRUE(fight([&] { return pilots[0]->snapshots > before + 20; }));
  EXPECT_TRUE(anna.net.connected());
}

TEST_F(DuelPlay, the_search_brings_two_players_together) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  OnlineClient& boris = join("b2", "Boris");
  for (const char* id : {"a1", "b2"})
    const_cast<GameCore&>(*server->game_of(id)).section<Arena>("arena").set("open", true);
  for (OnlineClient* client : {&anna, &boris}) pilots.push_back(std::make_unique<Pilot>(*client));
  anna.net.duels.arena_find();
  ASSERT_TRUE(fight([&] { return anna.net.duels.arena_waiting; }));
  boris.net.duels.arena_find();
  ASSERT_TRUE(fight([&] { return anna.net.duels.duel_live() && boris.net.duels.duel_live(); }));
  EXPECT_EQ(anna.net.duels.duel.record<Wire::DuelFoe>("foe").text("id"), "b2");
  EXPECT_FALSE(anna.net.duels.arena_waiting);
  ASSERT_TRUE(fight([&] { return pilots[0]->snapshots > 80; }));

  boris.net.duels.duel_leave();
  ASSERT_TRUE(fight([&] { return pilots[0]->ends == 1 && pilots[1]->ends == 1; }));
  EXPECT_EQ(pilots[0]->winner, pilots[0]->side());
  EXPECT_GT(anna.net.duels.duel_result.arena, 0);
  anna.net.duels.arena_request();
  ASSERT_TRUE(
      fight([&] { return anna.net.duels.arena.record<Wire::ArenaRow>("me").whole("rank") == 1; }));
  EXPECT_GT(anna.net.duels.arena.record<Wire::ArenaRow>("me").num("stars"), 0);
}

TEST_F(DuelPlay, who_cancels_the_search_just_as_an_opponent_is_found_need_not_fight) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  DuelClient& duels = anna.net.duels;
  bool fights = false;
  duels.duel_changed.connect(anna.watcher, [&] { fights |= duels.duel_live(); });
  duels.arena_request();  // whose answer knows of no search
  duels.arena_find();
  duels.arena_cancel();
  run_for(0.5);
  EXPECT_FALSE(duels.arena_waiting || fights);
  EXPECT_EQ(ArenaRules::losses(*server->game_of("a1")), 0);
  duels.arena_find();
  EXPECT_TRUE(run([&] { return fights; }, 5));
}

TEST_F(DuelPlay, a_search_ends_with_its_link_and_the_player_reads_it) {
  start_server();
  OnlineClient& anna = join("a1", "Anna");
  const_cast<GameCore&>(*server->game_of("a1")).section<Arena>("arena").set("open", true);
  DuelClient& duels = anna.net.duels;
  duels.arena_find();
  run_for(0.5);
  ASSERT_TRUE(duels.arena_waiting);
  anna.net.session.retry();
  ASSERT_TRUE(run([&] { return anna.net.connected(); }));
  EXPECT_TRUE(run([&] { return !duels.arena_waiting; }, 5));
  EXPECT_TRUE(duels.duel.empty());
}

// The link breaks unseen by the server, which would look on for an opponent.
TEST_F(DuelPlay, a_search_that_is_cancelled_over_a_dead_link_ends) {
  start_server();
  OnlineClient &anna = join_over_relay("a1", "Anna"), &boris = join("b2", "Boris");
  for (const char* id : {"a1", "b2"})
    const_cast<GameCore&>(*server->game_of(id)).section<Arena>("arena").set("open", true);
  DuelClient& duels = anna.net.duels;
  const auto poll = [&] { relays[0]->poll(); };
  duels.arena_find();
  run_for(0.5, poll);
  relays[0]->loss = 1;
  duels.arena_cancel();
  anna.net.session.retry();
  relays[0]->move();
  relays[0]->loss = 0;
  EXPECT_TRUE(fight([&] { return anna.net.connected() && !duels.arena_waiting; }, 10));
  boris.net.duels.arena_find();
  run_for(0.5, poll);
  EXPECT_TRUE(boris.net.duels.arena_waiting);
}

TEST_F(DuelPlay, nobody_waits_for_an_answer_to_a_challenge_that_has_not_arrived) {
  start_server();
  OnlineClient& anna = join_over_relay("a1", "Anna");
  join("b2", "Boris");
  Relay& relay = *relays[0];
  relay.loss = relay.late = 0;
  relay.delay = 0.5;
  DuelClient& duels = anna.net.duels;
  const auto poll = [&] { relay.poll(); };
  duels.arena_request();
  run_for(0.75, poll);
  relay.loss = 1;
  duels.duel_call("b2");
  ASSERT_FALSE(duels.arena.has("rows"));
  run_for(0.5, poll);
  ASSERT_TRUE(duels.arena.has("rows")) << "this was under way already";
  ASSERT_FALSE(duels.awaited().empty());
  anna.net.session.retry();
  EXPECT_EQ(duels.awaited(), "");
  EXPECT_EQ(anna.notices.back(), "Connection dropped — the action may not have arrived");
}

TEST_F(DuelPlay, two_who_challenge_each_other_and_both_accept_just_fight) {
  start_server();
  OnlineClient &anna = join("a1", "Anna"), &boris = join("b2", "Boris");
  anna.net.duels.duel_call("b2");
  boris.net.duels.duel_call("a1");
  ASSERT_TRUE(run(
      [&] { return !anna.net.duels.duel_invite.empty() && !boris.net.duels.duel_invite.empty(); }));
  for (OnlineClient* client : {&anna, &boris}) {
    client->notices.clear();
    client->net.duels.duel_answer(true);
  }
  ASSERT_TRUE(run([&] { return anna.net.duels.duel_live() && boris.net.duels.duel_live(); }));
  run_for(0.5);
  for (const OnlineClient* client : {&anna, &boris})
    EXPECT_EQ(client->notices, std::vector<std::string>());
}

// The link of one of two who have fought breaks unseen by the server, which still has the offer.
TEST_F(DuelPlay, nobody_waits_for_a_rematch_with_a_lost_link) {
  start_server();
  const std::string tank = Tanks::first();
  ASSERT_EQ(server->tune_duels({{"tanks", Dict{{tank, Dict{{"hp", 1}, {"speed", 5}}}}}}), "");
  OnlineClient& anna = join_over_relay("a1", "Anna");
  OnlineClient& boris = join("b2", "Boris");
  for (OnlineClient* client : {&anna, &boris}) pilots.push_back(std::make_unique<Pilot>(*client));
  std::vector<bool> votes;
  boris.net.duels.duel_again_vote.connect(boris.watcher, [&](bool yes) { votes.push_back(yes); });
  const auto fight_it_out = [&] {
    const int before = pilots[0]->ends;
    boris.net.duels.duel_call("a1");
    ASSERT_TRUE(fight([&] { return !anna.net.duels.duel_invite.empty(); }));
    anna.net.duels.duel_answer(true);
    ASSERT_TRUE(fight([&] { return pilots[0]->ends > before && pilots[1]->ends > before; }));
    ASSERT_EQ(pilots[0]->why, "hp");
  };
  const auto new_link = [&] {
    relays[0]->loss = 1;
    anna.net.session.retry();
    relays[0]->move();
    relays[0]->loss = 0;
    ASSERT_TRUE(fight([&] { return anna.net.connected(); }));
  };

  ASSERT_NO_FATAL_FAILURE(fight_it_out());
  ASSERT_NO_FATAL_FAILURE(new_link());
  EXPECT_TRUE(fight([&] { return !votes.empty(); }, 5));
  EXPECT_EQ(votes, std::vector{false});

  // Both wanted it, and the link broke just then.
  ASSERT_NO_FATAL_FAILURE(fight_it_out());
  const int64_t last = anna.net.duels.duel.whole("match");
  anna.net.duels.duel_again(true);
  ASSERT_TRUE(fight([&] { return votes.size() > 1; }));
  relays[0]->loss = 1;
  boris.net.duels.duel_again(true);
  ASSERT_TRUE(fight([&] { return boris.net.duels.duel_live(); }));
  ASSERT_NO_FATAL_FAILURE(new_link());
  EXPECT_TRUE(fight([&] { return anna.net.duels.duel_live(); }, 5));
  EXPECT_GT(anna.net.duels.duel.whole("match"), last);

  // The same, but she has gone home before the other one said yes.
  ASSERT_TRUE(fight([&] { return !anna.net.duels.duel_live() && !boris.net.duels.duel_live(); }));
  anna.net.duels.duel_again(true);
  ASSERT_TRUE(fight([&] { return votes.size() > 2; }));
  relays[0]->loss = 1;
  anna.net.duels.duel_again(false);
  anna.net.duels.duel = Dict();
  boris.net.duels.duel_again(true);
  ASSERT_TRUE(fight([&] { return boris.net.duels.duel_live(); }));
  ASSERT_NO_FATAL_FAILURE(new_link());
  EXPECT_TRUE(fight([&] { return !boris.net.duels.duel_live(); }, 5));
  EXPECT_EQ(pilots[1]->why, "noshow") << "it has not begun";
  EXPECT_TRUE(anna.net.duels.duel.empty()) << "nobody drags her back";
  DuelBalance::apply({});
}

// In browsers, where what a duel shows comes over the network.
class SlowDuel : public DuelPlay {
 protected:
  void SetUp() override {
    setup.storage = user_files().full_path("server.sqlite");
    start_server();
    anna = &join("a1", "Anna");
    boris = &join("b2", "Boris");
    anna->net.duels.at_hand = [this] { return here; };
  }
  // What Anna has read since the last question.
  std::vector<std::string> read() { return std::exchange(anna->notices, {}); }
  void sleep_lightly(double seconds) {
    constexpr double STEP = 0.25;
    for (double slept = 0; slept < seconds; slept += STEP) {
      time.sleep(STEP);
      frame();
    }
  }
  void expect_no_duel() {
    run_for(0.3);
    EXPECT_FALSE(anna->net.duels.duel_live());
    EXPECT_TRUE(boris->net.duels.duel_invite.empty());
  }

  using Wish = DuelClient::Wish;
  using Lines = std::vector<std::string>;
  bool here = false;
  OnlineClient *anna = nullptr, *boris = nullptr;
};

TEST_F(SlowDuel, who_asks_for_one_first_loads_it) {
  DuelClient& duels = anna->net.duels;
  duels.duel_call("b2");
  expect_no_duel();
  EXPECT_EQ(duels.awaited(), "Loading");
  duels.arena_cancel();
  EXPECT_EQ(duels.waiting_wish(), Wish::CALL) << "that is no search";
  here = true;
  ASSERT_TRUE(run([&] { return !boris->net.duels.duel_invite.empty(); }));
  EXPECT_EQ(read(), Lines{"Challenge sent — waiting for the opponent"});

  here = false;
  boris->net.duels.duel_answer(false);
  boris->net.duels.duel_call("a1");
  ASSERT_TRUE(run([&] { return !duels.duel_invite.empty(); }));
  read();
  duels.duel_answer(true);
  expect_no_duel();
  EXPECT_EQ(duels.waiting_wish(), Wish::ANSWER);
  here = true;
  EXPECT_TRUE(run([&] { return duels.duel_live() && boris->net.duels.duel_live(); }));
  EXPECT_EQ(duels.waiting_wish(), Wish::NONE);
}

TEST_F(SlowDuel, who_challenges_somebody_reads_what_he_waits_for) {
  here = true;
  DuelClient &duels = anna->net.duels, &others = boris->net.duels;
  const struct {
    const char* what;
    std::function<void()> end;
    Lines read;
  } cases[] = {
      {"declined", [&] { others.duel_answer(false); }, {"Duel cancelled: Boris — declined"}},
      {"no answer",
       [&] { time.sleep(DuelHost::INVITE_TTL + 1); },
       {"Duel cancelled: Boris — challenge expired"}},
      {"the server has forgotten it",
       [&] {
         server->stop();
         server.reset();
         start_server();
         EXPECT_TRUE(run([&] { return anna->net.connected() && boris->net.connected(); }));
         EXPECT_NE(duels.awaited(), "");
         time.sleep(DuelHost::INVITE_TTL + 10);
       },
       {"Duel cancelled: Boris — challenge expired"}},
      {"accepted", [&] { others.duel_answer(true); }, {}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.what);
    run_for(0.3);  // both have slept
    ASSERT_TRUE(run([&] { return anna->net.connected() && boris->net.connected(); }));
    duels.duel_call("b2");
    ASSERT_TRUE(run([&] { return !others.duel_invite.empty(); }));
    run_for(0.1);
    EXPECT_EQ(duels.awaited(), "Waiting for Boris to accept the duel");
    read();
    test.end();
    EXPECT_TRUE(run([&] { return duels.awaited().empty(); }, 5));
    EXPECT_EQ(read(), test.read);
  }
  EXPECT_TRUE(duels.duel_live());
}

TEST_F(SlowDuel, the_tank_is_the_one_chosen_last) {
  const std::string other = Tanks::kinds().back().id;
  anna->net.duels.arena_find();
  ASSERT_TRUE(ask(*anna, "arena_tank", {{"tank", other}}).ok());
  ASSERT_TRUE(run([&] { return anna->net.duels.arena_tank() == other; }));
  here = true;
  ASSERT_TRUE(run([&] { return anna->net.duels.duel_live(); }));
  EXPECT_EQ(anna->net.duels.duel.list("tanks")[0], Value(other));
}

TEST_F(SlowDuel, what_waits_may_also_end) {
  DuelClient& duels = anna->net.duels;
  const auto challenged = [&] {
    boris->net.duels.duel_call("a1");
    EXPECT_TRUE(run([&] { return !duels.duel_invite.empty(); }));
    duels.duel_answer(true);
  };
  const struct {
    const char* what;
    std::function<void()> begin, end;
    Lines read;
  } cases[] = {
      {"cancelled", [&] { duels.arena_find(); }, [&] { duels.arena_cancel(); }, {}},
      {"nothing comes",
       [&] { duels.arena_find(); },
       [&] { sleep_lightly(11); },
       {I18n::text(GameLink::LOST)}},
      {"declined after all", challenged, [&] { duels.duel_answer(false); }, {}},
      {"run out",
       challenged,
       [&] { time.sleep(DuelHost::INVITE_TTL); },
       {"Duel cancelled: Boris — challenge expired"}},
      {"signed out", [&] { duels.duel_call("b2"); }, [&] { anna->net.session.sign_out(); }, {}},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.what);
    here = false;
    test.begin();
    EXPECT_NE(duels.waiting_wish(), Wish::NONE);
    read();
    test.end();
    run_for(0.5);
    EXPECT_EQ(duels.waiting_wish(), Wish::NONE);
    EXPECT_EQ(read(), test.read);
    here = true;
    expect_no_duel();
  }
}

}  // namespace
}  // namespace kelbrin
