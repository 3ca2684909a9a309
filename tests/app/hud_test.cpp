// What the HUD tells: refusals, rewards, alarms, squads that set out, news; and where its targets
// lead.
#include "allocations.h"
#include "base/base_map.h"
#include "core/text.h"
#include "engine/picture.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/resources.h"
#include "game/commands.h"
#include "game/dev_states.h"
#include "game/rules/base_rules.h"
#include "game/rules/quest_rules.h"
#include "game/rules/world_map.h"
#include "kit/curtain.h"
#include "kit/popups.h"
#include "kit/ui_layers.h"
#include "player.h"
#include "shell/alarm_lamp.h"
#include "shell/march_panel.h"
#include "shell/march_rows.h"
#include "shell/news_banner.h"
#include "shell/page_window.h"
#include "shell/quest_board.h"
#include "shell/resource_panel.h"
#include "shell/toast.h"

namespace kelbrin {
namespace {

class HudTest : public Player {
 protected:
  void SetUp() override {
    Player::SetUp();
    open_game();
  }
  std::string shown(std::string_view name) {
    Control* label = seen(name);
    return label ? std::string(label->as<Label>()->text().shown()) : "";
  }
  int badge(std::string_view place) {
    Element* badge = hud().control_for(place)->child("Badge");
    if (!badge || !badge->visible()) return 0;
    const auto labels = badge->all_below<Label>();
    return labels.empty() ? -1 : int(read_whole(labels[0]->text().value()));
  }
  AlarmLamp& lamp() { return *hud().all_below<AlarmLamp>()[0]; }
};

TEST_F(HudTest, newest_toast_stays_for_its_own_time) {
  hud().show_toast("first", 3);
  frames(150);
  game().act("build", {{"slot", "nowhere"}});
  frames(1);
  const std::string refusal = shown("ToastText");
  EXPECT_FALSE(refusal.empty());
  EXPECT_NE(refusal, "first");
  EXPECT_GT(seen("ToastText")->size().x, 100);
  frames(60);
  EXPECT_EQ(shown("ToastText"), refusal);
  frames(180);
  EXPECT_EQ(shown("ToastText"), "");
  hud().show_toast(std::string(5000, 'W') + "\n\n\n\x01");
  frames(2);
  const Rect card = seen("ToastText")->view_rect();
  EXPECT_TRUE(card.x >= 0 && card.right() <= 720 && card.h < 300);
}

TEST_F(HudTest, what_is_awaited_stands_between_the_notices) {
  const auto search = [](bool on) {
    net().duels.arena_waiting = on;
    net().duels.arena_changed.raise();
  };
  search(true);
  frames(600);
  EXPECT_EQ(shown("ToastText"), "Finding an opponent…");
  game().notice("news");
  EXPECT_EQ(shown("ToastText"), "news");
  frames(240);
  EXPECT_EQ(shown("ToastText"), "Finding an opponent…");
  hud().open_page("screen.arena");
  frames(60);
  EXPECT_EQ(shown("ToastText"), "") << "pages have their own place for it";
  hud().close_overlay();
  frames(60);
  EXPECT_EQ(shown("ToastText"), "Finding an opponent…");
  search(false);
  frames(60);
  EXPECT_EQ(shown("ToastText"), "");
}

TEST_F(HudTest, a_toast_lies_above_what_is_open_and_below_what_comes_later) {
  const Layer* toast = hud().all_below<Toast>().front();
  const auto covers = [this](const Layer* above, const Layer* below) {
    return std::ranges::find(tree().layers(), below) < std::ranges::find(tree().layers(), above);
  };
  Layer* card = shell().add<Layer>(UiLayers::FIELD_CARD);
  hud().keep_toast("awaited");
  EXPECT_TRUE(covers(card, toast)) << "what stands for a minute hides no buttons";
  Layer* search = shell().add<Layer>(UiLayers::SEARCH);
  hud().show_toast("first");
  EXPECT_TRUE(covers(toast, search));
  search->free(), frames(1);
  Layer* clouds = shell().all_below<CloudCurtain>().front()->visible(true);
  hud().show_toast("second");
  EXPECT_TRUE(covers(clouds, toast));
  EXPECT_TRUE(covers(shell().add<Layer>(UiLayers::HUD_MODAL), toast));
}

// The squad at work there is seen before the field's record tells of it.
TEST_F(HudTest, missions_lead_to_a_field_that_nobody_holds) {
  Dict state = DevStates::mid_game();
  int quest = 0;
  do {
    state.own_dict("quests").set("main", quest);
    game().load_state(state);
  } while (QuestRules::current(game().core)->goal.target != "gathered" && ++quest < 50);
  const auto field = [] { return QuestBoard::site_for(game().core, net().others, "main"); };
  const std::string nearest = field();
  ASSERT_TRUE(WorldMap::site(nearest));
  net().others.marches.set("ann", List{Dict{{"id", 1}, {"site", nearest}, {"phase", "work"}}});
  EXPECT_NE(field(), nearest);
  EXPECT_TRUE(WorldMap::site(field()));
}

TEST_F(HudTest, what_slides_while_the_view_turns_ends_where_it_belongs) {
  const auto handle = [this] { return seen("DrawerHandle")->as<Button>(); };
  const auto turn = [this](bool wide) { tree().view(wide ? Vec2{1280, 720} : Vec2{720, 1280}, 1); };
  const struct {
    std::string_view part;
    std::function<void()> open, close;
  } things[] = {
      {"DrawerBody", [&] { handle()->pressed(); }, [&] { handle()->pressed(); }},
      {"QuestPanel", [&] { hud().open_place("screen.quests:daily"); }, [] { UiBack::back(); }},
      {"OverlayContent", [&] { hud().open_page("screen.mail"); }, [&] { hud().close_overlay(); }}};
  for (const auto& [part, open, close] : things) {
    SCOPED_TRACE(part);
    for (const bool wide : {true, false}) {
      turn(!wide), frames(1);
      open(), frames(4), turn(wide), frames(16);
      ASSERT_TRUE(seen(part));
      const Rect turned = seen(part)->view_rect();
      close(), frames(60);
      EXPECT_FALSE(seen(part));
      open(), frames(60);
      EXPECT_EQ(seen(part)->view_rect(), turned);
      close(), frames(4), turn(!wide), frames(60);
      EXPECT_FALSE(seen(part));
    }
  }
}

// The page closes by itself then, and the player's face lies under "Back".
TEST_F(HudTest, back_right_after_the_last_speedup_leads_where_the_page_came_from) {
  const auto tap_at = [this](Vec2 at) {
    for (const bool down : {true, false}) tree().input().button(at, down), frames(2);
  };
  const auto play = [&](int pause, std::string_view from, bool by_key = false) {
    SCOPED_TRACE(std::to_string(pause) + " " + std::string(from) + (by_key ? " by key" : ""));
    Dict state = DevStates::mid_game();
    const double now = state.num("clock");
    state.set("builds", List{Dict{{"slot", "hq"},
                                  {"to", 13},
                                  {"start", now - 600},
                                  {"end", now + 60},
                                  {"total", 660},
                                  {"helps", 0}}});
    game().load_state(state);
    hud().open_page("screen.speedup",
                    {{"timer", "build:hq"}, {"from", from}, {"with", Dict{{"slot", "hq"}}}});
    frames(60);
    const Vec2 back = seen("Back")->view_rect().centre();
    Button* free = button_called("Free");
    ASSERT_TRUE(free);
    tap_at(free->view_rect().centre());
    frames(pause);
    by_key ? press(Key::ESCAPE) : tap_at(back);
    frames(60);
    EXPECT_FALSE(seen("Quit"));
    EXPECT_EQ(hud().is_overlay_open() ? std::string_view(hud().pages().screen()) : "", from);
  };
  for (const int pause : {6, 18, 24, 30, 42, 50}) play(pause, "");
  for (const int pause : {6, 18, 30, 42}) play(pause, "screen.building");
  for (const int pause : {6, 18, 42}) play(pause, "", true), play(pause, "screen.building", true);
  press(Key::ESCAPE), frames(60);
  EXPECT_FALSE(hud().is_overlay_open()) << "the next one is meant for what is seen";

  hud().open_page("screen.speedup", {{"timer", "build:hq"}});
  frames(48);
  ASSERT_FALSE(hud().is_overlay_open());
  tap_at(hud().control_for("screen.mail")->view_rect().centre()), frames(60);
  EXPECT_TRUE(hud().is_overlay_open()) << "beside it the HUD soon answers";
}

TEST_F(HudTest, rewards_wait_for_each_other) {
  for (const char* title : {"One", "", "Three"}) hud().show_reward(title, {{"gold", 100}});
  for (const char* title : {"One", "Received", "Three"}) {
    frames(30);
    EXPECT_EQ(shown("RewardTitle"), title);
    tap("RewardOk");
  }
  EXPECT_FALSE(seen("RewardTitle"));
}

TEST_F(HudTest, back_leaves_alone_what_lies_behind_a_reward) {
  hud().open_page("screen.troops");
  frames(30);
  hud().show_reward("One", {{"gold", 100}});
  for (int i = 0; i < 3; ++i) {
    frames(30);
    press(Key::ESCAPE);
  }
  EXPECT_TRUE(seen("RewardOk"));
  EXPECT_TRUE(hud().is_overlay_open());
  hud().ask_quit();
  frames(30);
  press(Key::ESCAPE);
  frames(30);
  EXPECT_FALSE(seen("Quit")) << "the question lies above the reward";
  tap("RewardOk");
  frames(30);
  press(Key::ESCAPE);
  frames(30);
  EXPECT_FALSE(hud().is_overlay_open());
}

TEST_F(HudTest, badges_count_up_to_99_and_change_their_kind) {
  hud().set_badge("screen.mail", 150);
  EXPECT_EQ(badge("screen.mail"), 99);
  hud().set_badge("screen.mail", 0);
  EXPECT_EQ(badge("screen.mail"), 0);
  hud().set_notice("screen.mail", true);
  EXPECT_EQ(badge("screen.mail"), -1);
  hud().set_notice("screen.nowhere", true);
}

TEST_F(HudTest, lamp_spins_until_it_is_pressed) {
  const AlarmEntry raid{.key = "attack:1", .text = "Raid"}, call{.key = "call:1", .call = "1"},
      duel{.key = "duel:x", .text = "Duel", .quiet = true};
  lamp().show_alerts({duel});
  EXPECT_EQ(lamp().state(), AlarmLamp::State::CALL);
  EXPECT_FALSE(lamp().spinning());
  frames(2);
  EXPECT_EQ(shown("AlarmText"), "Duel");
  lamp().show_alerts({raid});
  EXPECT_EQ(lamp().state(), AlarmLamp::State::DANGER);
  EXPECT_TRUE(lamp().spinning());
  lamp().acknowledge();
  lamp().show_alerts({raid});
  EXPECT_FALSE(lamp().spinning());
  lamp().show_alerts({call, raid});
  EXPECT_EQ(lamp().state(), AlarmLamp::State::DANGER);
  EXPECT_TRUE(lamp().spinning());
  lamp().show_alerts({});
  EXPECT_EQ(lamp().state(), AlarmLamp::State::CALM);
  lamp().show_alerts({raid});
  EXPECT_TRUE(lamp().spinning()) << "an alarm that comes back is a new one";
  for (int i = 0; i < 2; ++i) {
    lamp().show_alerts({duel});
    frames(2);
    EXPECT_EQ(shown("AlarmText"), "Duel") << "a friend's second challenge, too";
    lamp().acknowledge();
    lamp().show_alerts({});
    frames(2);
  }
}

TEST_F(HudTest, a_challenge_waits_until_it_can_be_read) {
  constexpr int SECOND = 60;
  hud().open_page("screen.troops");
  frames(SECOND / 2);
  net().duels.duel_invite = Dict{{"from", "x"}, {"name", "Boris"}};
  net().duels.duel_changed.raise();
  frames(8 * SECOND);
  EXPECT_EQ(shown("AlarmText"), "");
  press(Key::ESCAPE);
  frames(SECOND / 2);
  hud().reachable(false);  // below the splash
  frames(8 * SECOND);
  hud().reachable(true);
  frames(SECOND);
  EXPECT_TRUE(shown("AlarmText").contains("Boris"));
  frames(5 * SECOND);
  EXPECT_EQ(shown("AlarmText"), "");
}

TEST_F(HudTest, no_text_of_the_drawer_is_cut) {
  Dict state = DevStates::mid_game();
  const double end = state.num("clock") + 600;
  state.set("training",
            Dict{{"factory", Dict{{"troop", "tank_6"}, {"count", 310}, {"end", end}}},
                 {"artillery", Dict{{"troop", "art_10"}, {"count", 310}, {"end", end}}}});
  state.set("healing", Dict{{"troops", Dict{{"inf_1", 9}}}, {"end", end}});
  const std::string general = WorldMap::nearest(game().core, {WorldSite::Kind::BASE}).at(0)->id;
  state.own_dict("war").set(
      "attacks", List{Dict{{"id", 9}, {"site", general}, {"level", 24}, {"arrive", end}}});
  state.own_dict("guild").set("rallies", List{Dict{{"id", 9},
                                                   {"site", general},
                                                   {"level", 24},
                                                   {"leader", "Leopard"},
                                                   {"launch", end},
                                                   {"arrive", end}}});
  for (const char* language : {"en", "ru"}) {
    lang().set_locale(language);
    for (const std::string_view page : {MarchPanel::PAGE_BASE, MarchPanel::PAGE_WORLD}) {
      game().load_state(state.deep_copy());
      hud().drawer().show_page(page);
      hud().drawer().set_open(true);
      frames(30);
      int texts = 0;
      for (const Label* label : hud().drawer().all_below<Label>()) {
        if (!label->seen()) continue;
        EXPECT_LE(text_size(label->text().shown(), label->text_style()).x, label->size().x)
            << label->text().shown();
        ++texts;
      }
      EXPECT_GT(texts, 5);
    }
  }
}

TEST_F(HudTest, long_amounts_stand_whole_beside_their_pictures) {
  lang().set_locale("ru");
  for (const double amount : {1.1e9, 99.9e9, 999.9e9, 999'999.0}) {
    Dict state = DevStates::mid_game(), res;
    for (const std::string_view id : Res::ALL) res.set(id, amount);
    state.set("res", res);
    game().load_state(state);
    frames(2);
    for (const std::string_view id : Res::ALL) {
      const auto* text = seen(id)->all_below<Label>().at(0);
      const auto* picture = seen(id)->all_below<Picture>().at(0);
      const double width = text_size(text->text().shown(), text->text_style()).x;
      EXPECT_GE(text->view_rect().right() - width, picture->view_rect().right())
          << id << ' ' << text->text().shown();
    }
  }
}

TEST_F(HudTest, a_free_builder_is_not_sent_to_what_is_in_work) {
  const auto leads_to = [] {
    const std::vector<DrawerRow> rows = DrawerRows::base(game().core);
    const auto row = std::ranges::find(rows, "Builder is free", &DrawerRow::title);
    return row == rows.end() ? "" : row->target;
  };
  Dict state = GameCommands::new_state();
  const double now = state.num("clock");
  state.set("slots", Dict{{"hq", Dict{{"level", 7}}}, {"barracks", Dict{{"level", 3}}}});
  state.set("quests", Dict{{"main", 33}});  // Upgrade HQ to Lv. 8
  state.set("boosts", Dict{{"builder", Dict{{"pct", 1}, {"end", now + 9000}}}});
  game().load_state(state);
  EXPECT_EQ(leads_to(), "slot:hq");
  state.set("builds", List{Dict{{"slot", "hq"}, {"to", 8}, {"end", now + 9000}, {"total", 9000}}});
  game().load_state(state);
  EXPECT_EQ(leads_to(), "slot:refinery_1");

  // At the end of the game, too, there is either something to build or nothing said of it.
  Dict done;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    done.set(slot.id, Dict{{"level", Buildings::MAX_LEVEL}});
  }
  done.set("depot", Dict{{"level", 29}});
  state.set("slots", done);
  state.set("builds", List());
  state.set("quests", Dict{{"main", 1000}});
  game().load_state(state);
  EXPECT_EQ(leads_to(), "slot:depot");
  EXPECT_EQ(QuestBoard::step(game().core, "builder").target, "slot:depot");
  done.set("depot", Dict{{"level", 30}});
  game().load_state(state);
  EXPECT_EQ(leads_to(), "");
  EXPECT_FALSE(QuestBoard::builder(game().core));
  EXPECT_EQ(QuestBoard::step(game().core, "daily:build").command, CommandName("daily_claim"));
}

TEST_F(HudTest, drawer_opens_when_a_squad_sets_out) {
  EXPECT_FALSE(hud().drawer().is_open());
  Dict state = game().core.state.copy();
  state.set("marches", List{Dict{{"id", 7},
                                 {"kind", "field"},
                                 {"phase", "go"},
                                 {"site", "?"},
                                 {"arrive", game().core.now() + 3600}}});
  game().load_state(state);
  frames(20);
  EXPECT_TRUE(hud().drawer().is_open());
  EXPECT_EQ(hud().drawer().page(), MarchPanel::PAGE_WORLD);
  EXPECT_EQ(badge("screen.troops"), 0);
  hud().drawer().set_open(false);
  game().load_state(state);
  frames(20);
  EXPECT_FALSE(hud().drawer().is_open()) << "the squad is known by now";
}

TEST_F(HudTest, news_come_one_by_one_and_lead_to_their_place) {
  auto& news = *hud().all_below<NewsBanner>()[0];
  for (int i = 1; i <= 6; ++i) {
    news.push(Dict{{"kind", "?"}, {"title", std::to_string(i)}, {"icon", "../../secret.png"}});
  }
  EXPECT_EQ(news.showing().text("title"), "1");
  frames(4 * 60);
  EXPECT_EQ(news.showing().text("title"), "3") << "four wait at most, the oldest is dropped";
  frames(4 * 4 * 60);
  EXPECT_TRUE(news.showing().empty());
  news.push(
      Dict{{"title", "Victory"}, {"target", "mail:7"}, {"loot", Dict{{"gold", 5}, {"?", "x"}}}});
  hud().show_reward("One", {{"gold", 100}});
  frames(10 * 60);
  EXPECT_EQ(news.showing().text("title"), "Victory") << "nobody could read it yet";
  tap("RewardOk");
  frames(20);
  tap("NewsCard", true);
  EXPECT_EQ(hud().pages().screen(), PageName("screen.mail"));
  EXPECT_EQ(hud().pages().page() ? hud().pages().page()->params.whole("id") : 7, 7);
}

TEST_F(HudTest, nobody_is_called_to_what_is_over) {
  auto& news = *hud().all_below<NewsBanner>()[0];
  hud().show_reward("One", {{"gold", 100}});
  for (int i = 0; i < 2; ++i)
    news.push(Dict{{"title", "Alliance rally"}, {"until", game().now() + 5}});
  news.push(Dict{{"title", "Squad returned"}});
  frames(2);
  EXPECT_EQ(news.showing().text("title"), "Alliance rally");
  time.skip(5);
  frames(30);
  EXPECT_EQ(news.showing().text("title"), "Squad returned");
}

TEST_F(HudTest, everything_on_the_screen_changes_its_language) {
  hud().all_below<NewsBanner>()[0]->push(Dict{{"kind", "home"}, {"title", "Squad returned"}});
  for (const char* language : {"ru", "en"}) {
    lang().set_locale(language);
    frames(2);
    for (const char* text : {"Build Ore Plant", "Squad returned", "Shop"}) {
      EXPECT_TRUE(shows(text)) << language << ' ' << text;
    }
  }
}

TEST_F(HudTest, targets_lead_where_they_say) {
  hud().go_to("respanel");
  EXPECT_TRUE(hud().resources().visible());
  hud().resources().close();
  hud().go_to("screen.troops:inf:more");
  EXPECT_EQ(hud().pages().screen(), PageName("screen.troops"));
  hud().go_to("screen.world");
  ASSERT_TRUE(until([this] { return hud().field_mode() == HudChrome::MODE_WORLD; }));
  ASSERT_TRUE(until([this] { return !shell().switching(); }));
  hud().go_to("slot:hq");
  ASSERT_TRUE(
      until([this] { return !shell().switching() && hud().field_mode() == HudChrome::MODE_BASE; }));
  EXPECT_FALSE(hud().is_overlay_open());
  hud().go_to("slot:nowhere");
  hud().go_to("world:m99");
  ASSERT_TRUE(until([this] { return hud().field_mode() == HudChrome::MODE_WORLD; }));
  for (const char* nonsense : {"", ":", "screen", "mail:x", "slot:", "?"}) hud().go_to(nonsense);
  frames(60);
}

TEST_F(HudTest, buildings_go_on_while_the_resources_are_read) {
  game().load_state(DevStates::mid_game());
  game().act("collect_all");
  hud().go_to("respanel");
  const Button& collect = *hud().resources().find<Button>("Collect");
  EXPECT_TRUE(collect.disabled());
  time.skip(600);
  frames(90);
  EXPECT_FALSE(collect.disabled());
}

TEST_F(HudTest, second_tap_misses_what_the_first_one_brings) {
  hud().open_page("screen.building", {{"slot", "refinery_1"}});
  frames(30);
  Button* build = button_called("Build");
  ASSERT_TRUE(build);
  const Vec2 at = build->view_rect().centre();
  for (const bool down : {true, false, true, false}) tree().input().button(at, down), frames(2);
  frames(30);
  EXPECT_FALSE(hud().is_overlay_open());
  EXPECT_FALSE(BaseRules::build_of(game().core, "refinery_1").empty()) << "finished for free";
}

TEST_F(HudTest, plots_are_shown_alike_from_the_field_and_from_a_page) {
  const FieldCamera& camera = shell().field()->as<IsoV2BaseMap>()->camera();
  hud().go_to("slot:barracks");
  frames(90);
  const Vec2 place = camera.position();
  hud().go_to("slot:hq");
  frames(90);
  hud().open_page("screen.troops");
  frames(30);
  hud().go_to("slot:barracks");
  frames(90);
  EXPECT_NEAR(camera.position().distance(place), 0, 1);
}

// So that it may be drawn less often; what would tremble then keeps it awake.
TEST_F(HudTest, fields_rest_unless_something_drives_fast) {
  game().load_state(DevStates::mid_game());
  const auto resting = [this](int count) {
    int found = 0;
    for (int i = 0; i < count; ++i) frames(1), found += tree().enough_pictures() == Tree::CALM;
    return found;
  };
  for (const char* field : {"field.base", "field.world"}) {
    shell().switch_field(field);
    ASSERT_TRUE(until([this] { return !shell().switching(); }));
    frames(300);
    EXPECT_GT(resting(300), 240) << field;
  }
  hud().open_page("screen.tech");
  frames(300);
  EXPECT_EQ(tree().enough_pictures(), Tree::LIVELY) << "the model turns";
  hud().close_overlay();
  frames(60);
  dynamic_cast<KeepsView*>(shell().field())->restore_state({{"zoom", 2.0}});
  const WorldSite& camp = *WorldMap::nearest(game().core, {WorldSite::Kind::CAMP}).front();
  ASSERT_TRUE(game().act("march", {{"site", camp.id}, {"troops", Dict{{"tank_4", 100}}}}));
  EXPECT_LT(resting(60), 30);
}

// Between two seconds nothing is laid out, drawn anew or allocated.
TEST_F(HudTest, rests_between_two_seconds) {
  game().load_state(DevStates::mid_game());
  shell().field()->free();  // it lives its own life
  ASSERT_TRUE(until([this] { return shell().pages_loaded(); }));
  frames(200);
  time.run_at(0);
  int busy = 0, allocating = 0;
  for (int i = 0; i < 120; ++i) {
    time.skip(1.0 / 60);
    const size_t before = allocations;
    frames(1);
    allocating += allocations > before;
    busy += tree().counts().arranged + tree().counts().recorded > 0;
  }
  EXPECT_LE(busy, 4);
  EXPECT_LE(allocating, 4);
}

}  // namespace
}  // namespace kelbrin
