// The building page and the speed-up page.
#include "game/catalogue/research.h"
#include "game/catalogue/resources.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/march_rules.h"
#include "page_test.h"

namespace kelbrin {
namespace {

class BuildingPages : public PageTest {
 protected:
  void SetUp() override {
    PageTest::SetUp();
    state.own_dict("profile").set("vip_points", 0);  // one builder, 5 free minutes
  }
  void set_level(std::string_view slot, int64_t level) {
    state.own_dict("slots").own_dict(slot).set("level", level);
  }
  // A running build of the HQ, with that much left.
  void set_build(double left) {
    const double now = state.num("clock");
    state.set("builds", List{Dict{{"slot", "hq"},
                                  {"to", 13},
                                  {"start", now - 600},
                                  {"end", now + left},
                                  {"total", 600 + left},
                                  {"helps", 0}}});
  }
};

TEST_F(BuildingPages, pictures) {
  save("building_runs", "screen.building", {{"slot", "hq"}});
  save("speedup_none", "screen.speedup", {{"timer", "build:hq"}});
  save("building_busy", "screen.building", {{"slot", "derrick_2"}});
  for (const char* item :
       {"speed_1m", "speed_5m", "speed_1h", "build_5m", "build_1h", "speed_8h"}) {
    state.own_dict("items").set(item, 7);
  }
  save("speedup_items", "screen.speedup", {{"timer", "build:hq"}});
  state.set("builds", List());
  save("building_ready", "screen.building", {{"slot", "power"}});
  state.set("res", Dict{{"gold", 1200}, {"steel", 99}, {"oil", 0}, {"diamonds", 40}});
  state.own_dict("items").set("steel_10k", 2);
  set_level("factory", 3);
  save("building_blocked", "screen.building", {{"slot", "hq"}});
  set_level("derrick_2", 0);
  save("building_new", "screen.building", {{"slot", "derrick_2"}});
  set_level("hq", 30);
  save("building_highest", "screen.building", {{"slot", "hq"}});
}

TEST_F(BuildingPages, upgrade_starts_and_closes_the_page) {
  state.set("builds", List());
  open("screen.building", {{"slot", "barracks"}});
  EXPECT_TRUE(reads("Lv. 12 · max") || reads("Lv. 12 → 13"));
  open("screen.building", {{"slot", "depot"}});
  EXPECT_TRUE(reads("Lv. 9 → 10"));
  press("Upgrade");
  EXPECT_EQ(BaseRules::build_of(game().core, "depot").whole("to"), 10);
  frames(30);
  EXPECT_FALSE(window->is_open());
}

// Now and on the next level, with all that adds to it.
TEST_F(BuildingPages, effects_are_what_the_player_really_gets) {
  state.set("boosts", Dict{{"prod_all", Dict{{"pct", 0.25}, {"end", state.num("clock") + 600}}}});
  Dict levels;
  for (const ResearchNode& node : Research::NODES) levels.set(node.id, node.max);
  state.set("research", Dict{{"levels", levels}});
  const GameCore& core = game().core;
  const auto brief = [](auto number) { return Res::short_text(static_cast<double>(number)); };
  const std::tuple<const char*, const char*, std::function<std::string()>> ROWS[] = {
      {"refinery_1", "Gold per hour", [&] { return brief(BaseRules::rate(core, "refinery_1")); }},
      {"derrick_1", "Storage", [&] { return brief(BaseRules::capacity(core, "derrick_1")); }},
      {"hospital", "Wounded capacity", [&] { return brief(ArmyRules::hospital_capacity(core)); }},
      {"command", "March slots", [&] { return std::to_string(MarchRules::limit(core)); }},
      {"command", "Squad size", [&] { return brief(ArmyRules::march_limit(core)); }}};
  for (const auto& [slot, row, real] : ROWS) {
    set_level(slot, 10);
    open("screen.building", {{"slot", slot}});
    const std::string next = real();
    set_level(slot, 9);
    open("screen.building", {{"slot", slot}});
    EXPECT_TRUE(reads("\n" + real() + " → " + next + "\n")) << row << " in " << written();
  }
}

// A full queue or a shortfall stop the upgrade, but not the instant one: that pays for everything.
TEST_F(BuildingPages, buttons_follow_the_rules) {
  const auto instant = [this] {
    for (Button* one : window->all_below<Button>()) {
      if (one->text().shown().starts_with("Instant")) return one;
    }
    return static_cast<Button*>(nullptr);
  };
  open("screen.building", {{"slot", "depot"}});
  EXPECT_TRUE(reads("All builders are busy"));
  EXPECT_TRUE(reads("A second builder comes"));
  EXPECT_TRUE(button("Upgrade")->disabled());
  EXPECT_FALSE(instant()->disabled());
  state.own_dict("items").set("builder_48h", 1);
  open("screen.building", {{"slot", "depot"}});
  press("Backpack");
  EXPECT_EQ(asked_with.text("item"), "builder_48h");
  state.own_dict("profile").set("vip_points", 1600);
  state.own_list("builds").add(Dict{{"slot", "power"}, {"to", 12}, {"end", 1e12}, {"total", 60}});
  open("screen.building", {{"slot", "depot"}});
  EXPECT_TRUE(reads("All builders are busy"));
  EXPECT_FALSE(reads("A second builder comes")) << "he is here";

  state.set("builds", List());
  state.own_dict("res").set("steel", 0);
  open("screen.building", {{"slot", "depot"}});
  EXPECT_TRUE(button("Upgrade")->disabled());
  EXPECT_FALSE(instant()->disabled());
  EXPECT_TRUE(reads("Buy what is missing"));
  state.own_dict("items").set("steel_10k", 0);
  open("screen.building", {{"slot", "depot"}});
  EXPECT_FALSE(button("Backpack"));
  state.own_dict("items").set("steel_10k", 2);
  open("screen.building", {{"slot", "depot"}});
  press("Backpack");
  EXPECT_EQ(asked_page, "screen.inventory");

  set_level("factory", 3);
  open("screen.building", {{"slot", "hq"}});
  EXPECT_TRUE(instant()->disabled());
  press("Go");
  EXPECT_EQ(asked_place, "factory");
}

TEST_F(BuildingPages, last_minutes_are_free_and_the_page_goes_on_to_the_next_level) {
  set_build(400);
  open("screen.building", {{"slot", "hq"}});
  press("Speed up");
  EXPECT_EQ(asked_page, "screen.speedup");
  EXPECT_EQ(asked_with.text("timer"), "build:hq");
  window->open("screen.speedup", asked_with);
  EXPECT_TRUE(window->page()->as<Page>()->go_back());
  EXPECT_EQ(asked_page, "screen.building");
  EXPECT_EQ(asked_with.text("slot"), "hq");

  set_build(200);
  open("screen.building", {{"slot", "hq"}});
  EXPECT_TRUE(reads("Building: Lv. 13"));
  press("Free");
  frames(40);
  EXPECT_TRUE(reads("Lv. 13 → 14"));
}

// The upgrade ends by itself while a finger is on its way to "Free". There, the next one can be
// paid for now.
TEST_F(BuildingPages, nobody_pays_by_surprise) {
  for (const Vec2 view : SHAPES) {
    SCOPED_TRACE(view.x);
    app->resize(int(view.x), int(view.y));
    set_build(200);
    state.own_list("builds").own_dict(0).set("slot", "depot");
    open("screen.building", {{"slot", "depot"}});
    frames(30);
    const Rect free = button("Free")->view_rect();
    const double diamonds = game().core.res(Res::DIAMONDS);
    Dict later = game().core.state.deep_copy();
    later.set("builds", List());
    later.own_dict("slots").own_dict("depot").set("level", 10);
    game().load_state(later);
    frames(8);
    ASSERT_FALSE(button("Free"));
    const auto tap = [&](double share) {
      const Vec2 at = free.position() + free.size() * Vec2{share, 0.5};
      for (const bool down : {true, false}) app->tree().input().button(at, down), frames(1);
    };
    tap(0.2), tap(0.8);
    EXPECT_EQ(game().core.res(Res::DIAMONDS), diamonds);
    EXPECT_TRUE(BaseRules::build_of(game().core, "depot").empty());
    frames(30);
    tap(0.2);
    EXPECT_LT(game().core.res(Res::DIAMONDS), diamonds) << "now it is meant";
  }
}

TEST_F(BuildingPages, speedups_end_the_timer_and_close_the_page) {
  set_build(600);
  state.set("items", Dict{{"speed_1m", 20}});
  open("screen.speedup", {{"timer", "build:hq"}});
  EXPECT_TRUE(reads("HQ → Lv. 13"));
  press("×1");
  EXPECT_EQ(game().core.item_count("speed_1m"), 19);
  press("×9");
  frames(60);
  EXPECT_EQ(BaseRules::level(game().core, "hq"), 13);
  EXPECT_FALSE(window->is_open());
}

// Who taps on quickly would miss what has moved.
TEST_F(BuildingPages, asking_for_help_moves_nothing_on_the_page) {
  lang().set_locale("ru");
  const std::tuple<PageName, View<PageParams>, std::string> pages[] = {
      {"screen.speedup", {{"timer", "build:hq"}}, "×1"},
      {"screen.building", {{"slot", "hq"}}, tr("Speed up"_t)}};
  for (const Vec2 view : SHAPES) {
    app->resize(int(view.x), int(view.y));
    set_build(4000);
    for (const auto& [page, with, neighbour] : pages) {
      SCOPED_TRACE(neighbour + " " + std::to_string(view.x));
      open(page, with);
      const Rect before = button(neighbour)->view_rect();
      press(tr("Alliance help"_t));
      EXPECT_TRUE(reads(tr("Allies are helping"_t)));
      EXPECT_EQ(button(neighbour)->view_rect(), before);
    }
  }
}

TEST_F(BuildingPages, open_with_absurd_wishes) {
  for (const View<>& with : {Dict{{"slot", "nowhere"}}, Dict{{"slot", 7}}, Dict()}) {
    open("screen.building", with);
  }
  for (const char* timer : {"", "build:", "build:nowhere", "train:hospital", "?"}) {
    open("screen.speedup", {{"timer", timer}});
    frames(40);
    EXPECT_FALSE(window->is_open()) << timer;
  }
}

}  // namespace
}  // namespace kelbrin
