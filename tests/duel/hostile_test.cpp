// Modules with absurd numbers and messages full of nonsense: the fight goes on, nothing hangs or
// breaks.
#include <cmath>

#include "core/clock.h"
#include "duel/duel_host.h"
#include "duel/duel_snapshot.h"
#include "duel_fixture.h"
#include "spoiler.h"

namespace kelbrin {
namespace {

class HostileTest : public DuelTest {
 protected:
  // Every number of a module becomes the same one.
  static Value with_numbers(const Value& value, double number) {
    if (value.is_number()) return number;
    if (value.is_list()) {
      List result;
      for (const Value& entry : value.list()) result.add(with_numbers(entry, number));
      return result;
    }
    if (!value.is_dict()) return value;
    Dict result;
    const View<> source = value.dict();
    for (const auto& [key, entry] : source) result.set(key, with_numbers(entry, number));
    return result;
  }
  Spoiler spoiler{77};
};

TEST_F(HostileTest, absurd_tanks_still_fight) {
  for (const double number : {0.0, -1.0, 1e-300, 1e300, 3e9, std::nan("")}) {
    Dict downloaded;
    for (const char* path : {"units/tanks/heavy", "units/tanks/laser", "units/tanks/flame",
                             "elements/fire", "effects/burn"}) {
      Dict data = *parse_json_dict(*packaged_files().read(std::string(path) + "/module.json"));
      for (const char* member : {"stats", "weapons", "levels", "rules"}) {
        if (data.has(member)) data.set(member, with_numbers(data[member], number));
      }
      // What the checks ask for stays.
      if (data.has("stats")) data.own_dict("stats").set("hp", 100);
      if (data.has("rules")) data.own_dict("rules").set("time", 1);
      if (std::string(path) == "elements/fire") {
        List levels = data.own_list("levels");
        for (size_t i = 0; i < levels.size(); ++i) levels.own_dict(i).set("time", 1);
      }
      const std::string key =
          std::string(path).starts_with("units/") ? std::string(path).substr(6) : path;
      EXPECT_FALSE(user_files().write("modules/" + key + "/module.json", to_json(data)));
      downloaded.set(key, "x");
    }
    EXPECT_FALSE(
        user_files().write("modules/state.json", to_json(Dict{{"downloaded", downloaded}})));
    Modules::rescan();
    ASSERT_EQ(Tanks::kinds().size(), 4u) << number;
    const auto absurd = DuelBalance::tables();
    for (const char* kind : {"heavy", "laser", "flame"}) {
      DuelSim sim(map, absurd, {kind, "heavy"}, 1);
      place(sim, 0, {8, 24}, PI / 2);
      place(sim, 1, {8, 28}, PI / 2);
      DuelBot bot(*absurd, -1, 1);
      for (int i = 0; i < 200; ++i) {
        sim.tanks[0].star = 1 + i / 40;
        const DuelInput input = bot.think(sim, 1, STEP);
        sim.step(STEP, {DuelInput::keys(1, 1, {0, 1}, true), input});
      }
      EXPECT_TRUE(std::isfinite(sim.tanks[0].pos.x + sim.tanks[1].pos.y)) << kind << number;
      EXPECT_TRUE(std::isfinite(sim.tanks[0].heading + sim.tanks[1].turret)) << kind << number;
      EXPECT_LT(sim.shells.size() + sim.puffs.size() + sim.beams.size(), 100000u);
    }
  }
  EXPECT_FALSE(user_files().remove_tree("modules"));
  Modules::rescan();
}

TEST_F(HostileTest, nonsense_in_messages_ends_no_match) {
  ManualClock time;
  const ClockInUse in_use(time);
  View<> state;
  DuelHost host({.send =
                     [&](const std::string&, const View<>& message) {
                       if (message.view("t") == "duel_state") state = message.dict("state");
                       return true;
                     },
                 .name_of = [](const std::string& id) { return id; }});
  host.start("ann", "bob");
  for (const char* id : {"ann", "bob"}) host.on_message(id, {{"t", "duel_ready"}});
  const View<> input{{"t", "duel_input"}, {"n", 7},         {"p", List{9, 40}}, {"h", 1},
                     {"tu", 2},           {"f", true},      {"fc", 3},          {"l", 0.1},
                     {"pg", 9},           {"s", List{0, 0}}};
  const char* others[] = {"duel_call", "duel_answer", "duel_note", "duel_again", "duel_ready"};
  for (int i = 0; i < 20000; ++i) {
    Dict message = spoiler.spoiled(input, 6).dict().copy();
    message.set(
        "t", i % 5 ? Value("duel_input") : Value(others[spoiler.random.below(std::size(others))]));
    for (const char* key : {"to", "from", "yes", "text", "tank"})
      message.set(key, spoiler.nonsense());
    host.on_message(i % 2 ? "ann" : "bob", message);
    if (i % 8 == 0) {
      time.advance(STEP);
      host.process(STEP);
    }
    if (!host.in_match("ann")) host.start("ann", "bob");  // somebody was shot
    // The client reads what it gets as warily.
    if (const auto read = DuelSnapshot::read(spoiler.spoiled(state, 20).dict(), *tables)) {
      DuelSim copy = fight("heavy", "laser");
      copy.apply_stages(read->stages);
    }
  }
  EXPECT_TRUE(host.in_match("ann"));
  for (const Value& row : state.list("tanks")) {
    EXPECT_TRUE(map->grid->fits({row.list()[0].num(), row.list()[1].num()}, 0.6));
  }
}

}  // namespace
}  // namespace kelbrin
