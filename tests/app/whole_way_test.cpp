// The way of a new player from the start to the base and around it, in both languages and both
// orientations. Every station leaves a picture to be looked at: pictures/way_*.png.
#include "core/messages.h"
#include "fields/tile_picture.h"
#include "game/catalogue/features.h"
#include "game/catalogue/pages.h"
#include "game/dev_states.h"
#include "game/rules/world_map.h"
#include "player.h"
#include "shell/page_window.h"
#include "shell/resource_panel.h"

namespace kelbrin {
namespace {

struct Way {
  const char* language;
  bool upright;
};
void PrintTo(const Way& way, std::ostream* out) {
  *out << way.language << (way.upright ? " upright" : " wide");
}

class WholeWay : public Player, public testing::WithParamInterface<Way> {
 protected:
  void station(const std::string& name) {
    save(std::string("way_") + GetParam().language + (GetParam().upright ? "_upright_" : "_wide_") +
         std::to_string(++stations_) + "_" + name);
  }
  void claim_a_quest();
  void hear_an_alarm();
  void look_at_resources();
  void open_every_page();
  void ask_to_leave();
  void visit_the_world();

  FieldCamera& base_camera() { return shell().field()->as<IsoV2BaseMap>()->camera(); }

 private:
  int stations_ = 0;
};

void WholeWay::claim_a_quest() {
  tap("QuestList", true);
  frames(20);
  station("quests");
  tap("main", true);
  frames(60);
  station("reward");
  tap("RewardOk");
  EXPECT_FALSE(seen("RewardOk"));
  tap("CloseQuests", true);
  ASSERT_TRUE(until([this] { return !seen("QuestPanel"); }));
  game().act("build", {{"slot", "hq"}});
  frames(2);
  EXPECT_TRUE(seen("ToastText"));
  station("refused");
}

void WholeWay::hear_an_alarm() {
  tap("DrawerHandle", true);
  frames(20);
  station("drawer");
  tap("DrawerHandle", true);
  Dict state = game().core.state.copy();
  const double now = game().now();
  state.own_dict("war").set("attacks", List{Dict{{"id", 1}, {"level", 3}, {"arrive", now + 134}}});
  state.own_list("marches").add(Dict{{"id", 1},
                                     {"kind", "field"},
                                     {"site", "s1"},
                                     {"phase", "go"},
                                     {"troops", Dict{{"inf_1", 40}}},
                                     {"depart", now - 30},
                                     {"arrive", now + 60}});
  game().load_state(state);
  game().news_posted(Dict{{"kind", "home"},
                          {"title", "Squad returned"},
                          {"text", "From Ore field: loot is in the warehouse."},
                          {"loot", Dict{{"gold", 1200}, {"oil", 340}}}});
  frames(30);
  station("marches");
  tap("DrawerHandle", true);
  frames(60);
  station("alarm");
  tap("screen.hunt", true);
  frames(20);
  tap("Back");
  ASSERT_TRUE(until([this] { return !hud().is_overlay_open(); }));
}

void WholeWay::look_at_resources() {
  tap("steel", true);
  ASSERT_TRUE(hud().resources().visible());
  frames(2);
  station("resources");
  const double before = game().core.res("steel");
  tap("Collect");
  EXPECT_GT(game().core.res("steel"), before);
  tap("Close", true);
  EXPECT_FALSE(hud().resources().visible());
}

void WholeWay::open_every_page() {
  tap("screen.troops", true);
  game().news_posted(Dict{{"kind", "attack"},
                          {"title", "A squad is marching on your base!"},
                          {"text", "[STL] Pine Lv. 5 reaches your base in 6 min."},
                          {"icon", "ui/hud_icons_actions/alarm.png"}});
  frames(20);
  const Rect news = seen("NewsCard")->view_rect();
  for (Button* button : hud().pages().all_below<Button>()) {
    EXPECT_FALSE(button->seen() && button->view_rect().overlaps(news)) << button->name();
  }
  station("page");
  tap("Back", true);
  ASSERT_TRUE(until([this] { return !hud().is_overlay_open(); }));

  for (const HudScreen& screen : HUD_SCREENS) {
    hud().open_page(PageName::find(screen));
    EXPECT_EQ(hud().is_overlay_open(), Features::screen(screen.id)) << screen.id;
    frames(2);
    // The way back from the updates leads over the settings and the profile.
    for (int back = 0; back < 3 && hud().is_overlay_open(); ++back) press(Key::ESCAPE), frames(20);
    EXPECT_FALSE(hud().is_overlay_open()) << screen.id;
  }
}

void WholeWay::ask_to_leave() {
  press(Key::ESCAPE);
  frames(20);
  EXPECT_TRUE(seen("Quit"));
  station("leave");
  press(Key::ESCAPE);
  EXPECT_TRUE(until([this] { return !seen("Quit"); }));
}

void WholeWay::visit_the_world() {
  const Vec2 middle = tree().view_size() / 2, home = base_camera().position();
  drag(middle, {-260, -140});
  EXPECT_NEAR(base_camera().position().x, home.x + 260, 30);
  const Vec2 place = base_camera().position();
  const double zoom = base_camera().zoom();
  station("panned");
  // All ground in view, the largest letters, the pictures of pages that open without a hitch, and
  // as many that an earlier game has left behind fit into this.
  constexpr size_t SCREEN = 1080 * 2340 * 4;  // a window has it from the system
  const TilePicture& ground = *root().all_below<TilePicture>().front();
  ASSERT_TRUE(until([&ground] { return ground.complete(); }));
  EXPECT_LT(Texture::bytes_on_card(), SCREEN + 185'000'000);

  tap("FieldToggle", true);
  frames(24);
  station("clouds");
  ASSERT_TRUE(until([this] { return !shell().switching(); }));
  EXPECT_EQ(hud().field_mode(), HudChrome::MODE_WORLD);
  station("world");
  auto& world = *shell().field()->as<WorldView>();
  const WorldSite& camp = *WorldMap::nearest(game().core, {WorldSite::Kind::CAMP}).front();
  world.focus(camp.id);
  frames(60);
  station("camp");
  tap("march", true);
  frames(20);
  EXPECT_EQ(hud().is_overlay_open(), Features::screen("screen.march"));
  station("march");
  while (hud().is_overlay_open()) press(Key::ESCAPE), frames(20);

  tap("FieldToggle");
  ASSERT_TRUE(
      until([this] { return !shell().switching() && hud().field_mode() == HudChrome::MODE_BASE; }));
  EXPECT_NEAR(base_camera().position().x, place.x, 0.01);
  EXPECT_NEAR(base_camera().position().y, place.y, 0.01);
  EXPECT_NEAR(base_camera().zoom(), zoom, 1e-6);
}

TEST_P(WholeWay, leads_through_the_game) {
  const Vec2 size = GetParam().upright ? Vec2{1080, 2340} : Vec2{1920, 1080};
  open(int(size.x), int(size.y));
  ASSERT_TRUE(until([this] { return splash() != nullptr; }));
  frames(3);
  station("loading");
  ASSERT_TRUE(until([this] { return splash()->ready_to_start(); }));
  frames(30);
  choose_language(GetParam().language);
  station("start");
  enter();
  game().load_state(DevStates::mid_game());
  frames(30);
  station("base");

  claim_a_quest();
  hear_an_alarm();
  look_at_resources();
  open_every_page();
  ask_to_leave();
  visit_the_world();

  // The other way up, as when a phone is turned.
  program->app().resize(int(size.y), int(size.x));
  frames(30);
  station("turned");
}

INSTANTIATE_TEST_SUITE_P(LanguagesAndOrientations, WholeWay,
                         testing::Values(Way{"en", true}, Way{"en", false}, Way{"ru", true},
                                         Way{"ru", false}),
                         [](const auto& info) {
                           return std::string(info.param.language) +
                                  (info.param.upright ? "_upright" : "_wide");
                         });

}  // namespace
}  // namespace kelbrin
