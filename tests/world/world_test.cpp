// The world map with pictures, without a display: what a tap means, what cards say, and how all of
// it looks from near and far.
#include <optional>

#include <gtest/gtest.h>

#include "core/files.h"
#include "core/projection.h"
#include "engine/app.h"
#include "engine/button.h"
#include "engine/label.h"
#include "engine/sprite.h"
#include "fast_clock.h"
#include "game/catalogue/features.h"
#include "game/catalogue/resources.h"
#include "game/dev_states.h"
#include "game/rules/march_rules.h"
#include "game/rules/world_map.h"
#include "game/rules/world_relief.h"
#include "keep_picture.h"
#include "kit/popups.h"
#include "kit/services.h"
#include "relief_world.h"
#include "shell/client.h"
#include "world/ground_point.h"
#include "world/home_pictures.h"
#include "world/world_columns.h"
#include "world/world_ground.h"
#include "world/world_look.h"
#include "world/world_plate.h"
#include "world/world_search.h"
#include "world/world_sites.h"
#include "world/world_view.h"

namespace kelbrin {
namespace {

const WorldSite& site_of(WorldSite::Kind kind, std::string_view resource = {}) {
  const GameCore core;
  for (const WorldSite* site : WorldMap::nearest(core, {kind})) {
    if (site->res == resource) return *site;
  }
  return WorldMap::sites().front();
}

Dict march_to(const WorldSite& site, int id, std::string_view phase, double now) {
  return {{"id", id},
          {"kind", site.kind == WorldSite::Kind::FIELD ? "field" : "camp"},
          {"site", site.id},
          {"phase", phase},
          {"troops", Dict{{"inf_3", 120}, {"tank_2", 300}}},
          {"depart", now - 30},
          {"arrive", now + 54},
          {"travel", 84},
          {"work_start", now - 600},
          {"work_end", now + 2530},
          {"back", now + 40}};
}

// Of the pixels, those whose channels changed by more than that together.
double share_changed(const Pixels& before, const Pixels& after, int least) {
  int changed = 0;
  for (int y = 0; y < before.height(); ++y) {
    for (int x = 0; x < before.width(); ++x) {
      const Texel a = before.at(x, y), b = after.at(x, y);
      changed += std::abs(a.r - b.r) + std::abs(a.g - b.g) + std::abs(a.b - b.b) > least;
    }
  }
  return double(changed) / (before.width() * before.height());
}

class WorldTest : public testing::Test {
 protected:
  void open(int width = 1080, int height = 2340, const View<>& state = DevStates::mid_game()) {
    app = App::open({.title = "world", .width = width, .height = height, .offscreen = true});
    ASSERT_TRUE(app) << "no way to draw";
    app->background = Chrome::PAGE;
    messages().load_packaged();
    ASSERT_TRUE(start_kit(app->tree()));
    app->tree().root().add<Client>(CommandLine({"--save=" + user_files().full_path("save.json")}));
    game().load_state(state);
    world = app->tree().root().add<WorldView>();
    world->page_requested.connect(watcher, [this](PageName screen, const View<>& params) {
      asked = screen;
      asked_with = params;
    });
    frames(2);
  }
  ~WorldTest() override { messages().set_language("en"); }
  void frames(int count = 1) {
    while (count-- > 0) {
      app->tree().frame(1.0 / 60);
      app->tree().frame_drawn();
    }
  }
  void zoom(double zoom) {
    world->camera().restore_view({{"zoom", zoom}});
    frames(2);
  }
  void tap(Vec2 field_point) {
    world->camera().field_tapped(field_point);
    frames(40);
  }
  void double_tap(Vec2 view_point) {
    for (int i = 0; i < 4; ++i) {
      app->tree().input().touch(0, view_point, i % 2 == 0);
      frames(5);
    }
  }
  std::string card_text() const {
    std::string text;
    if (!world->card().visible()) return text;
    for (const Label* label : world->card().all_below<Label>()) {
      text += std::string(label->text().shown()) + "\n";
    }
    return text;
  }
  void press_on(std::string_view button) {
    Control* found = world->find<Control>(button);
    ASSERT_TRUE(found) << button;
    for (const bool down : {true, false}) {
      app->tree().input().button(found->view_rect().centre(), down);
      frames();
    }
  }
  void save(const std::string& name) {
    app->frame(1.0 / 60);
    keep_picture(app->picture(), name);
  }

  // On all bases, with a squad of every other player on its way.
  void settle_players() {
    constexpr std::array NAMES{"Vega", "Nord", "Osprey", "Lynx"};
    const double now = game().now();
    const auto targets = WorldMap::nearest(game().core, {WorldSite::Kind::CAMP});
    size_t number = 0;
    for (const WorldSite* site : WorldMap::nearest(game().core, {WorldSite::Kind::BASE})) {
      const std::string id = std::to_string(number);
      net().others.players.set(id, Dict{{"id", id},
                                        {"name", NAMES[number % 4]},
                                        {"cell", List{site->cell.x, site->cell.y}},
                                        {"site", site->id},
                                        {"hq", 8 + 5 * int(number % 4)},
                                        {"online", number % 4 != 1}});
      game().claim_site(site->id, id);
      if (number % 2) {
        const double there = net().others.game_time(0);  // the server's clock on the game's
        net().others.marches.set(id, List{Dict{{"id", 1},
                                               {"kind", "camp"},
                                               {"site", targets[number % targets.size()]->id},
                                               {"phase", "go"},
                                               {"depart", now - there - 40},
                                               {"arrive", now - there + 60},
                                               {"travel", 100},
                                               {"units", 300}}});
      }
      ++number;
    }
    net().changed();
  }

  // Where the map is steepest.
  void settle_hillsides() {
    constexpr int APART = 12;
    for (int y = 10; y < WorldMap::SIZE - 10; y += APART) {
      for (int x = 10; x < WorldMap::SIZE - 10; x += APART) {
        const Cell home{x, y};
        const WorldRelief& land = WorldMap::relief();
        if (land.water(home.centre()) > -3 || land.unevenness(home, 2) < 0.7) continue;
        if (!WorldMap::sites_near(home.centre(), 10).empty()) continue;
        const std::string id = std::to_string(x) + "_" + std::to_string(y);
        net().others.players.set(id, Dict{{"id", id}, {"name", id}, {"cell", List{x, y}}});
      }
    }
    net().changed();
  }

  Owner watcher;
  std::string asked;
  View<> asked_with;
  std::unique_ptr<App> app;
  WorldView* world = nullptr;
};

Vec2 middle_of(const WorldSite& site) {
  return IsoV2Math::project(site.cell.centre());
}

TEST_F(WorldTest, first_tap_chooses_second_closes_and_button_leads_to_the_march) {
  open();
  const WorldSite& camp = site_of(WorldSite::Kind::CAMP);
  tap(middle_of(camp));
  EXPECT_EQ(world->selected(), camp.id);
  EXPECT_NE(card_text().find("Raider power"), std::string::npos) << card_text();
  tap(middle_of(site_of(WorldSite::Kind::FIELD, "gold")));
  EXPECT_EQ(world->selected(), "");
  EXPECT_FALSE(world->card().visible());

  tap(middle_of(camp));
  EXPECT_TRUE(UiBack::back());
  EXPECT_EQ(world->selected(), "");
  frames();

  tap(middle_of(camp));
  press_on("march");
  EXPECT_EQ(asked, "screen.march");
  EXPECT_EQ(asked_with.view("site"), camp.id);
  EXPECT_EQ(world->selected(), "");
}

// Of two quick taps beside what is chosen, the first one closes its card.
TEST_F(WorldTest, double_taps_choose_another_site_and_open_nothing_again) {
  open();
  const WorldSite& camp = site_of(WorldSite::Kind::CAMP);
  const std::pair<std::string, std::string> cases[] = {
      {"", camp.id}, {std::string(WorldKeys::HOME), camp.id}, {camp.id, ""}};
  for (const auto& [chosen, then] : cases) {
    SCOPED_TRACE(chosen);
    world->focus(camp.id);
    frames(60);
    world->select(chosen, false);
    frames(2);
    double_tap(world->to_view(middle_of(camp)));
    EXPECT_EQ(world->selected(), then);
    frames(30);
  }
  // From far away a tap comes closer, but not the second one of those that close a card.
  constexpr double FAR = 0.1;
  zoom(FAR);
  world->select(WorldKeys::HOME, false);
  frames(2);
  const Vec2 at = app->tree().view_size() * Vec2{0.5, 0.8};
  double_tap(at);
  EXPECT_EQ(world->selected(), "");
  frames(30);
  EXPECT_DOUBLE_EQ(world->camera().zoom(), FAR);
  double_tap(at);
  frames(30);
  EXPECT_GT(world->camera().zoom(), FAR);
}

TEST_F(WorldTest, ruins_go_where_somebody_settles) {
  open();
  const auto* things = world->find<WorldSites>("Objects");
  ASSERT_TRUE(things && things->has("decor0"));
  const Cell ruin = Cell::of(WorldLook::now().decor().front().point);
  net().others.players.set("ann", Dict{{"id", "ann"}, {"cell", List{ruin.x + 2, ruin.y}}});
  net().changed();
  EXPECT_FALSE(things->has("decor0"));
  EXPECT_TRUE(things->has("decor20"));
}

// Beside everything that is seen, reaches are counted on the screen, whatever the zoom.
TEST_F(WorldTest, near_misses_mean_the_nearest) {
  open();
  net().others.players.set("ann", Dict{{"id", "ann"}, {"cell", List{1, 1}}, {"hq", 12}});
  net().changed();
  const Vec2 base = IsoV2Math::project({1.5, 1.5}, 0.8);  // alone in its corner
  for (const double z : {0.21, 0.4}) {
    zoom(z);
    EXPECT_EQ(world->pick(base + Vec2{-108 / z, 0}), "p:ann") << z;
    EXPECT_EQ(world->pick(base + Vec2{-116 / z, 0}), "") << z;
  }
}

// Whatever of a thing is seen answers for it, from near and far.
TEST_F(WorldTest, walls_roofs_ground_and_plates_answer) {
  constexpr struct {
    bool hilly, online;
  } CASES[] = {{false, false}, {false, true}, {true, false}, {true, true}};
  for (const auto [hilly, online] : CASES) {
    SCOPED_TRACE(std::string(hilly ? "hilly" : "flat") + (online ? ", online" : ""));
    const ReliefWorld hills(hilly);
    open();
    if (online) settle_players();
    if (online && hilly) settle_hillsides();
    const auto& sites = *world->find<WorldSites>("Objects");
    std::vector<std::pair<std::string, Vec2>> things{
        {"home", WorldRoutes::home_point(game().core)}};
    for (const WorldSite& site : WorldMap::sites()) {
      if (sites.has(site.id)) things.emplace_back(site.id, site.cell.centre());
    }
    for (const auto& [id, player] : net().others.players) {
      things.emplace_back("p:" + std::string(id), WorldRoutes::player_point(player));
    }
    for (const double z : {0.22, 0.62, 1.0, 2.2}) {
      zoom(z);
      int plates = 0, opened = 0, seen = 0, answered = 0;
      for (const auto& [key, centre] : things) {
        const WorldPlate& plate = *sites.plate(key);
        if (plate.visible()) {
          const Rect room = plate.room(plate.shown()).grown(-1);
          for (const Vec2 at : {room.position(), room.centre(), room.end()}) {
            ++plates;
            opened += world->pick(plate.position() + at / z) == key;
          }
        }
        const auto look = [&](Vec2 point) {
          const std::string found = world->pick(point);
          EXPECT_NE(found, "") << key << " at " << z;
          ++seen;
          answered += found == key;
        };
        const double reach = WorldSites::mark_reach(key) - 0.05;
        for (double x = -1; x <= 1; x += 0.2) {
          for (double y = -1; y <= 1; y += 0.2) {
            look(on_ground(centre + Vec2{x, y} * reach));
          }
        }
        for (const Sprite* sprite : sites.find(key)->all_below<Sprite>()) {
          const Rect drawn = sprite->drawn_rect();
          const Transform to_field = sprite->transform_to(*world), back = to_field.inverse();
          for (int i = 0; i < 400; ++i) {
            const Vec2 at =
                to_field * (drawn.position() + drawn.size() * Vec2{i % 20 / 20.0, i / 20 / 20.0});
            // Small pictures of homes are true to a px or two.
            constexpr Vec2 RIM[] = {{-2, 0}, {2, 0}, {0, -2}, {0, 2}};
            if (std::ranges::all_of(RIM,
                                    [&](Vec2 off) { return sprite->covers(back * (at + off)); }))
              look(at);
          }
        }
      }
      EXPECT_EQ(opened, plates) << z;
      // The rest lies behind plates and neighbours, who stand higher on hills.
      EXPECT_GT(answered, seen * (z < 0.5 ? 0.85 : hilly ? 0.98 : 0.99)) << z;
    }
    app = nullptr;
  }
}

TEST_F(WorldTest, squad_can_be_followed_and_called_back) {
  open();
  Dict state = game().core.state.copy();
  const WorldSite& field = site_of(WorldSite::Kind::FIELD, "gold");
  state.set("marches", List{march_to(field, 7, "work", game().now())});
  game().load_state(state);
  frames(2);
  tap(middle_of(field));
  EXPECT_EQ(world->selected(), "m7");
  press_on("recall");
  EXPECT_EQ(world->selected(), "m7");
  EXPECT_NE(card_text().find("Returning"), std::string::npos) << card_text();
  EXPECT_FALSE(world->card().find("recall"));
  state.set("marches", List());
  game().load_state(state);
  frames(2);
  EXPECT_EQ(world->selected(), "");
}

// Nothing tells the map when raiders are back.
TEST_F(WorldTest, what_time_alone_changes_is_seen) {
  FastClock time;
  const ClockInUse in_use(time);
  open();
  const WorldSite& field = site_of(WorldSite::Kind::FIELD, "gold");
  const WorldSite& camp = site_of(WorldSite::Kind::CAMP);
  const auto colour = [&] { return world->find<Element>(camp.id)->tint(); };
  Dict state = game().core.state.copy();
  state.set("marches", List{march_to(field, 7, "work", game().now())});
  state.set("world", Dict{{"camps", Dict{{camp.id, game().now() + 60}}}});
  game().load_state(state);
  tap(middle_of(field));
  EXPECT_EQ(world->selected(), "m7");
  EXPECT_NE(colour(), Color());
  time.skip(61);
  frames(2);
  EXPECT_EQ(colour(), Color()) << "the raiders are back";
  const double before = game().now() - 30;
  game().set_clock_within(before, before);
  frames(2);
  EXPECT_NE(colour(), Color()) << "the clock was wrong";

  // From afar, too, where each camp is a dot.
  state.set("marches", List());
  state.set("world", Dict{{"camps", Dict{{camp.id, game().now() + 60}}}});
  game().load_state(state);
  zoom(0.19);
  const auto dot = [&] {
    frames(2);
    app->frame(1.0 / 60);
    const Pixels picture = app->picture();
    const Vec2 at = world->to_view(middle_of(camp)) * (picture.width() / 720.0);
    return picture.at(int(at.x), int(at.y));
  };
  const Texel faded = dot();
  EXPECT_EQ(dot(), faded);
  time.skip(200);
  EXPECT_NE(dot(), faded);
}

// As on the page from which the squad is sent.
TEST_F(WorldTest, card_of_a_field_counts_what_makes_gathering_faster) {
  open();
  const WorldSite& field = site_of(WorldSite::Kind::FIELD, "gold");
  Dict state = game().core.state.copy();
  for (const double boost : {0.0, 0.5}) {
    state.set("boosts", Dict{{"gather_speed", Dict{{"pct", boost}, {"end", game().now() + 600}}}});
    game().load_state(state);
    world->select(field.id);
    frames(2);
    const std::string rate = Res::short_text(WorldMap::gather_rate(field.level) * (1 + boost));
    EXPECT_NE(card_text().find("Gathering: " + rate), std::string::npos) << card_text();
  }
}

TEST_F(WorldTest, what_is_there_no_more_is_not_chosen_any_more) {
  open();
  const WorldSite& field = site_of(WorldSite::Kind::FIELD, "gold");
  const auto squad_came_home = [&] { world->restore_state({{"selected", "m7"}}); };
  const auto player_has_left = [&] {
    net().others.players.set("ann", Dict{{"id", "ann"}, {"cell", List{60, 60}}});
    world->select("p:ann");
    EXPECT_TRUE(world->card().visible());
    net().others.players.remove("ann");
    net().changed();
  };
  for (const auto& happens :
       std::initializer_list<std::function<void()>>{squad_came_home, player_has_left}) {
    happens();
    frames(60);
    tap(middle_of(field));
    EXPECT_EQ(world->selected(), field.id) << "the first tap is heard";
    world->select({});
  }
}

// Nobody marches for minutes to find an ally at work, or a fight that he did not expect.
TEST_F(WorldTest, card_of_a_field_names_who_is_there) {
  open();
  const WorldSite& field = site_of(WorldSite::Kind::FIELD, "gold");
  net().others.players.set("ann", Dict{{"id", "ann"}, {"name", "Ann"}, {"cell", List{9, 9}}});
  Dict state = game().core.state.copy();
  state.set("alliance", Dict{{"id", 100}});
  for (const char* alliance : {"100", "101"}) {
    const View<> holder{{"who", "ann"}, {"until", game().now() + 600}, {"ally", alliance}};
    state.set("world", Dict{{"holders", Dict{{field.id, holder}}}});
    game().load_state(state);
    world->select(field.id);
    frames(2);
    const bool ally = alliance == std::string("100");
    EXPECT_NE(card_text().find(ally ? "Ann of your alliance" : "Ann holds the field"),
              std::string::npos)
        << card_text();
    EXPECT_EQ(world->card().find("march") != nullptr, !ally);
  }
}

// The record of a far field comes up to a minute after the squad that everybody sees there.
TEST_F(WorldTest, card_of_a_far_field_names_whose_flag_stands_there) {
  open();
  const WorldSite& field = site_of(WorldSite::Kind::FIELD, "gold");
  net().others.players.set("ann", Dict{{"id", "ann"}, {"name", "Ann"}, {"cell", List{9, 9}}});
  net().others.marches.set("ann", List{march_to(field, 7, "work", game().now())});
  Dict state = game().core.state.copy();
  state.set("alliance", Dict{{"id", 100}});
  for (const bool ally : {false, true}) {
    const Dict people = ally ? Dict{{"ann", Dict{{"rank", 1}}}} : Dict();
    state.set("guild", Dict{{"people", people}});
    game().load_state(state);
    world->select(field.id);
    frames(2);
    EXPECT_NE(card_text().find(ally ? "Ann of your alliance" : "Ann holds the field"),
              std::string::npos)
        << card_text();
  }
}

// The record still names Boris of the own alliance, whose squad is on its way home.
TEST_F(WorldTest, card_of_a_far_field_forgets_whoever_has_left) {
  open();
  const WorldSite& field = site_of(WorldSite::Kind::FIELD, "gold");
  for (const char* name : {"Ann", "Boris"})
    net().others.players.set(name, Dict{{"id", name}, {"name", name}, {"cell", List{9, 9}}});
  const View<> holder{{"who", "Boris"}, {"until", game().now() + 600}, {"ally", "100"}};
  Dict state = game().core.state.copy();
  state.set("alliance", Dict{{"id", 100}});
  state.set("world", Dict{{"holders", Dict{{field.id, holder}}}});
  game().load_state(state);
  net().others.marches.set("Boris", List{march_to(field, 7, "back", game().now())});
  for (const bool taken : {false, true}) {
    if (taken) net().others.marches.set("Ann", List{march_to(field, 8, "work", game().now())});
    world->select({});
    world->select(field.id);
    frames(2);
    EXPECT_EQ(card_text().find("Boris"), std::string::npos) << card_text();
    EXPECT_EQ(card_text().find("Ann holds the field") != std::string::npos, taken) << card_text();
    EXPECT_TRUE(world->card().find("march"));
  }
}

// Targets from saves, links and servers may name what is not, or no longer, there.
TEST_F(WorldTest, unknown_places_leave_the_view_alone) {
  open();
  const Vec2 before = world->camera().position();
  for (const char* key : {"p:nobody", "m99", "s99999", "nonsense", "p:"}) {
    world->focus(key);
    frames(40);
    EXPECT_EQ(world->selected(), "") << key;
    EXPECT_EQ(world->camera().position(), before) << key;
  }
  world->restore_state({{"camera", List{1e9, -1e300}}, {"zoom", -4}, {"selected", "m99"}});
  frames(3);
  EXPECT_TRUE(world->camera().pan_bounds().grown(1).contains(world->camera().position()));

  net().others.players.set("x", Dict{{"id", "x"}, {"cell", List{1e300, "a"}}, {"hq", -5}});
  net().others.players.set("y", Dict{{"id", "y"}, {"cell", 3}});
  net().others.marches.set("x", List{Dict{{"id", 1}, {"phase", "go"}, {"site", "s99999"}}, 5});
  net().others.marches.set("gone", List{Dict{{"id", 1}, {"phase", "back"}}});
  net().changed();
  world->focus("p:x");
  frames(40);
  net().others.players.clear();
  net().changed();
  frames(2);
  EXPECT_FALSE(world->card().visible());
}

TEST_F(WorldTest, card_and_its_site_stay_between_header_and_footer) {
  for (const auto& [width, height] : {std::pair{720, 1560}, {1560, 720}, {1280, 720}, {960, 720}}) {
    for (const char* language : {"en", "ru"}) {
      open(width, height);
      messages().set_language(language);
      for (const WorldSite* site :
           {&site_of(WorldSite::Kind::CAMP), &site_of(WorldSite::Kind::BASE),
            &site_of(WorldSite::Kind::FIELD, "steel")}) {
        world->select({});
        world->select(site->id);
        frames(60);
        const Vec2 view = app->tree().view_size();
        const Rect free = WorldPopup::free_room(view), card = world->card().view_rect();
        const std::string where =
            std::string(language) + " " + std::to_string(width) + " " + site->id;
        EXPECT_TRUE(free.grown(1).encloses(card))
            << where << ": " << card.y << " to " << card.bottom();
        const Vec2 middle = world->to_view(middle_of(*site));
        EXPECT_TRUE(free.contains(middle)) << where;
        const double reach = WorldSites::mark_reach(site->id);
        const Vec2 foot = world->to_view(on_ground(site->cell.centre() + Vec2{reach, reach}));
        EXPECT_LT(foot.y, free.bottom() + 10) << where;
        EXPECT_FALSE(card.contains(middle)) << where;
      }
      save("world_card_" + std::string(language) + "_" + std::to_string(width));
      app = nullptr;
    }
  }
}

TEST_F(WorldTest, whoever_taps_or_pans_beyond_the_map_still_sees_it) {
  open(1280, 720);
  const auto seen = [this] {
    for (const Vec2 part : {Vec2{0.3, 0.3}, {0.7, 0.3}, {0.3, 0.7}, {0.7, 0.7}}) {
      const Rect view = world->camera().seen_rect();
      const Vec2 cell = IsoV2Math::unproject(view.position() + view.size() * part);
      if (Rect{0, 0, WorldMap::SIZE, WorldMap::SIZE}.contains(cell)) return true;
    }
    return false;
  };
  for (const Vec2 way : {Vec2{1, 1}, {1, -1}, {-1, 1}, {-1, -1}}) {
    world->camera().focus_on(IsoV2Math::project({64, 64}), 0.1, 0);
    frames(2);
    world->camera().field_tapped(IsoV2Math::project({64, 64}) + way * Vec2{3500, 1800});
    frames(60);
    EXPECT_TRUE(seen()) << way.x << " " << way.y;
    for (int i = 0; i < 40; ++i) world->camera().pan_by(way * 400);
    frames(2);
    EXPECT_TRUE(seen()) << way.x << " " << way.y;
  }
}

// On an upright phone no card fits beside the open drawer.
TEST_F(WorldTest, cards_and_the_open_drawer_do_not_cover_each_other) {
  open(720, 1280);
  const WorldSite& camp = site_of(WorldSite::Kind::CAMP);
  Dict state = game().core.state.deep_copy();
  state.set("marches", List{march_to(camp, 7, "go", game().now())});
  game().load_state(state);
  frames(2);
  Control* drawer = app->tree().root().add<Control>();
  drawer->place({0, 300, 390, 200});
  UiCover::add(drawer);
  for (const std::string& key : {camp.id, std::string("m7")}) {
    const bool squad = key != camp.id;
    const Vec2 middle = squad ? on_ground(WorldRoutes::march_point(
                                    game().core, game().core.list<March>("marches")[0]))
                              : middle_of(camp);
    world->select(key, false);
    world->camera().nudge_to(middle, 0);
    frames(2);
    const Rect card = world->card().view_rect();
    EXPECT_FALSE(card.overlaps(drawer->view_rect())) << key;
    EXPECT_FALSE(card.contains(world->to_view(middle))) << key;
  }
}

TEST(PlayerSearch, lists_beginnings_first_and_bots_only_when_asked_for) {
  Dict players;
  const auto add = [&players](std::string_view name, bool online, bool bot) {
    players.set(name, Dict{{"name", name}, {"online", online}, {"bot", bot}});
  };
  add("Stalwart", true, false), add("Tank 10", true, false), add("tank 2", false, false);
  add("Beta", true, true);
  const auto found = [&players](std::string_view query) {
    std::string names;
    for (const SearchMatch& match : PlayerSearch::matches(query, players, "Takeda")) {
      names += match.name + ", ";
    }
    return names;
  };
  EXPECT_EQ(found(" "), "Stalwart, Tank 10, ");
  EXPECT_EQ(found(" TA "), "Takeda, tank 2, Tank 10, Beta, Stalwart, ");
  EXPECT_EQ(found("nobody"), "");
  for (int i = 0; i < 25; ++i) add("Wolf " + std::to_string(i), true, false);
  EXPECT_EQ(PlayerSearch::matches("wolf", players, "").size(), PlayerSearch::LIMIT);
}

// However many live there, no plate covers another, and the player's own name always shows.
TEST_F(WorldTest, plates_make_room_for_each_other) {
  open(1920, 1080);
  settle_players();
  const std::string name = game().core.section<Profile>("profile").text("name", "General");
  for (const double z : {0.21, 0.3, 0.45, 0.62}) {
    zoom(z);
    std::vector<Rect> taken;
    bool own = false;
    for (const WorldPlate* plate : world->all_below<WorldPlate>()) {
      if (!plate->visible() || plate->title().empty()) continue;
      own |= plate->title() == name && plate->shown() == WorldPlate::Part::ALL;
      const Rect room = plate->room(plate->shown()).moved(plate->position() * z);
      for (const Rect& other : taken) EXPECT_FALSE(room.overlaps(other)) << plate->title();
      taken.push_back(room);
    }
    EXPECT_TRUE(own) << z;
    EXPECT_GT(taken.size(), 10u) << z;
  }
}

TEST_F(WorldTest, search_leads_to_a_base) {
  Features::reveal_all(true);
  open(720, 1560);
  settle_players();
  press_on("Search");
  app->tree().input().type("osp");
  frames(30);
  save("world_search");
  auto* rows = world->find<Column>("Found");
  ASSERT_GT(rows->child_count(), 0u);
  static_cast<Button*>(rows->children()[0])->pressed();
  frames(60);
  EXPECT_TRUE(WorldKeys::is_player(world->selected())) << world->selected();
  EXPECT_NE(card_text().find("Osprey"), std::string::npos);
}

TEST_F(WorldTest, many_bases_from_further_away_are_few_draw_calls) {
  open();
  settle_players();
  zoom(0.25);
  app->frame(1.0 / 60);
  EXPECT_LT(app->screen().renderer().counts().draw_calls, 80u);
}

TEST_F(WorldTest, what_other_bases_hide_is_not_painted) {
  for (const auto [relief, near] : {std::pair(false, 0.62), {false, 0.4}, {true, 0.62}}) {
    std::optional<ReliefWorld> hills;
    if (relief) hills.emplace();
    open();
    const Cell middle = game().core.home_cell;
    std::vector<Cell> settled{middle};
    for (int i = 0; i < 100; ++i) {
      const std::string id = std::to_string(i);
      const Cell cell{middle.x + i % 10 * 3 - 15, middle.y + i / 10 * 4 - 20};
      settled.push_back(cell);
      net().others.players.set(
          id, Dict{{"id", id}, {"cell", List{cell.x, cell.y}}, {"hq", 1 + i % 30}});
    }
    net().changed();
    zoom(near);
    const auto painted = [&] {
      app->frame(0);
      double screens = 0;
      for (const Renderer::Painted& call : app->screen().renderer().painted())
        screens += call.screens;
      return std::pair(screens, app->picture());
    };
    const auto [less, cut] = painted();
    const auto homes = world->all_below<HomePicture>();
    EXPECT_GT(homes.size(), 20u);
    for (HomePicture* home : homes) HomePictures::hide_covered({home});
    world->find<WorldGround>("Ground")->pave(settled, {});
    const auto [more, whole] = painted();
    EXPECT_LT(less, more - 0.2) << relief;
    EXPECT_LT(share_changed(cut, whole, 12), 1e-4) << relief;
    app = nullptr;
  }
}

TEST_F(WorldTest, a_lost_graphics_context_leaves_nothing_empty) {
  for (const bool relief : {false, true}) {
    std::optional<ReliefWorld> hills;
    if (relief) hills.emplace();
    open(1280, 720);
    settle_players();
    for (const double z : {0.62, 0.3, 0.1}) {
      zoom(z);
      app->frame(0);
      const Pixels before = app->picture();
      app->screen().renew_context();
      app->frame(0);
      // Squads and water move on.
      EXPECT_LT(share_changed(before, app->picture(), 90), 0.01) << relief << " at " << z;
    }
    app = nullptr;
  }
}

TEST_F(WorldTest, pictures_from_near_and_far) {
  struct Shot {
    const char* name;
    int width, height;
    double zoom;
    bool online;
    const char* language;
  };
  for (const Shot& shot : {Shot{"world", 1080, 2340, 0.7, true, "en"},
                           Shot{"world_wide", 1920, 1080, 0.62, false, "en"},
                           Shot{"world_mid", 1080, 2340, 0.27, false, "ru"},
                           Shot{"world_mid_online", 1920, 1080, 0.3, true, "en"},
                           Shot{"world_far", 1080, 2340, 0.16, false, "en"},
                           Shot{"world_wide_far", 1920, 1080, 0.1, true, "ru"}}) {
    open(shot.width, shot.height);
    messages().set_language(shot.language);
    const double now = game().now();
    const WorldSite &camp = site_of(WorldSite::Kind::CAMP),
                    &field = site_of(WorldSite::Kind::FIELD, "gold"),
                    &base = site_of(WorldSite::Kind::BASE);
    Dict state = game().core.state.copy();
    state.own_dict("profile").set("name", "Kestrel");
    state.set("marches", List{march_to(camp, 1, "go", now), march_to(field, 2, "work", now)});
    state.own_dict("war").set("attacks", List{Dict{{"id", 1},
                                                   {"site", base.id},
                                                   {"troops", Dict{{"tank_1", 50}}},
                                                   {"depart", now - 60},
                                                   {"arrive", now + 40}}});
    game().load_state(state);
    if (shot.online) settle_players();
    zoom(shot.zoom);
    if (shot.zoom > 0.5) world->select(camp.id);
    frames(90);
    save(shot.name);
    app = nullptr;
  }
}

}  // namespace
}  // namespace kelbrin
