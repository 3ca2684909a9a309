// Heroes: their cards, the lineup, recruiting.
#include "game/catalogue/heroes.h"

#include "game/rules/hero_rules.h"
#include "page_test.h"
#include "pages/hero_lineup.h"

namespace kelbrin {
namespace {

class HeroesTest : public PageTest {
 protected:
  void SetUp() override {
    PageTest::SetUp();
    Features::reveal_all(true);
    state.set("heroes", Dict());
    state.set("squad", List());
    state.own_dict("slots").own_dict("recruit").set("level", 5);
    for (size_t i = 0; i < 5; ++i) own(i, 10 + static_cast<int64_t>(i), 1 + i % 2);
  }
  static std::string id(size_t number) { return std::string(Heroes::DEFS.at(number).id); }
  static std::string name(size_t number) { return tr(Heroes::DEFS.at(number).name); }
  void own(size_t number, int64_t level, int64_t stars) {
    state.own_dict("heroes").set(id(number), Dict{{"level", level}, {"xp", 100}, {"stars", stars}});
  }
  void set_items(const View<>& items) {
    for (const auto& [item, count] : items) state.own_dict("items").set(item, count);
  }
  void choose(const std::string& text) {
    for (Label* one : window->all_below<Label>()) {
      if (one->seen() && one->text().shown() == text && one->above<Button>()) {
        return press_control(one->above<Button>());
      }
    }
    FAIL() << text;
  }
};

TEST_F(HeroesTest, pictures) {
  set_items({{"xp_100", 12}, {"xp_1k", 5}, {"recruit_token", 3}});
  save("heroes", "screen.heroes");
  save("heroes_lineup_empty", "screen.heroes", {{"tab", "squad"}});
  state.set("squad", List{id(0), id(2)});
  save("heroes_lineup", "screen.heroes", {{"tab", "squad"}});
  save("heroes_recruit", "screen.heroes", {{"tab", "recruit"}});
  state.own_dict("res").set("diamonds", 100000);
  save("heroes_recruited", "screen.heroes", {{"tab", "recruit"}}, [this] {
    for (Button* one : window->all_below<Button>()) {
      if (one->seen() && one->text().shown().starts_with("×10")) return press_control(one);
    }
  });
}

TEST_F(HeroesTest, pictures_of_inner_views) {
  save("hero", "screen.heroes", {}, [this] { choose(name(1)); });
  save("hero_missing", "screen.heroes", {}, [this] { choose(name(9)); });
  save("heroes_pick", "screen.heroes", {{"tab", "squad"}}, [this] { press("+"); });
}

TEST_F(HeroesTest, card_trains_and_lines_up) {
  set_items({{"xp_100", 1}});
  state.set("squad", List{id(0), id(2), id(3)});
  open("screen.heroes");
  choose(name(1));
  press("100 ×1");
  EXPECT_EQ(game().core.item_count("xp_100"), 0);
  EXPECT_TRUE(button("100 ×0")->disabled());
  press("Add to lineup");
  EXPECT_EQ(notice, "Lineup already has three: remove one");
  EXPECT_EQ(HeroRules::squad(game().core).size(), 3);
  EXPECT_TRUE(window->page()->go_back()) << "to the roster";
  frames();
  choose(name(0));
  press("Remove from lineup");
  EXPECT_FALSE(HeroLineup::has(game().core, id(0)));
}

TEST_F(HeroesTest, lineup_is_filled_by_hand_and_at_once) {
  open("screen.heroes", {{"tab", "squad"}});
  press("Select");
  EXPECT_TRUE(reads("Tap a hero to add them to the lineup."));
  choose(name(1));
  EXPECT_TRUE(HeroLineup::has(game().core, id(1)));
  press("Auto: best heroes of different classes");
  EXPECT_EQ(HeroRules::squad(game().core), HeroLineup::best(game().core));
  EXPECT_TRUE(button("Auto: best heroes of different classes")->disabled());
}

TEST_F(HeroesTest, the_page_leads_to_what_was_recruited) {
  set_items({{"recruit_token", 0}, {"recruit_elite", 1}});
  for (const Vec2 view : SHAPES) {
    SCOPED_TRACE(view.x / view.y);
    app->tree().view(view, 1);
    open("screen.heroes", {{"tab", "recruit"}});
    press("×1 · tokens");
    const auto labels = window->all_below<Label>();
    const auto results = std::ranges::find(
        labels, "Recruit results", [](const Label* label) { return label->text().shown(); });
    ASSERT_NE(results, labels.end());
    const Rect page = (*results)->above<ScrollArea>()->view_rect(), head = (*results)->view_rect();
    EXPECT_GE(head.y, page.y);
    EXPECT_LE(head.bottom(), page.bottom());
  }
}

TEST_F(HeroesTest, recruiting_names_its_price_and_shows_what_came) {
  set_items({{"recruit_token", 3}, {"recruit_elite", 0}});
  state.own_dict("res").set("diamonds", 100000);
  state.set("recruit", Dict{{"elite", 9}, {"free_at", 0}});
  open("screen.heroes", {{"tab", "recruit"}});
  EXPECT_TRUE(reads("×10 · 945 ◆"));
  press("×1 · free");
  EXPECT_TRUE(reads("Recruit results"));
  EXPECT_TRUE(button("×1 · tokens"));
  open("screen.heroes", {{"tab", "recruit"}});
  EXPECT_FALSE(reads("Recruit results"));
}

}  // namespace
}  // namespace kelbrin
