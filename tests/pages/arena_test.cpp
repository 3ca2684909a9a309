// The arena's ranking, the search for an opponent, and the choice of the tank.
#include "content/tanks.h"
#include "core/command_line.h"
#include "engine/scenes.h"
#include "game/rules/arena_rules.h"
#include "kit/lists.h"
#include "online_page_test.h"
#include "pages/arena_page.h"

namespace kelbrin {
namespace {

class ArenaTest : public PageTest {
 protected:
  void TearDown() override {
    set_command_line({});
    PageTest::TearDown();
  }
  // With the invented ranking of debug builds.
  void go_online() {
    set_command_line(CommandLine({"--arena-demo"}));
    scenes().add("screens/arena", {[] { return std::make_unique<ArenaPage>(true); }});
  }
  void tell(const View<>& news) {
    Dict arena = net().duels.arena.copy();
    arena.merge(news);
    net().duels.arena = arena;
    net().duels.arena_changed.raise();
    frames();
  }
  Button* tank(size_t number) {
    return window->all_below<TabStrip>().at(0)->all_below<Button>().at(number);
  }
};

TEST_F(ArenaTest, pictures) {
  save("arena_offline", "screen.arena");
  go_online();
  save("arena", "screen.arena");
}

TEST_F(ArenaTest, closed_without_a_server) {
  open("screen.arena");
  EXPECT_TRUE(reads("The arena works only online."));
  EXPECT_TRUE(reads("The arena is closed while the connection is lost."));
  EXPECT_TRUE(reads("—"));
  ASSERT_TRUE(button("Battle: " + ArenaRules::bot_name(1)));
  EXPECT_TRUE(button("Battle: " + ArenaRules::bot_name(1))->disabled());
}

TEST_F(ArenaTest, searches_and_cancels) {
  go_online();
  open("screen.arena");
  EXPECT_TRUE(reads("General Wolf"));
  tell({{"ladder", false}, {"tries", 3}});
  press("Challenge (3/5)");
  EXPECT_EQ(notice, "Connection lost: you can only look around for now");
  net().duels.arena_waiting = true;
  tell({});
  EXPECT_TRUE(reads("Finding an opponent…"));
  EXPECT_TRUE(button("Cancel search"));
  net().duels.arena_waiting = false;
  tell({{"tries", 0}});
  EXPECT_TRUE(button("Challenge (0/5)")->disabled());
  EXPECT_TRUE(reads("No challenges left today — new ones tomorrow."));

  tell({{"rows", List{}}});
  EXPECT_TRUE(reads("No generals in the ranking yet — be the first."));
  net().duels.arena = Dict();
  tell({});
  EXPECT_EQ(window->all_below<LoadingRows>().size(), 1);
  EXPECT_FALSE(button("Battle: " + ArenaRules::bot_name(1))->disabled());
}

class ServedArena : public OnlinePageTest {};

TEST_F(ServedArena, pictures) {
  save("arena_loading", "screen.arena", {}, [] {
    net().duels.arena = Dict();
    net().duels.arena_changed.raise();
  });
  save("arena_nobody", "screen.arena", {}, [] {
    net().duels.arena = Dict{{"rows", List()}, {"ladder", false}, {"tries", 4}};
    net().duels.arena_waiting = true;
    net().duels.arena_changed.raise();
  });
}

TEST_F(ServedArena, shows_the_ranking_of_the_server) {
  show("screen.arena");
  EXPECT_EQ(window->all_below<LoadingRows>().size(), 1);
  ASSERT_TRUE(run([this] { return reads("Kestrel (you)"); }));
  EXPECT_TRUE(reads("Boar"));
  EXPECT_TRUE(window->all_below<LoadingRows>().empty());
  EXPECT_FALSE(button("Battle: " + ArenaRules::bot_name(1))->disabled());
  const std::string other_tank = Tanks::kinds().at(1).id;
  ASSERT_NE(net().duels.arena_tank(), other_tank);
  press_control(window->all_below<TabStrip>().at(0)->all_below<Button>().at(1));
  EXPECT_EQ(net().duels.arena_tank(), other_tank) << "on its way";
  ASSERT_TRUE(run([] { return game().asked("arena_tank").empty(); }));
  EXPECT_EQ(net().duels.arena_tank(), other_tank);

  const auto own_rows = [this] {
    return std::ranges::count_if(window->all_below<Label>(), [](const Label* label) {
      return label->seen() && label->text().shown() == "Kestrel (you)";
    });
  };
  EXPECT_EQ(own_rows(), 2) << "in the ranking, and below it, always in view";
  Edit<Wire::ArenaTop> alone = net().duels.arena.copy();
  alone.set("rows", List{alone["me"]});
  net().duels.arena = alone;
  net().duels.arena_changed.raise();
  frames();
  EXPECT_EQ(own_rows(), 1) << "alone";
}

TEST_F(ArenaTest, takes_the_tapped_tank_and_no_other) {
  state.own_dict("profile").set("arena_tank", Tanks::kinds().at(2).id);
  int told = 0;
  open("screen.arena");
  game().changed.connect(*window,
                         [&](const std::string& topic) { told += topic == ChangeTopic::PROFILE; });
  EXPECT_EQ(net().duels.arena_tank(), Tanks::kinds()[2].id) << "opening the page changes nothing";
  press_control(tank(2));
  EXPECT_EQ(told, 0);
  press_control(tank(1));
  EXPECT_EQ(told, 1);
  EXPECT_EQ(game().profile().text("arena_tank"), Tanks::kinds()[1].id);
  EXPECT_TRUE(reads(std::string(Tanks::kinds()[1].name.shown())));
}

}  // namespace
}  // namespace kelbrin
