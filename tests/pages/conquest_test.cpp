// The campaign and the replay of its fights.
#include "engine/layer.h"
#include "game/rules/army_rules.h"
#include "game/rules/battle.h"
#include "game/rules/conquest_rules.h"
#include "kit/ui_kit.h"
#include "page_test.h"
#include "pages/battle_view.h"

namespace kelbrin {
namespace {

class ConquestTest : public PageTest {
 protected:
  void SetUp() override {
    PageTest::SetUp();
    Features::reveal_all(true);
    set_stage(14);
    state.set("squad", List());
  }
  void set_stage(int64_t stage) {
    state.set("conquest", Dict{{"stage", stage}, {"loot_since", state.num("clock") - 5 * 3600}});
  }
  BattleView* replay() {
    const auto views = window->all_below<BattleView>();
    return views.empty() ? nullptr : views.front();
  }
  void play(double seconds) { frames(static_cast<int>(seconds * 60)); }
};

TEST_F(ConquestTest, pictures) {
  save("conquest", "screen.conquest");
  save("conquest_replay", "screen.conquest", {}, [this] {
    press_control(window->find<Button>("fight"));
    play(0.3);
  });
  save("conquest_result", "screen.conquest", {}, [this] {
    press_control(window->find<Button>("fight"));
    play(12);
  });
  set_stage(1);
  state.set("troops", Dict());
  save("conquest_first", "screen.conquest");
}

TEST_F(ConquestTest, fight_is_replayed_before_the_page_goes_on) {
  open("screen.conquest");
  EXPECT_TRUE(reads("Stage 14: raiders"));
  press("Fight!");
  ASSERT_TRUE(replay());
  EXPECT_EQ(ConquestRules::stage(game().core), 15);
  EXPECT_TRUE(reads("Stage 14 · round 1 / "));
  EXPECT_TRUE(reads("Stage 14: raiders"));
  press("Skip");
  EXPECT_TRUE(reads("VICTORY"));
  EXPECT_TRUE(reads("Practice battle: troops are back in the ranks"));
  frames(30);
  press("Next");
  EXPECT_FALSE(replay());
  EXPECT_TRUE(reads("Stage 15: raiders"));

  press("Fight!");
  EXPECT_TRUE(window->page()->go_back()) << "closes the replay only";
  EXPECT_FALSE(window->page()->go_back());
}

// More power than the enemy is not enough: it also matters who meets whom.
TEST_F(ConquestTest, green_means_that_the_squad_wins) {
  state.set("troops", Dict{{"inf_4", 2000}, {"tank_3", 50}});
  int stronger_and_lost = 0;
  for (int64_t stage = 1; stage <= 60; ++stage) {
    set_stage(stage);
    open("screen.conquest");
    const int64_t ours =
        Battle::army_power(ArmyRules::best_army(game().core, ArmyRules::march_limit(game().core)));
    std::optional<Color> color;
    for (const Label* label : window->all_below<Label>()) {
      if (label->text().shown() == Chrome::grouped_number(ours))
        color = label->look_color("font_color");
    }
    ASSERT_TRUE(color);
    ASSERT_TRUE(game().act("conquest_fight"));
    const bool won = ConquestRules::stage(game().core) > stage;
    EXPECT_EQ(*color == UiKit::OK, won) << stage;
    stronger_and_lost += !won && ours >= ConquestRules::enemy_power(stage);
  }
  EXPECT_GT(stronger_and_lost, 0);
}

TEST_F(ConquestTest, trophies_are_collected) {
  open("screen.conquest");
  EXPECT_TRUE(reads("Trophies: 5.0 of 12 h"));
  press("Collect trophies");
  EXPECT_TRUE(reads("Trophies: 0.0 of 12 h"));
  EXPECT_TRUE(button("Collect trophies")->disabled());
}

TEST_F(ConquestTest, nobody_fights_without_troops) {
  state.set("troops", Dict());
  open("screen.conquest");
  EXPECT_TRUE(button("Fight!")->disabled());
  EXPECT_TRUE(reads("No troops: train soldiers in the barracks."));
}

TEST(ReplayArmyTest, figures_thin_out_but_stand_to_the_last_soldier) {
  ReplayArmy army(Dict{{"inf_1", 100}, {"inf_2", 50}, {"tank_1", 10}}, false);
  const auto figures = [&] {
    std::vector<int> all;
    for (const ReplayArmy::Unit& unit : army.units()) all.push_back(unit.figures());
    return all;
  };
  EXPECT_EQ(figures(), (std::vector{5, 5, 5}));
  const Vec2 view{720, 1560};
  EXPECT_EQ(army.front(view).size(), 10u);
  EXPECT_NE(army.place(view, army.units()[0], 0), army.place(view, army.units()[1], 0));
  army.show(Dict{{"inf_1", 1}, {"tank_1", 5}}, 1);
  EXPECT_EQ(figures(), (std::vector{1, 0, 3}));
  EXPECT_EQ(army.front(view), std::vector{army.place(view, army.units()[0], 0)});
  army.show(Dict{{"tank_1", 5}}, 1);
  EXPECT_EQ(army.front(view).size(), 3u) << "the next line is in front now";
}

}  // namespace
}  // namespace kelbrin
