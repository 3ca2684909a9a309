// Duels on real servers, as they are seen and fought: from the search for an opponent to the way
// back, over bad links and lost ones.
#include <chrono>
#include <thread>

#include <sys/wait.h>

#include "battle/duel_screen.h"
#include "core/projection.h"
#include "duel/duel_balance.h"
#include "duel/duel_bot.h"
#include "kit/curtain.h"
#include "player.h"
#include "server/relay.h"
#include "shell/page_window.h"

namespace kelbrin {
namespace {

// How far a tank on the screen moves beyond what it can drive in a frame. After a stall the own one
// makes up for some steps at once and the foe for everything; that is no jump.
class Jumps {
 public:
  explicit Jumps(double longest_frame) : longest_frame_(longest_frame) {}
  void look(Vec2 at, double speed, double frame) {
    const double driven = speed * (std::min(frame, longest_frame_) + Tree::FIXED_STEP);
    const double moved = last_ ? at.distance(*last_) - driven : 0;
    farthest = std::max(farthest, moved);
    last_ = at;
    // Where frames take long everything jumps.
    constexpr double FLUENT = 0.025;  // seconds
    if (frame > FLUENT) return;
    ++frames;
    seen += moved > SEEN;
  }
  static constexpr double SEEN = 0.15;  // cells; less passes for driving
  double farthest = 0;
  int frames = 0, seen = 0;

 private:
  double longest_frame_;
  std::optional<Vec2> last_;
};
constexpr double OWN_MOST = Tree::MOST_FIXED_STEPS * Tree::FIXED_STEP, FOE_MOST = 60;  // seconds

// Two thumbs on the glass that do what a good player wants.
class Thumbs {
 public:
  Thumbs(Tree& tree, DuelScreen& duel)
      : tree_(tree), duel_(duel), mind_(duel.sim().tables(), -1, 1 + duel.seat().side) {}

  void play(double seconds) {
    const int side = duel_.seat().side;
    DuelSim& sim = duel_.sim();
    sim.tanks = {duel_.own(), duel_.own()};
    sim.tanks[1 - side] = duel_.foe_as_seen();
    const DuelInput wanted = sim.frozen() ? DuelInput{} : mind_.think(sim, side, seconds);
    hold(DRIVE, 0.25, on_screen(wanted.move) * 60);
    // A shot leaves when the thumb is lifted.
    if (wanted.fire) hold(AIM, 0.75, {});
    hold(AIM, 0.75, on_screen(wanted.aim) * 80);
  }
  void lift() {
    hold(DRIVE, 0.25, {});
    hold(AIM, 0.75, {});
  }

 private:
  enum Finger { DRIVE, AIM };
  Vec2 on_screen(Vec2 way) const {
    if (way == Vec2{}) return {};
    return IsoV2Math::project(duel_.seat().way(way)).normalized() * std::min(way.length(), 1.0);
  }
  void hold(Finger finger, double across, Vec2 way) {
    const Vec2 base = tree_.view_size() * Vec2{across, 0.8};
    const bool down = way != Vec2{};
    if (down != down_[finger])
      tree_.input().touch(finger, base + (down ? Vec2{} : last_[finger]), down);
    if (down) tree_.input().drag(finger, base + way);
    down_[finger] = down;
    last_[finger] = way;
  }
  Tree& tree_;
  DuelScreen& duel_;
  DuelBot mind_;
  bool down_[2] = {};
  Vec2 last_[2];
};

class DuelTest : public Player {
 protected:
  DuelScreen* duel() { return scene() ? scene()->as<DuelScreen>() : nullptr; }
  // In real time, as both sides of a fight must agree about it.
  bool live(const std::function<bool()>& condition, double limit = 120) {
    double last = time.steady();
    return wait_until(
        condition,
        [&] {
          std::this_thread::sleep_for(std::chrono::milliseconds(8));
          const double now = time.steady();
          if (server) server->frame();
          tree().frame(now - std::exchange(last, now));
          tree().frame_drawn();
        },
        limit);
  }
  static constexpr double PATIENCE = 150;  // seconds that a busy machine may take for each step

  // Finds an opponent and goes on until the duel is that far. The host calls a duel off whose field
  // comes too late: then they try again.
  bool fights(const std::function<bool()>& reached) {
    double asked = -10;
    const auto goes_on = [&] {
      DuelClient& duels = net().duels;
      if (duels.duel_live()) return duel() && !duel()->over() && reached();
      if (!duels.arena_waiting && time.steady() > asked + 3) {
        asked = time.steady();
        duels.arena_find();
      }
      return false;
    };
    return live(goes_on, 2 * PATIENCE);
  }
};

TEST_F(DuelTest, an_arena_fight_is_fought_on_screen) {
  start_server();
  open(1560, 720);
  ASSERT_NO_FATAL_FAILURE(sign_up("Anna"));
  ASSERT_TRUE(until([this] { return net().connected() && scene()->as<GameShell>(); }));
  ASSERT_TRUE(fights([this] { return !duel()->sim().frozen(); })) << "the host lets them begin";
  EXPECT_FALSE(duel()->is_demo());
  EXPECT_EQ(net().duels.duel.whole("grid"), int64_t{duel()->sim().grid().sign()});

  const Vec2 start = duel()->own().pos;
  Jumps jumps(OWN_MOST);
  duel()->controls()->probe_drive({0, -1});
  ASSERT_TRUE(live([&] {
    jumps.look(duel()->own().pos, duel()->sim().speed_of(duel()->own()), tree().time().real);
    return duel()->own().pos.distance(start) > 3;
  }));
  EXPECT_LT(jumps.farthest, 0.05) << "the own tank is not corrected";
  duel()->controls()->probe_drive({});
  save("duel_online");

  duel()->hud().surrendered.raise();
  ASSERT_TRUE(live([this] { return scene()->as<GameShell>() != nullptr; }));
  EXPECT_TRUE(live([] { return !net().duels.duel_live(); }));

  ASSERT_TRUE(fights([] { return true; }));
  EXPECT_TRUE(Curtain::find()->busy()) << "the clouds still open";
  duel()->hud().surrendered.raise();
  EXPECT_TRUE(live([this] { return scene()->as<GameShell>() != nullptr; }));
}

TEST_F(DuelTest, a_duel_that_follows_before_the_first_is_seen_is_fought) {
  start_server();
  open(360, 640);
  ASSERT_NO_FATAL_FAILURE(sign_up("Anna"));
  ASSERT_TRUE(until([this] { return net().connected() && scene()->as<GameShell>(); }));
  // The clouds stand still meanwhile.
  const auto begun = [&](int64_t after) {
    const auto starts = [after] { return net().duels.duel.whole("match", -1) > after; };
    return wait_until(starts, [this] { server->frame(), tree().frame(0); });
  };
  net().duels.arena_find();
  ASSERT_TRUE(begun(-1));
  const int64_t first = net().duels.duel.whole("match");
  ASSERT_FALSE(duel());
  net().duels.duel_leave();
  net().duels.arena_find();
  ASSERT_TRUE(begun(first));
  ASSERT_FALSE(duel());
  ASSERT_TRUE(live([this] { return duel() && !duel()->sim().frozen(); }));
  EXPECT_FALSE(duel()->over());
}

// The link may die before the fight, during it, and while its end is being told.
TEST_F(DuelTest, a_lost_link_ends_a_duel_in_every_phase) {
  const std::pair<const char*, std::function<bool()>> phases[] = {
      {"waiting", [this] { return duel()->sim().start_in < 0; }},
      {"counting down", [this] { return duel()->sim().start_in > 0; }},
      {"fighting", [this] { return !duel()->sim().frozen(); }},
      {"over", [this] { return duel()->over(); }}};
  start_server();
  open(360, 640);
  ASSERT_NO_FATAL_FAILURE(sign_up("Anna"));
  for (const auto& [name, reached] : phases) {
    SCOPED_TRACE(name);
    ASSERT_TRUE(live([this] { return net().connected() && scene()->as<GameShell>(); }));
    if (std::string_view(name) == "over") {
      ASSERT_TRUE(fights([this] { return !duel()->sim().frozen(); }));
      net().duels.duel_leave();
      ASSERT_TRUE(live(reached));
    } else {
      ASSERT_TRUE(fights(reached));
    }
    const bool was_over = duel()->over();
    stop_server();
    ASSERT_TRUE(live([] { return !net().connected(); }));
    if (!was_over) {
      EXPECT_EQ(net().duels.duel_wait.side, duel()->seat().side) << "the link may come back";
      time.sleep(DuelHost::AWAY_WAIT + 1);
      ASSERT_TRUE(live([this] { return duel()->over(); }));
    }
    const char* reason = was_over ? "You left the battle." : "Connection to the server was lost.";
    ASSERT_TRUE(live([&] { return shows(reason); }));
    start_server();
    ASSERT_TRUE(live([this] { return button_called("Retreat") != nullptr; }));
    EXPECT_EQ(shows("Connection lost"), !was_over);
    if (std::string_view(name) == "fighting") save("duel_lost_link");
    press_on(button_called("Retreat"));
    ASSERT_TRUE(live([this] { return duel() == nullptr; }));
  }
}

TEST_F(DuelTest, a_rematch_is_offered_as_long_as_the_link_lasts) {
  start_server();
  open(360, 640);
  ASSERT_NO_FATAL_FAILURE(sign_up("Anna"));
  ASSERT_TRUE(fights([this] { return !duel()->sim().frozen(); }));
  net().duels.duel_ended.raise(duel()->seat().side, "hp");
  ASSERT_TRUE(live([this] { return button_called("Again") != nullptr; }));
  const auto lose_link = [this] {
    stop_server();
    ASSERT_TRUE(live([] { return !net().connected(); }));
    frames(2);
  };
  ASSERT_NO_FATAL_FAILURE(lose_link());
  EXPECT_TRUE(shows("Connection lost"));
  EXPECT_FALSE(button_called("Again"));
  press_on(button_called("Retreat"));
  ASSERT_TRUE(live([this] { return duel() == nullptr; }));

  start_server();
  ASSERT_TRUE(live([this] { return net().connected() && scene()->as<GameShell>(); }));
  ASSERT_TRUE(fights([this] { return !duel()->sim().frozen(); }));
  net().duels.duel_ended.raise(duel()->seat().side, "hp");
  ASSERT_TRUE(live([this] { return button_called("Again") != nullptr; }));
  net().duels.duel_again_vote.raise(false);
  ASSERT_NO_FATAL_FAILURE(lose_link());
  EXPECT_TRUE(shows("Opponent left the arena")) << "the first reason stays";
}

TEST_F(DuelTest, whoever_starts_the_program_again_fights_on) {
  start_server();
  open(360, 640);
  ASSERT_NO_FATAL_FAILURE(sign_up("Anna"));
  ASSERT_TRUE(fights([this] { return duel()->hud().bar()->seconds > 1; }));
  const int64_t match = net().duels.duel.whole("match");
  const Vec2 from = duel()->own().pos;
  tree().input().key(Key::W, true);
  ASSERT_TRUE(live([&] { return duel()->own().pos.distance(from) > 3 || duel()->over(); }));
  ASSERT_FALSE(duel()->over());
  program.reset();
  open(360, 640);
  ASSERT_TRUE(live([this] { return duel() && !duel()->sim().frozen(); }));
  EXPECT_EQ(net().duels.duel.whole("match"), match);
  EXPECT_GT(duel()->own().pos.distance(from), 2);
  ASSERT_TRUE(live([this] { return duel()->hud().bar()->seconds > 0; }));
  EXPECT_NEAR(duel()->hud().bar()->seconds,
              net().duels.duel.record<Wire::DuelSnapshot>("state").num("time"), 1);
  EXPECT_EQ(user_files().read("duel_desync.log").value_or(""), "") << "nothing was out of step";

  // Who leaves it without a link has left it.
  net().session.retry();
  duel()->hud().surrendered.raise();
  EXPECT_TRUE(live([this] { return !duel() && net().duels.duel_result.why == "left"; }));
  ASSERT_TRUE(live([this] { return scene()->as<GameShell>() != nullptr; }));
  EXPECT_EQ(hud().pages().screen(), PageName("screen.arena")) << "where he came from";
}

// Two programs and a server, each a process of its own, over links of 200 ms that lose, double and
// overtake: the whole fight by touches, then a rematch.
class TwoPlayers : public DuelTest {
 protected:
  // One of the programs. Answers whether all was well; an exception must not reach the test runner,
  // which would go on with the other tests in this process, too.
  bool play(const std::string& name, const std::string& foe, const std::string& address) noexcept {
    const std::string folder = home + "_" + name;
    const std::string certificate = user_files().read(NetLink::DEV_CERT).value_or("");
    set_file_roots(TEST_ASSETS, folder);
    EXPECT_FALSE(user_files().write(NetLink::DEV_CERT, certificate));
    set_command_line(CommandLine({"--net=" + address, "--net-id=" + name, "--touch"}));
    open(1560, 720);
    fight(name, foe);
    program.reset();
    std::filesystem::remove_all(folder);
    return !HasFailure();
  }

  void fight(const std::string& name, const std::string& foe) {
    ASSERT_NO_FATAL_FAILURE(sign_up(name));
    ASSERT_TRUE(live([this] { return net().connected() && scene()->as<GameShell>(); }));
    ASSERT_NO_FATAL_FAILURE(begin_fight(name, foe));
    answers_at_once();
    ASSERT_NO_FATAL_FAILURE(fight_it_out(name));
    ASSERT_TRUE(live([this] { return button_called("Again") != nullptr; }, PATIENCE));
    save("duel_over_" + name);

    const Weak<DuelScreen> first = duel();
    press_on(button_called("Again"));
    ASSERT_TRUE(live([&] { return !first && duel(); }, PATIENCE)) << "both want a rematch";
    ASSERT_NO_FATAL_FAILURE(begin_fight(name, foe));
    if (name < foe) {
      duel()->hud().surrendered.raise();
      EXPECT_TRUE(live([this] { return duel() == nullptr && !net().duels.duel_live(); }, PATIENCE));
      // The program must not end before the host has heard it, over a link that loses messages.
      const double heard = time.steady() + 3;
      EXPECT_TRUE(live([&] { return time.steady() > heard; }, PATIENCE));
    } else {
      ASSERT_TRUE(live([this] { return shows("The opponent left the battle."); }, PATIENCE));
    }
  }

  // Whose field comes too late has not come for the host: then they try again.
  void begin_fight(const std::string& name, const std::string& foe) {
    double called = -10;
    const auto fights = [&] {
      DuelClient& duels = net().duels;
      if (duels.duel_live()) return duel() && !duel()->over() && !duel()->sim().frozen();
      if (name < foe && time.steady() > called + 3) {
        called = time.steady();
        duels.duel_call(foe);
      }
      if (!duels.duel_invite.empty()) duels.duel_answer(true);
      return false;
    };
    ASSERT_TRUE(live(fights, PATIENCE));
  }

  // The tank turns or drives in the frame in which the thumb moves.
  void answers_at_once() {
    const DuelTankState before = duel()->own();
    Thumbs thumbs(tree(), *duel());
    tree().input().touch(0, {300, 600}, true);
    tree().input().drag(0, {300, 540});
    tree().frame(1.0 / 60);
    EXPECT_TRUE(duel()->own().pos != before.pos || duel()->own().heading != before.heading);
    tree().input().touch(0, {300, 540}, false);
  }

  void fight_it_out(const std::string& name) {
    Thumbs thumbs(tree(), *duel());
    Jumps own(OWN_MOST), foe(FOE_MOST);
    int frames = 0;
    ASSERT_TRUE(live(
        [&] {
          const double frame = tree().time().real;
          const auto look = [&](Jumps& jumps, int side, const DuelTankState& tank) {
            const auto* view = duel()->field().units().children()[side]->as<DuelTankView>();
            jumps.look(view->at(), duel()->sim().speed_of(tank), frame);
          };
          const int side = duel()->seat().side;
          look(own, side, duel()->own());
          look(foe, 1 - side, duel()->foe());
          if (++frames == 150) save("duel_by_thumbs_" + name);
          if (duel()->over()) return true;
          thumbs.play(frame);
          return false;
        },
        4 * PATIENCE));
    thumbs.lift();
    EXPECT_EQ(net().duels.duel_result.time > 0, true);
    EXPECT_LT(own.farthest, Jumps::SEEN) << "the own tank is never seen to jump";
    // The foe may after a stall of a busy machine.
    EXPECT_LT(foe.seen, 5 + foe.frames / 10);
    std::printf("%s: %d fluent frames, own tank jumped %d times, foe %d, at most %.3f cells\n",
                name.c_str(), foe.frames, own.seen, foe.seen, foe.farthest);
  }
};

TEST_F(TwoPlayers, fight_a_whole_duel_over_a_bad_network) {
  // Thin armour, so that the fight does not take minutes.
  const std::string tank = Tanks::first();
  const double armour = std::floor(DuelBalance::base("tanks", tank, "hp") / 4);
  const View<> balance{{"tanks", Dict{{tank, Dict{{"hp", armour}}}}}};
  start_server();
  ASSERT_EQ(server->tune_duels(balance), "");
  const std::array<std::string, 2> names{"Anna", "Boris"};
  Relay relays[2]{Relay(server->port(), 1), Relay(server->port(), 2)};
  std::array<pid_t, 2> players{};
  for (const int i : {0, 1}) {
    players[i] = fork();
    if (players[i] != 0) continue;
    server.release();  // it is the other process's
    const bool well = play(names[i], names[1 - i], relays[i].address());
    std::fflush(nullptr);
    _exit(well ? 0 : 1);
  }
  for (std::array<int, 2> ended{}; !ended[0] || !ended[1];) {
    server->frame();
    for (const int i : {0, 1}) {
      relays[i].poll();
      int status = 0;
      if (ended[i] || waitpid(players[i], &status, WNOHANG) != players[i]) continue;
      ended[i] = 1;
      EXPECT_EQ(status, 0) << names[i];
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  for (const Relay& relay : relays) EXPECT_GT(relay.lost, 10);
}

}  // namespace
}  // namespace kelbrin
