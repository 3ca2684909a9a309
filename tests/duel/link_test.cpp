// Two players' programs and the match host in one process, over a link that delays, loses, doubles
// and reorders: how often and how far is the own tank corrected?
#include <cstdio>
#include <functional>
#include <map>

#include "core/clock.h"
#include "duel/duel_host.h"
#include "duel/duel_prediction.h"
#include "duel/duel_snapshot.h"
#include "duel_fixture.h"

namespace kelbrin {
namespace {

struct LinkKind {
  double round_trip, loss;
};

// One direction of a bad link.
class Link {
 public:
  Link(LinkKind kind, uint64_t seed) : kind_(kind), random_(seed) {}
  bool cut = false;
  void send(const View<>& message, bool reliable) {
    const double half = kind_.round_trip / 2;
    if (cut) return;
    if (!reliable && random_.unit() < kind_.loss) return;
    const int copies = !reliable && random_.unit() < 0.02 ? 2 : 1;
    for (int i = 0; i < copies; ++i) {
      // Some are late enough to be overtaken.
      const double late = reliable ? 0 : random_.unit() * (random_.unit() < 0.05 ? 0.12 : 0.01);
      // Messages travel as texts, so both ends read what a real link gives them.
      under_way_.emplace(clock().awake() + half + late, to_json(message));
    }
  }
  void deliver(const std::function<void(const View<>&)>& receive) {
    while (!under_way_.empty() && under_way_.begin()->first <= clock().awake()) {
      const auto text = under_way_.extract(under_way_.begin()).mapped();
      receive(*parse_json_dict(text));
    }
  }

 private:
  LinkKind kind_;
  Random random_;
  std::multimap<double, std::string> under_way_;
};

// What a player's program does with its own tank, as the duel screen does it.
class Player {
 public:
  using Driver = std::function<DuelInput(const DuelTankState& me, Vec2 foe, double time)>;

  Player(std::string id, std::shared_ptr<const DuelMap> map, LinkKind kind, uint64_t seed,
         Driver driver)
      : id(std::move(id)),
        up(kind, seed),
        down(kind, seed + 1),
        map_(std::move(map)),
        driver_(std::move(driver)),
        kind_(kind) {}

  void receive(const View<>& message) {
    if (message.view("t") == "duel_start") begin(message);
    if (message.view("t") == "duel_state" && sim_) take(message.dict("state"));
  }

  void frame(double dt) {
    if (!sim_ || !prediction_) return;
    time_ += sim_->frozen() ? 0 : dt;
    // The shown foe follows the reported one and never stands inside the own hull.
    foe_.pos += (reported_.pos - foe_.pos) * std::min(1.0, 12 * dt);
    foe_.heading += angle_difference(foe_.heading, reported_.heading) * std::min(1.0, 12 * dt);
    foe_.pos = DuelContact::out_of(sim_->tables(), prediction_->tank.body(), foe_);
    quiet_for_ += dt;
    if (!sim_->frozen() && quiet_for_ < DuelPrediction::longest_quiet(kind_.round_trip * 1000)) {
      const Vec2 before = prediction_->tank.pos;
      sim_->drive(prediction_->tank, foe_, driver_(prediction_->tank, foe_.pos, time_), dt);
      driven += prediction_->tank.pos.distance(before);
    }
    send_in_ -= dt;
    if (send_in_ > 1e-9) return;
    send_in_ = STEP;
    const auto [n, pose] = prediction_->send(*sim_);
    Dict input{{"t", "duel_input"},
               {"n", n},
               {"p", List{pose.pos.x, pose.pos.y}},
               {"h", pose.heading},
               {"tu", pose.turret},
               {"f", false},
               {"fc", 0},
               {"l", 0.2},
               {"pg", kind_.round_trip * 1000}};
    if (const auto& seen = prediction_->shove_seen()) input.set("s", List{seen->x, seen->y});
    up.send(input, false);
  }

  const DuelTankState& tank() const { return prediction_->tank; }
  const DuelSnapshot& last_state() const { return state_; }

  std::string id;
  Link up, down;
  int corrections = 0;
  double farthest = 0, sum = 0, driven = 0;

 private:
  void begin(const View<>& message) {
    side_ = static_cast<int>(message.whole("side"));
    const Views<> kinds = message.list("tanks");
    sim_ = std::make_unique<DuelSim>(map_, DuelBalance::tables(),
                                     std::array{kinds[0].text(), kinds[1].text()});
    EXPECT_EQ(message.whole("grid"), sim_->grid().sign());
    take(message.dict("state"));
    up.send({{"t", "duel_ready"}, {"match", message["match"]}}, true);
  }
  void take(const View<>& record) {
    const auto state = DuelSnapshot::read(record, sim_->tables());
    ASSERT_TRUE(state);
    if (state->n < state_.n) return;  // overtaken by a newer one
    state_ = *state;
    quiet_for_ = 0;
    sim_->start_in = state->start_in;
    const DuelSnapshot::Tank &own = state->tanks[side_], &foe = state->tanks[1 - side_];
    if (!prediction_) {
      prediction_.emplace(sim_->tanks[side_]);
      prediction_->tank.pos = own.pos;
      prediction_->tank.heading = own.heading;
      foe_ = {foe.pos, foe.heading, sim_->tanks[1 - side_].kind};
    }
    const double jump = prediction_->take(*sim_, *state, side_, DuelPrediction::Source::HOST).jump;
    if (jump > 0) ++corrections;
    sum += jump;
    farthest = std::max(farthest, jump);
    reported_ = {foe.pos, foe.heading, foe_.kind, foe.hp > 0};
  }

  std::shared_ptr<const DuelMap> map_;
  Driver driver_;
  LinkKind kind_;
  int side_ = 0;
  std::unique_ptr<DuelSim> sim_;
  std::optional<DuelPrediction> prediction_;
  DuelBody foe_, reported_;
  DuelSnapshot state_;
  double time_ = 0, send_in_ = 0, quiet_for_ = 0;
};

struct Scene {
  const char* name;
  const char* kinds[2];
  Vec2 from[2];
  Player::Driver drivers[2];
  double seconds;
};

class LinkTest : public DuelTest {
 protected:
  ManualClock time;
  ClockInUse in_use{time};
};

// Drives around on its own: straight, turning, back, into walls.
DuelInput wander(const DuelTankState&, Vec2, double time) {
  const int turn = static_cast<int>(time / 1.3);
  return DuelInput::keys(turn % 3 - 1, turn % 5 == 4 ? -1 : 1, {1, 0}, false);
}
DuelInput push(const DuelTankState& me, Vec2 foe, double time) {
  return DuelInput::stick(time < 3 ? (foe - me.pos).normalized() : Vec2{}, {}, false);
}
DuelInput stand(const DuelTankState&, Vec2, double) {
  return {};
}
// Presses on the foe from changing sides.
DuelInput ram(const DuelTankState& me, Vec2 foe, double time) {
  const Vec2 way = (foe - me.pos).normalized();
  return DuelInput::stick((way + Vec2(way.y, -way.x) * std::sin(time)).normalized(), way, false);
}

TEST_F(LinkTest, the_own_tank_is_hardly_ever_corrected) {
  const Scene scenes[] = {
      {"driving alone", {"laser", "heavy"}, {{8, 30}, {56, 34}}, {wander, stand}, 60},
      {"pushing", {"heavy", "laser"}, {{8, 24}, {8, 30}}, {push, stand}, 4.5},
      {"head on", {"heavy", "laser"}, {{8, 24}, {8, 30}}, {push, push}, 4.5},
      {"brawling", {"heavy", "acid"}, {{8, 24}, {8, 30}}, {ram, ram}, 60},
  };
  const LinkKind links[] = {{0.05, 0}, {0.2, 0.05}};
  std::printf("\n%-14s%11s%6s%9s%9s%13s%10s\n", "", "round trip", "loss", "driven", "pushed",
              "corrections", "farthest");
  for (const Scene& scene : scenes) {
    for (const LinkKind link : links) {
      const auto field = map_with_spawns(scene.from[0], scene.from[1]);
      Player players[] = {{"ann", field, link, 11, scene.drivers[0]},
                          {"bob", field, link, 21, scene.drivers[1]}};
      DuelHost host({.send =
                         [&](const std::string& id, const View<>& message) {
                           Player& player = players[id == players[0].id ? 0 : 1];
                           player.down.send(message, message.view("t") != "duel_state");
                           return true;
                         },
                     .name_of = [](const std::string& id) { return id; }},
                    field);
      for (int side = 0; side < 2; ++side) host.set_tank(players[side].id, scene.kinds[side]);
      host.start(players[0].id, players[1].id);

      const double fps = 60;
      for (int frame = 0; frame < (4 + scene.seconds) * fps; ++frame) {
        time.advance(1 / fps);
        for (Player& player : players) {
          player.down.deliver([&](const View<>& message) { player.receive(message); });
          player.frame(1 / fps);
          player.up.deliver([&](const View<>& message) { host.on_message(player.id, message); });
        }
        host.process(1 / fps);
      }
      for (int side = 0; side < 2; ++side) {
        const Player& player = players[side];
        const DuelSnapshot::Tank& last = player.last_state().tanks[side];
        std::printf("%-14s%8.0f ms%5.0f%%%9.1f%9.2f%13d%10.3f\n", side ? "" : scene.name,
                    link.round_trip * 1000, link.loss * 100, player.driven,
                    player.last_state().shoved[side].length(), player.corrections, player.farthest);
        EXPECT_LT(player.sum, 0.01 * std::max(player.driven, 10.0)) << scene.name;
        if (scene.seconds < 10) EXPECT_LT(player.tank().pos.distance(last.pos), 0.02) << scene.name;
      }
    }
  }
}

TEST_F(LinkTest, a_link_that_is_cut_for_a_while_throws_nobody_back) {
  constexpr double FRAME = 1.0 / 60, CUT = 3.8;  // seconds; the tank has just begun to drive
  const auto ahead = [](const DuelTankState&, Vec2, double) {
    return DuelInput::stick({0, 1}, {}, false);
  };
  const auto field = map_with_spawns({31.5, 6.5}, {8, 43});  // free ground for 50 cells
  // The link itself, or the program that is held.
  for (const auto& [away, asleep] : {std::pair(1.0, false),
                                     {2.0, false},
                                     {5.0, false},
                                     {1.0, true},
                                     {2.0, true},
                                     {12.0, true}}) {
    for (const LinkKind link : {LinkKind{0.05, 0}, LinkKind{0.2, 0.05}, LinkKind{0.6, 0.05}}) {
      Player player("ann", field, link, 11, ahead);
      DuelHost host({.send =
                         [&](const std::string& id, const View<>& message) {
                           if (id != player.id) return true;
                           player.down.send(message, message.view("t") != "duel_state");
                           return true;
                         },
                     .name_of = [](const std::string& id) { return id; }},
                    field);
      host.set_tank(player.id, "laser");
      host.start(player.id, "bot_1");
      for (double now = 0; now < CUT + away + 2; now += FRAME) {
        const bool gone = now > CUT && now < CUT + away;
        player.up.cut = player.down.cut = gone && !asleep;
        time.advance(FRAME);
        if (!gone || !asleep) {
          player.down.deliver([&](const View<>& message) { player.receive(message); });
          player.frame(FRAME);
        }
        player.up.deliver([&](const View<>& message) { host.on_message(player.id, message); });
        host.process(FRAME);
      }
      EXPECT_GT(player.driven, 10);
      EXPECT_LT(player.farthest, 0.25)
          << away << " s, round trip " << link.round_trip << (asleep ? ", asleep" : "");
      EXPECT_EQ(user_files().read("duel_desync.log").value_or(""), "");
    }
  }
}

}  // namespace
}  // namespace kelbrin
