// What a match host may tell the duel's screen, and what the screen makes of it.
#include "battle_screen.h"
#include "duel/duel_balance.h"
#include "duel/duel_bot.h"
#include "duel/duel_host.h"
#include "duel/world3d_objects.h"
#include "shell/game_shell.h"
#include "spoiler.h"

namespace kelbrin {
namespace {

// Two bots fight; the screen is told of it as by a server.
class HostedFight : public Battle {
 protected:
  void begin(int side) {
    if (!app) open(390, 180);
    host = std::make_unique<DuelSim>(DuelMap::named("isles"), DuelBalance::tables(),
                                     std::array<std::string, 2>{"heavy", "flame"}, 5);
    for (const int whose : {0, 1}) bots[whose].emplace(host->tables(), -1, 1 + whose);
    number = 0;
    net().duels.on_message({{"t", "duel_start"},
                            {"match", ++match},
                            {"side", side},
                            {"map", "isles"},
                            {"grid", host->grid().sign()},
                            {"foe", Dict{{"id", foe}, {"name", "General Ivar"}}},
                            {"ranked", ranked},
                            {"tanks", List{"heavy", "flame"}},
                            {"state", host->snapshot()}});
    if (!left_early) return show({}, false);
    net().duels.on_message({{"t", "duel_end"}, {"winner", side}, {"why", "left"}});
    show({}, false);
  }
  Dict step() {
    constexpr double STEP = 0.05;
    std::array<DuelInput, 2> inputs;
    for (const int side : {0, 1}) inputs[side] = bots[side]->think(*host, side, STEP);
    host->step(STEP, inputs);
    return report();
  }
  Dict report() {
    Dict state = host->snapshot();
    state.set("n", ++number);
    state.set("e0", number * 100);
    state.set("ack", List{0, 0});
    state.set("ping", List{42, 68});
    return state;
  }
  std::unique_ptr<DuelSim> host;
  std::array<std::optional<DuelBot>, 2> bots;
  int64_t match = 0, number = 0;
  std::string foe = "ivar";
  bool ranked = false;
  bool left_early = false;  // the foe leaves while the clouds are closed
};

TEST_F(HostedFight, only_fights_of_the_arena_lead_back_to_it) {
  const struct {
    const char* foe;
    bool ranked, from_arena;
  } fights[] = {{"ivar", true, true},
                {"ivar", false, false},
                {"bot_a7", true, true},
                {"bot_a7", false, true},   // the numbers were tuned
                {"bot_7", false, false}};  // a neighbour on the world map
  for (const auto& fight : fights) {
    foe = fight.foe;
    ranked = fight.ranked;
    begin(0);
    duel->hud().surrendered.raise();
    EXPECT_EQ(std::exchange(GameShell::start_page, {}),
              fight.from_arena ? PageName("screen.arena") : PageName())
        << foe << ' ' << ranked;
  }
}

TEST_F(HostedFight, a_foe_who_leaves_before_the_field_is_seen_has_lost) {
  left_early = true;
  begin(1);
  pass(0.1);
  EXPECT_TRUE(duel->over());
  EXPECT_TRUE(duel->hud().end()->visible());
}

TEST_F(HostedFight, what_is_tuned_meanwhile_holds_at_once_against_a_target_alone) {
  for (const bool hosted : {true, false}) {
    hosted ? begin(0) : show({});
    const DuelSim& sim = duel->sim();
    duel->sim().tanks[1].hp = sim.max_hp(sim.tanks[1]) / 2;
    const int most = sim.max_hp(sim.tanks[1]), hp = sim.tanks[1].hp;
    DuelBalance::set_value("tanks", sim.kind_of(sim.tanks[1]).id, "hp", 2 * most);
    play(0.1);
    EXPECT_EQ(sim.max_hp(sim.tanks[1]), hosted ? most : 2 * most);
    EXPECT_EQ(sim.tanks[1].hp, hosted ? hp : 2 * hp);
    DuelBalance::apply({});
    play(0.1);
    EXPECT_EQ(sim.max_hp(sim.tanks[1]), most);
    EXPECT_EQ(sim.tanks[1].hp, hp);
  }
}

TEST_F(HostedFight, snapshots_of_any_shape_are_survived) {
  Spoiler spoiler(3);
  for (const int side : {0, 1}) {
    begin(side);
    for (int i = 0; i < 250; ++i) {
      if (host->winner >= 0) begin(side);
      const View<> state = step();
      // The host's numbers are believed, so a wild one may stay; the next good one mends it.
      net().duels.duel_state(spoiler.spoiled(state, 12).dict());
      if (i % 5 == 0) net().duels.duel_state(Dict());
      if (i % 50 == 0) {
        app->frame(0.05);
      } else {
        app->tree().frame(0.05);
      }
      ASSERT_TRUE(std::isfinite(duel->own().pos.x + duel->own().heading)) << i;
      ASSERT_TRUE(std::isfinite(duel->foe_as_seen().pos.x)) << i;
    }
    // After all that it shows what is so.
    for (int i = 0; i < 60; ++i) {
      net().duels.duel_state(step());
      app->tree().frame(0.05);
    }
    EXPECT_LT(duel->foe_as_seen().pos.distance(host->tanks[1 - side].pos), 1);
    EXPECT_EQ(duel->foe().hp, host->tanks[1 - side].hp);
  }
}

// Whoever comes back is told how things are, not how they came to be so.
TEST_F(HostedFight, ruins_have_their_craters_also_for_latecomers) {
  begin(1);
  int ruins = 0;
  for (size_t i = 0; i < host->buildings.size() && ruins < 3; ++i) {
    const World3dObjects::Template& kind = World3dObjects::of(host->map().placed[i].id);
    if (kind.crater <= 0 || !host->buildings[i].destructible()) continue;
    host->set_stage(int(i), int(kind.stages.size()));
    ++ruins;
  }
  ASSERT_GT(ruins, 0);
  for (int i = 0; i < 3; ++i) {
    Dict state = step();
    state.set("ev", List());
    net().duels.duel_state(state);
    pass(0.05);
    EXPECT_EQ(duel->fx().marks().craters(), size_t(ruins));
  }
}

// The own gun does not wait for the host, whose account of the shot then adds nothing.
TEST_F(HostedFight, an_own_shot_is_seen_at_once_and_only_once) {
  begin(0);
  const auto tell_of_shot = [this] {
    Dict state = step();
    state.set("ev", List{List{"shot", 29, 27, 0, 2}});
    net().duels.duel_state(state);
  };
  duel->ask_shot();
  pass(0.06);
  EXPECT_EQ(duel->fx().bursts(), 1u);
  tell_of_shot();
  EXPECT_EQ(duel->fx().bursts(), 1u);
  tell_of_shot();
  EXPECT_EQ(duel->fx().bursts(), 2u) << "another one, of which this device knew nothing";
}

// The host hears of a shot late, and tells of it later still. Meanwhile the shell is on its way,
// and the host's account takes over without a jump.
TEST_F(HostedFight, an_own_shell_leaves_the_gun_at_once) {
  constexpr double FRAME = 1.0 / 60, TRIP = 0.25;  // seconds
  begin(0);
  net().duels.duel_state(step());
  const DuelTables& tables = duel->sim().tables();
  const double speed = tables.weapon(duel->own().kind, 1).speed;
  const Vec2 way = Vec2::from_angle(duel->own().turret);
  const Vec2 muzzle = duel->own().pos + way * tables.shot.muzzle;
  const auto& shells = duel->fx().shells.all();
  duel->ask_shot();
  while (shells.empty()) app->tree().frame(FRAME);
  Vec2 last = muzzle;
  for (double age = FRAME; age < 4 * TRIP; age += FRAME) {
    ASSERT_EQ(shells.size(), 1u) << age;
    const Vec2 flown = shells[0].at - muzzle;
    EXPECT_LT(std::abs(flown.x * way.y - flown.y * way.x), 0.05) << "beside the gun's line";
    EXPECT_NEAR(shells[0].at.distance(last), speed * FRAME, 0.6 * speed * FRAME) << age;
    last = shells[0].at;
    if (age > TRIP && int(age / FRAME) % 3 == 0) {
      host->shells = {{.pos = muzzle + way * (speed * (age - TRIP)), .dir = way, .weapon = 0}};
      const View<> told = host->snapshot();
      Dict state = step();
      state.set("shells", told["shells"]);
      state.set("ev", List());
      net().duels.duel_state(state);
    }
    app->tree().frame(FRAME);
  }
  EXPECT_LT(last.distance(muzzle + way * (speed * 3 * TRIP)), 0.5) << "where the host says";
}

// Though his inputs do not keep step with the host, which knows none, one or two new ones with each
// snapshot, and one snapshot of five is lost. Bots drive with the host.
TEST_F(HostedFight, a_foe_who_drives_evenly_is_seen_to_do_so) {
  constexpr double SPEED = 3;                                        // cells a second
  constexpr double STEP = 1 / DuelHost::TICK, SETTLED = 2, END = 6;  // seconds
  for (const double pictures : {14, 35, 60}) {
    for (const bool bot : {true, false}) {
      SCOPED_TRACE(testing::Message() << pictures << " a second, " << (bot ? "a bot" : "a player"));
      begin(0);
      const auto* foe = duel->field().units().children()[1]->as<DuelTankView>();
      const double frame = 1 / pictures;
      double least = 100, most = 0, behind = 0;
      for (double now = frame; now < END; now += frame) {
        while (number < std::floor(now / STEP)) {
          const double sent = std::floor(double(number + 1) * STEP / frame) * frame;
          const double input = std::floor(sent / STEP);
          host->tanks[1].pos = {20 + SPEED * STEP * (bot ? double(number + 1) : input), 20};
          Dict state = report();
          if (!bot) state.set("ack", List{0, input});
          if (number % 5 != 0) net().duels.duel_state(state);
        }
        const Vec2 before = foe->at();
        app->tree().frame(frame);
        if (now < SETTLED) continue;
        const double way = (foe->at().x - before.x) / frame;
        least = std::min(least, way);
        most = std::max(most, way);
        behind += (now - (foe->at().x - 20) / SPEED) * frame / (END - SETTLED);
      }
      EXPECT_GT(least, 0.9 * SPEED);
      EXPECT_LT(most, 1.1 * SPEED);
      // Hits count where the foe was seen, as the host is told how late that is. A picture is seen
      // until the next one, and a player's pose has waited to be sent.
      const double told = 1.0 / 12 + 0.5 * STEP + (bot ? 0 : 0.5 * DuelPrediction::SEND_EVERY);
      EXPECT_NEAR(behind + 0.5 * frame, told, 0.035);
    }
  }
}

TEST_F(HostedFight, a_link_that_has_gone_quiet_holds_the_tank) {
  begin(0);
  const auto driven = [this](double seconds) {
    const Vec2 before = duel->own().pos;
    pass(seconds);
    return duel->own().pos.distance(before);
  };
  const auto hear = [this] {
    Dict state = step();
    state.set("shells", List());
    net().duels.duel_state(state);
  };
  duel->controls()->probe_drive({0, -1});
  hear();
  EXPECT_GT(driven(1), 0.5);
  pass(0.7);
  EXPECT_EQ(driven(1), 0);
  EXPECT_EQ(duel->hud().bar()->me.ping, -1);
  play(0.01);
  app->resize(1560, 720);
  play(0.01);
  save("duel_quiet_link");
  hear();
  EXPECT_GT(driven(0.5), 0.1);
  // A fight that the host has stopped says nothing either, and tells whom it waits for.
  net().duels.on_message({{"t", "duel_wait"}, {"match", match}, {"side", 1}, {"left", 12}});
  pass(3);
  net().duels.on_message({{"t", "duel_wait"}, {"match", match}, {"side", -1}, {"left", 0}});
  hear();
  EXPECT_GT(driven(0.5), 0.1);
}

// Which numbers its matches from the first again.
TEST_F(HostedFight, a_duel_on_a_server_that_was_started_anew_is_seen) {
  for (const double x : {20, 30}) {
    match = 0;
    begin(0);
    host->tanks[1].pos.x = x;
    net().duels.on_message({{"t", "duel_state"}, {"match", match}, {"state", report()}});
    EXPECT_EQ(duel->foe().pos.x, x);
    std::exchange(duel, nullptr)->free();
  }
}

// It stands still while nothing is heard, however short that is.
TEST_F(HostedFight, after_a_lost_link_the_clock_is_the_hosts_again) {
  for (const double lost : {1.0, 1.8, 5.0}) {
    begin(0);
    const auto fight = [&](double seconds, bool heard) {
      for (double t = 0; t < seconds; t += 0.05) {
        host->step(0.05, {});
        if (heard) net().duels.duel_state(report());
        pass(0.05);
      }
    };
    fight(1, true);
    fight(lost, false);
    fight(2, true);
    EXPECT_NEAR(duel->hud().bar()->seconds, host->time, 0.1) << lost;

    // A program that stood still reads first what came meanwhile.
    for (double t = 0; t < lost; t += 0.05) {
      host->step(0.05, {});
      net().duels.duel_state(report());
    }
    app->tree().frame(lost);
    EXPECT_NEAR(duel->hud().bar()->seconds, host->time, 0.5) << lost;
  }
}

TEST_F(HostedFight, the_clock_stops_at_the_time_that_the_result_tells) {
  begin(0);
  net().duels.duel_state(report());
  pass(0.1);
  net().duels.on_message(
      {{"t", "duel_end"}, {"winner", 0}, {"why", "left"}, {"time", host->time + 1}});
  pass(0.1);
  EXPECT_EQ(duel->hud().bar()->seconds, host->time + 1);
}

TEST_F(HostedFight, the_end_tells_what_it_meant_and_whether_there_may_be_another_fight) {
  const struct {
    const char* why;
    bool won, rated, again;  // as the host tells it
    std::vector<std::string_view> read, buttons;
  } ends[] = {
      {"hp",
       false,
       true,
       false,
       {"Defeat", "Your tank was destroyed.", "Battle time 0:09 · Arena: −12 ★"},
       {"Retreat"}},
      {"left",
       true,
       false,
       true,
       {"Victory!", "The opponent left the battle.", "Battle time 0:09", "Opponent left the arena"},
       {"Retreat", "(Again)"}},
      {"noshow",
       true,
       true,
       false,
       {"Battle cancelled", "The opponent didn't connect.", "Opponent left the arena"},
       {"Retreat"}}};
  for (const auto& end : ends) {
    SCOPED_TRACE(end.why);
    ranked = end.rated;
    begin(0);
    net().duels.on_message({{"t", "duel_end"},
                            {"winner", end.won ? 0 : 1},
                            {"why", end.why},
                            {"time", 9},
                            {"arena", end.won ? 0 : -12},
                            {"again", end.again}});
    pass(8);
    std::vector<std::string_view> read;
    std::vector<std::string> buttons;
    for (const Label* label : duel->hud().end()->all_below<Label>()) {
      if (label->seen()) read.push_back(label->text().shown());
    }
    for (const Button* button : duel->hud().end()->all_below<Button>()) {
      const std::string text(button->text().shown());
      if (button->seen()) buttons.push_back(button->disabled() ? "(" + text + ")" : text);
    }
    EXPECT_EQ(read, end.read);
    EXPECT_TRUE(std::ranges::equal(buttons, end.buttons)) << buttons.back();
  }
}

// The same moment from both sides: the field is turned, so that both players drive up.
TEST_F(HostedFight, each_side_sees_itself_below) {
  for (const int side : {0, 1}) {
    begin(side);
    app->resize(1560, 720);
    for (int i = 0; i < 20; ++i) {
      host->tanks[side].pos = {29, 27.6};
      host->tanks[1 - side].pos = {21.8, 28};
      Dict state = step();
      state.remove("ack");  // the screen comes to where the host has put it
      net().duels.duel_state(state);
      pass(0.05);
    }
    play(0.01);
    save("duel_side_" + std::to_string(side));
  }
  net().duels.on_message({{"t", "duel_wait"}, {"match", match}, {"side", 0}, {"left", 12}});
  duel->hud().dazzle(1);
  pass(0.8);
  play(0.01);
  save("duel_foe_away");
}

}  // namespace
}  // namespace kelbrin
