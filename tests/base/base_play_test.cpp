// What the base answers to taps, without pictures: which buttons a building offers, where signs
// have room, and what each tap leads to.
#include "base/action_bar.h"
#include "base/base_map.h"
#include "base/guide_arrow.h"
#include "base/sign_places.h"
#include "core/clock.h"
#include "core/projection.h"
#include "core/random.h"
#include "engine/button.h"
#include "engine/headless.h"
#include "engine/label.h"
#include "engine/layer.h"
#include "game/commands.h"
#include "game/dev_states.h"
#include "kit/popups.h"
#include "shell/client.h"
#include "terrain/layout.h"

namespace kelbrin {
namespace {

class BasePlay : public Headless {
 protected:
  void SetUp() override {
    tree.view({720, 1280}, 1);
    root.add<Client>(CommandLine({"--save=" + user_files().full_path("save.json")}));
    play(DevStates::mid_game());
  }
  // Opens the base of that game.
  void play(const View<>& state) {
    game().load_state(state);
    if (field) field->free();
    frame();
    field = root.add(std::make_unique<IsoV2BaseMap>());
    base = field->child<BaseView>("BaseView");
    base->page_requested.connect(root, [this](PageName screen, const View<>& params) {
      asked.append(screen).append(" ");
      for (const auto& [key, value] : params) asked.append(key).append("=" + value.text() + " ");
    });
    base->place_requested.connect(root,
                                  [this](PlaceName place) { asked.append(place).append(" "); });
    frame();
  }
  // The field point in the middle of a plot.
  Vec2 middle(std::string_view slot) const {
    return IsoV2Math::project(
        terrain_of(*field->child("Ground")).layout.slot_rect(slot).real().centre());
  }
  // The label with this text, while it can be seen.
  const Label* sign(std::string_view text) const {
    for (const Label* label : field->all_below<Label>()) {
      if (label->seen() && label->text().shown() == text) return label;
    }
    return nullptr;
  }
  std::string offered(std::string_view slot) {
    std::string text;
    for (const std::string_view id : BaseActionBar::actions(game().core, slot)) {
      text.append(id).append(" ");
    }
    return text;
  }
  static Dict with(Dict state, std::string_view slot, int64_t level, double since) {
    Dict slots = state.own_dict("slots");
    slots.set(slot, Dict{{"level", level}, {"since", state.num("clock") - since}});
    return state;
  }

  IsoV2BaseMap* field = nullptr;
  BaseView* base = nullptr;
  std::string asked;  // pages
};

TEST_F(BasePlay, buildings_offer_what_they_can_do_now) {
  EXPECT_EQ(offered("hq"), "info speed quests ");
  EXPECT_EQ(offered("barracks"), "info upgrade train ");
  EXPECT_EQ(offered("refinery_1"), "info upgrade collect ");
  EXPECT_EQ(offered("hospital"), "info upgrade heal ");
  EXPECT_EQ(offered("command"), "info upgrade march ");
  EXPECT_EQ(offered("comms"), "info upgrade alliance ");
  EXPECT_EQ(offered("depot"), "info upgrade ");
  Dict state = with(DevStates::mid_game(), "barracks", 30, 0);
  game().load_state(with(state, "depot", 0, 0));
  EXPECT_EQ(offered("barracks"), "info train ");
  EXPECT_EQ(offered("depot"), "info build ");
}

TEST_F(BasePlay, taps_select_deselect_and_collect) {
  EXPECT_FALSE(base->tap({-1e6, 0}));
  EXPECT_TRUE(base->tap(middle("barracks")));
  EXPECT_EQ(base->selected(), "barracks");
  // Any tap now only closes the actions.
  EXPECT_TRUE(base->tap(middle("factory")));
  EXPECT_EQ(base->selected(), "");
  base->select("factory");
  EXPECT_TRUE(UiBack::back());
  EXPECT_EQ(base->selected(), "");

  // A waiting bubble is collected from, and only then the building can be chosen.
  std::string told;
  base->collected.connect(root, [&told](const std::string& resource, int64_t amount, Vec2) {
    if (amount > 0) told += resource;
  });
  EXPECT_TRUE(base->tap(middle("refinery_1")));
  EXPECT_EQ(base->selected(), "");
  EXPECT_EQ(told, "gold");
  frame();
  EXPECT_TRUE(base->tap(middle("refinery_1")));
  EXPECT_EQ(base->selected(), "refinery_1");
}

// Of two quick taps beside the chosen building, the first one closes its actions.
TEST_F(BasePlay, double_taps_choose_another_building_and_open_nothing_again) {
  constexpr std::string_view CASES[][3] = {
      {"", "barracks", "barracks"}, {"barracks", "factory", "factory"}, {"factory", "factory", ""}};
  for (const auto& [chosen, tapped, then] : CASES) {
    SCOPED_TRACE(tapped);
    base->select(chosen);
    frames(60);  // the camera comes to rest
    const Vec2 at = field->to_view(middle(tapped));
    for (int i = 0; i < 2; ++i) tap(at), frames(5);
    EXPECT_EQ(base->selected(), then);
    frames(30);
  }
  // On open ground both belong to closing; only the next one sends the tank.
  base->select("hq");
  frames(60);
  const IsoV2Driver& tank = field->units()->driver();
  const Vec2 at = field->to_view(IsoV2Math::project(tank.position() + Vec2{0, 3}));
  for (int i = 0; i < 2; ++i) tap(at), frames(5);
  EXPECT_EQ(base->selected(), "");
  EXPECT_FALSE(tank.moving());
  frames(30);
  tap(at);
  EXPECT_TRUE(tank.moving());
}

TEST_F(BasePlay, actions_lead_to_their_pages) {
  auto* bar = field->at<BaseActionBar>("Overlays/ActionBar");
  const std::pair<ActionName, const char*> expected[] = {
      {"info", "screen.building slot=barracks tab=info "},
      {"upgrade", "screen.building slot=barracks tab=upgrade "},
      {"speed", "screen.speedup timer=build:barracks "},
      {"train", "screen.troops cls=inf "},
      {"heal", "screen.troops tab=hospital "},
      {"march", "screen.world "},
      {"quests", "screen.quests "}};
  for (const auto& [action, page] : expected) {
    base->select("barracks");
    asked.clear();
    bar->action("barracks", action);
    EXPECT_EQ(asked, page);
    EXPECT_EQ(base->selected(), "");
  }
}

TEST_F(BasePlay, captions_act_like_their_buttons) {
  base->select("barracks");
  frames(60);
  const auto captions = field->at("Overlays/ActionBar")->all_below<Label>();
  tap(captions[0]->view_rect().centre());
  EXPECT_EQ(asked, "screen.building slot=barracks tab=info ");
}

TEST_F(BasePlay, open_actions_follow_the_game) {
  auto* bar = field->at<BaseActionBar>("Overlays/ActionBar");
  base->select("depot");
  const size_t before = bar->find("Row")->child_count();
  game().load_state(with(DevStates::mid_game(), "depot", 30, 0));
  frames(2);
  EXPECT_EQ(bar->find("Row")->child_count(), before - 1);  // nothing is left to upgrade
}

// An upgrade ends by itself while a finger is on its way to the actions, or to its timer.
TEST_F(BasePlay, taps_mean_what_was_there_a_moment_ago) {
  Dict ended = DevStates::mid_game();
  ended.set("builds", List());
  const auto place_of = [this](bool timer) {
    if (timer) return field->at("Overlays/Overlay_hq")->find<Button>("Action");
    return field->at("Overlays/ActionBar")->find("Row")->children()[1]->all_below<Button>().at(0);
  };
  for (const bool timer : {true, false}) {
    SCOPED_TRACE(timer);
    game().load_state(DevStates::mid_game());
    base->select("hq");
    frames(60);
    const Button* aim = place_of(timer);
    ASSERT_TRUE(aim && aim->seen());
    const Vec2 at = aim->view_rect().centre();
    asked.clear();
    game().load_state(ended);
    frames(6);
    tap(at);
    EXPECT_EQ(asked, "");
    EXPECT_EQ(base->selected(), "hq") << "nor is it a tap on the field";
    frames(20);
    tap(place_of(false)->view_rect().centre());
    EXPECT_EQ(asked, "screen.building slot=hq tab=upgrade ");
  }
}

// The others stay where the player may be about to tap.
TEST_F(BasePlay, collecting_joins_the_open_actions) {
  // On a slow machine something would wait to be collected at once.
  ManualClock time(clock().unix_time());
  const ClockInUse in_use(time);
  play(with(DevStates::mid_game(), "refinery_1", 1, 0));
  Element* row = field->at<BaseActionBar>("Overlays/ActionBar")->find("Row");
  base->select("refinery_1");
  frames(60);
  ASSERT_EQ(row->child_count(), 2);
  auto* upgrade = static_cast<Control*>(row->children()[1]);
  const double place = upgrade->view_rect().x;
  game().load_state(with(DevStates::mid_game(), "refinery_1", 1, 600));
  frames(2);
  EXPECT_EQ(row->child_count(), 3);
  EXPECT_NEAR(upgrade->view_rect().x, place, 0.5);
}

// Whatever the zoom, and also at the field's edge, where the camera cannot follow.
TEST_F(BasePlay, actions_stay_off_the_display) {
  constexpr double DISPLAY = 980;
  auto* display = root.add<Layer>(1)->add<Control>()->place({0, DISPLAY, 720, 300});
  UiCover::add(display);
  auto* bar = field->at<BaseActionBar>("Overlays/ActionBar");
  for (const double zoom : {0.5, 1.0, 2.2}) {
    field->restore_state({{"zoom", zoom}});
    frame();
    for (const char* slot : {"hq", "derrick_3", "hospital", "steel_1"}) {
      base->select(slot);
      frames(60);
      const Rect room = bar->view_transform().bounds(bar->room());
      EXPECT_LE(room.bottom(), DISPLAY) << slot << " at " << zoom;
      EXPECT_GT(room.y, 300);
    }
  }
}

TEST_F(BasePlay, tall_buildings_keep_name_and_actions_in_low_views) {
  constexpr double TOP = 60, FOOT = 530;
  tree.view({960, 720}, 1);
  auto* display = root.add<Layer>(1);
  UiCover::add(display->add<Control>()->place({0, 0, 960, TOP}));
  UiCover::add(display->add<Control>()->place({0, FOOT, 960, 200}));
  base->select("hq");
  frames(60);
  EXPECT_GE(field->at("Overlays/Overlay_hq")->find<Label>("Name")->view_rect().y, TOP);
  const auto* bar = field->at<BaseActionBar>("Overlays/ActionBar");
  EXPECT_LE(bar->view_transform().bounds(bar->room()).bottom(), FOOT);
}

TEST_F(BasePlay, new_levels_are_celebrated_but_not_another_state) {
  Element* signs = field->child("Overlays");
  const auto bursts = [signs] {
    return std::ranges::count_if(signs->children(),
                                 [](const Element* sign) { return sign->kind() == "LevelBurst"; });
  };
  EXPECT_EQ(bursts(), 0);
  game().load_state(with(DevStates::mid_game(), "depot", 10, 0));
  EXPECT_EQ(bursts(), 0);
  ASSERT_TRUE(game().act("build_diamonds", {{"slot", "hq"}}));
  frames(20);
  EXPECT_EQ(bursts(), 1);
}

TEST_F(BasePlay, signs_below_a_bar_of_the_hud_are_gone) {
  play(GameCommands::new_state());
  const auto price = [this] { return sign("Ore Plant"); };
  ASSERT_TRUE(price());
  const Vec2 at = price()->view_rect().centre();
  Control* bar = root.add<Control>()->place({at.x - 60, at.y - 60, 120, 120});
  UiCover::add(bar);
  // On tablets the handle of the open drawer covers the middle of the view.
  const Vec2 middle = tree.view_size() / 2;
  UiCover::add(root.add<Control>()->place({middle.x - 6, middle.y - 50, 44, 92}));
  frames(60);
  EXPECT_FALSE(price());
  bar->free();
  frames(60);
  EXPECT_TRUE(price());
  // Half of it lies beyond the view, the other half below a bar that ends before the view does.
  field->camera().pan_by({-4 - price()->view_rect().centre().x, 0});
  UiCover::add(root.add<Control>()->place({8, 0, 300, tree.view_size().y}));
  frames(60);
  EXPECT_FALSE(price());
}

TEST_F(BasePlay, no_level_peeps_out_between_two_bars_of_the_hud) {
  play(GameCommands::new_state());
  ASSERT_TRUE(sign("1"));
  const Vec2 at = sign("1")->view_rect().centre();
  for (const double x : {at.x - 104, at.x + 4}) {
    UiCover::add(root.add<Control>()->place({x, at.y - 40, 100, 80}));
    frames(60);
    EXPECT_EQ(sign("1") != nullptr, x < at.x) << "beside one bar it can be read";
  }
}

// Its button would seem to belong to the building on which it lies.
TEST_F(BasePlay, signs_of_neighbours_leave_the_chosen_building_alone) {
  const auto lies_on = [this](const BuildingView& chosen, const Control& sign) {
    const Rect place = sign.view_rect();
    for (double x = place.x; x < place.right(); x += 8) {
      for (double y = place.y; y < place.bottom(); y += 8) {
        if (chosen.hit(field->from_view({x, y}))) return true;
      }
    }
    return false;
  };
  Dict state = DevStates::mid_game();
  const double now = state.num("clock");
  List builds;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    builds.add(Dict{{"slot", slot.id}, {"to", 9}, {"end", now + 5000}, {"total", 6000}});
  }
  state.set("builds", builds);
  play(state);
  int shown = 0;
  for (const BuildingView* view : base->views()) {
    if (!view->shown()) continue;
    base->select(view->slot_id());
    frames(60);
    for (const BuildingView* other : base->views()) {
      const Element* overlay = field->at("Overlays/Overlay_" + other->slot_id());
      const auto* timer = static_cast<const Control*>(overlay->find("Timer"));
      if (other == view || !timer->seen()) continue;
      ++shown;
      EXPECT_FALSE(lies_on(*view, *timer)) << other->slot_id() << " on " << view->slot_id();
    }
    base->select({});
  }
  EXPECT_GT(shown, 50);
}

TEST_F(BasePlay, the_arrow_follows_the_quest_and_not_an_old_goal) {
  play(GameCommands::new_state());
  const GuideArrow* arrow = field->all_below<GuideArrow>().front();
  base->focus_slot("hospital");
  const Vec2 before = arrow->position();
  Dict state = game().core.state.deep_copy();
  state.set("quests", Dict{{"main", 1}});
  game().load_state(state);
  frames(20);
  EXPECT_NE(arrow->position(), before);
}

TEST_F(BasePlay, a_locked_plot_tells_what_it_waits_for) {
  play(GameCommands::new_state());
  const auto told = [this] {
    return std::ranges::any_of(field->all_below<Label>(), [](const Label* label) {
      return label->seen() && label->text().shown() == "Unlocks at HQ 2";
    });
  };
  EXPECT_FALSE(told());
  base->focus_slot("hospital");
  EXPECT_TRUE(told());
}

TEST_F(BasePlay, plots_that_vanish_and_unknown_ones_do_no_harm) {
  base->select("factory");
  game().load_state({{"v", 1}, {"slots", List{1, 2}}, {"builds", Dict{{"hq", "?"}}}});
  frames(30);
  base->tap(middle("factory"));
  base->tap(middle("factory"));
  base->focus_slot("lab");  // switched off in this build
  base->focus_slot("");
  base->select("nowhere");
  EXPECT_EQ(base->selected(), "");
  frames(30);
}

// Anything at any moment: taps, replaced and broken states, fields that close under running waits.
TEST_F(BasePlay, survives_whatever_happens) {
  const View<> broken{
      {"v", 1},
      {"clock", "soon"},
      {"slots", Dict{{"refinery_1", 7}, {"hq", Dict{{"level", 1e300}}}}},
      {"builds", List{Dict{{"slot", "nowhere"}}, Dict{{"slot", "hq"}, {"end", "?"}}}}};
  const View<> states[] = {GameCommands::new_state(), DevStates::mid_game(), broken,
                           with(DevStates::mid_game(), "refinery_1", 0, 0)};
  const std::string_view slots[] = {"hq", "refinery_1", "lab", "", "derrick_2", "tesla_1"};
  auto* bar = field->at<BaseActionBar>("Overlays/ActionBar");
  Random random(3);
  for (int i = 0; i < 250; ++i) {
    const std::string_view slot = slots[random.below(std::size(slots))];
    switch (random.below(9)) {
      case 0:
        game().load_state(states[random.below(std::size(states))].deep_copy());
        break;
      case 1:
        base->select(slot);
        break;
      case 2:
        base->focus_slot(slot);
        break;
      case 3:
        bar->action(std::string(slot), random.below(2) ? ActionName("collect") : "info");
        break;
      case 4:
        field->restore_state({{"zoom", random.between(-1, 9)}, {"camera", "here"}});
        break;
      case 5:
        game().act("build", {{"slot", slot}});
        break;
      case 6:
        field->units()->tap({random.between(-5, 90), random.between(-5, 90)});
        break;
      default:
        tap({random.between(0, 720), random.between(0, 1280)});
    }
    frame(random.between(0, 0.3));
    if (i % 80 == 79) {
      play(states[1].deep_copy());
      bar = field->at<BaseActionBar>("Overlays/ActionBar");
    }
  }
}

TEST(SignPlaces, signs_give_way_to_each_other) {
  std::vector<Rect> signs = {
      {0, 0, 200, 50}, {20, 30, 76, 88}, {-60, 10, 76, 88}, {}, {900, 0, 9, 9}};
  const std::vector<Vec2> ways = keep_apart(signs);
  for (size_t i = 0; i < signs.size(); ++i) signs[i] = signs[i].moved(ways[i]);
  for (size_t i = 0; i < signs.size(); ++i) {
    for (size_t j = 0; j < i; ++j) EXPECT_FALSE(signs[i].overlaps(signs[j])) << i << ' ' << j;
  }
  EXPECT_EQ(ways[3], Vec2());
  EXPECT_EQ(ways[4], Vec2());
  // However many share one place, none is sent far away.
  for (const Vec2 way : keep_apart(std::vector<Rect>(30, {0, 0, 100, 100}))) {
    EXPECT_LE(way.length(), 91);
  }
}

}  // namespace
}  // namespace kelbrin
