// Everything that the HUD can show at once, in views of every shape: no part covers another or
// leaves the view. Pictures: hud_*.png.
#include "base/action_bar.h"
#include "core/format.h"
#include "engine/device.h"
#include "game/dev_states.h"
#include "game/rules/world_map.h"
#include "player.h"
#include "shell/alarm_lamp.h"
#include "shell/hud_footer.h"
#include "shell/hud_rail.h"
#include "shell/march_panel.h"
#include "shell/news_banner.h"
#include "world/world_popup.h"
#include "world/world_view.h"

namespace kelbrin {
namespace {

// What the device takes of the view, in view units.
class Notched : public Device {
 public:
  Rect window() const override { return {0, 0, view.x, view.y}; }
  Rect safe_area() const override {
    return {taken.left, taken.top, view.x - taken.left - taken.right,
            view.y - taken.top - taken.bottom};
  }
  Vec2 view;
  Edges taken;
};

class HudPlaces : public Player {
 protected:
  void SetUp() override {
    Player::SetUp();
    open_game();
    before_ = replace_device(&device);
  }
  void TearDown() override { replace_device(before_); }

  void hold(Vec2 view, const Edges& taken = {}) {
    device.view = view;
    device.taken = taken;
    program->app().resize(int(view.x), int(view.y));
    tree().view_resized();
    frames(1);
  }
  // Long names, large numbers, a raid, squads and news.
  void open_everything() {
    const double now = game().now();
    Dict state = DevStates::mid_game();
    state.set("clock", now);
    state.set("res", Dict{{"gold", 12.4e6}, {"steel", 8.2e6}, {"oil", 64e4}, {"diamonds", 143200}});
    state.set("troops", Dict{{"inf_9", 90000}, {"tank_8", 40000}});
    state.own_dict("quests").set("main", 8);
    state.own_dict("war").set("attacks",
                              List{Dict{{"id", ++raids_}, {"level", 24}, {"arrive", now + 134}}});
    List marches;
    const std::vector<const WorldSite*> sites =
        WorldMap::nearest(game().core, {WorldSite::Kind::CAMP, WorldSite::Kind::FIELD});
    for (int i = 0; i < 4; ++i) {
      marches.add(Dict{{"id", i + 1},
                       {"kind", sites[i]->kind == WorldSite::Kind::CAMP ? "camp" : "field"},
                       {"site", sites[i]->id},
                       {"phase", "go"},
                       {"troops", Dict{{"inf_9", 40}}},
                       {"depart", now - 300},
                       {"arrive", now + 6000}});
    }
    state.set("marches", marches);
    game().load_state(state);
    net().chat.world_chat =
        List{Dict{{"id", 1}, {"name", "Granite"}, {"text", "who joins the rally on the fort?"}},
             Dict{{"id", 2}, {"name", "Sights-of-the-World"}, {"text", "on my way, 400 tanks"}}};
    net().chat.world_chat_changed();
    auto& news = *hud().all_below<NewsBanner>()[0];
    while (!news.showing().empty()) tree().frame(1);
    game().news_posted(
        Dict{{"kind", "home"},
             {"title", "Squad returned"},
             {"text", "From Ore field: loot is in the warehouse."},
             {"loot", Dict{{"diamonds", 12}, {"gold", 1.2e6}, {"steel", 234e3}, {"oil", 34e4}}}});
    hud().drawer().show_page(MarchPanel::PAGE_WORLD);
    hud().drawer().set_open(true);
    hud().set_badge("screen.mail", 99);
    hud().show_toast("Connection lost: you can only look around for now"_t);
    frames(30);
  }

  struct Part {
    std::string_view name;
    Rect place;
  };
  std::vector<Part> parts() {
    std::vector<Part> all = {{"rail", hud().all_below<HudRail>()[0]->view_rect()},
                             {"hint", hud().all_below<AlarmLamp>()[0]->shown_rect()}};
    const Rect footer = hud().all_below<HudFooter>()[0]->view_rect();
    all.push_back({"footer", footer.united(seen("FieldToggle")->view_rect())});
    for (const char* name : {"Avatar", "gold", "steel", "oil", "diamonds", "NewsCard", "DrawerBody",
                             "DrawerHandle", "QuestStrip", "ChatBar", "Mail", "Toast"}) {
      Control* part = seen(name);
      EXPECT_TRUE(part) << name;
      if (part) all.push_back({name, part->view_rect()});
    }
    return all;
  }

  Notched device;

 private:
  Device* before_ = nullptr;
  int raids_ = 0;
};

TEST_F(HudPlaces, nothing_covers_another) {
  constexpr Vec2 VIEWS[] = {{720, 720},  {720, 960},  {720, 1280}, {720, 1560}, {960, 720},
                            {1080, 720}, {1280, 720}, {1560, 720}, {2500, 720}};
  for (const char* language : {"en", "ru"}) {
    lang().set_locale(language);
    for (const Vec2 view : VIEWS) {
      const bool upright = view.y >= view.x;
      for (const Edges& taken : {Edges{}, upright ? Edges{0, 60, 0, 40} : Edges{80, 0, 80, 30}}) {
        SCOPED_TRACE(language + fill(" %d x %d", {int(view.x), int(view.y)}) +
                     (taken == Edges{} ? "" : " with a notch"));
        hold(view, taken);
        open_everything();
        const Rect free{taken.left, taken.top, view.x - taken.left - taken.right,
                        view.y - taken.top};
        const std::vector<Part> all = parts();
        for (const Part& part : all) {
          EXPECT_FALSE(part.place.empty()) << part.name;
          const bool at_edge = part.name == "footer" || part.name.starts_with("Drawer");
          EXPECT_TRUE(at_edge || free.encloses(part.place)) << part.name;
          for (const Part& other : all) {
            const Rect shared = part.place.clipped(other.place);
            // Handle and body of the drawer share an edge.
            EXPECT_TRUE(&part >= &other || shared.w <= 2 || shared.h <= 2)
                << part.name << " and " << other.name << ": " << shared.w << " x " << shared.h;
          }
        }
        if (lang().locale() == "ru" && taken == Edges{}) {
          save(fill("hud_%dx%d", {int(view.x), int(view.y)}));
        }
      }
    }
  }
}

TEST_F(HudPlaces, what_is_awaited_makes_room_for_a_drawer_that_grows) {
  hold({720, 960});
  game().load_state(DevStates::mid_game());
  hud().drawer().show_page(MarchPanel::PAGE_WORLD);
  hud().drawer().set_open(true);
  frames(30);
  hud().keep_toast("Waiting for Granite to accept the duel");
  hud().drawer().show_page(MarchPanel::PAGE_BASE);
  frames(30);
  EXPECT_FALSE(seen("Toast")->view_rect().overlaps(seen("DrawerBody")->view_rect()));
}

TEST_F(HudPlaces, cards_on_the_world_map_stand_beside_the_drawer) {
  constexpr Vec2 VIEWS[] = {{720, 720}, {768, 720},  {792, 720},  {720, 792}, {720, 960},
                            {960, 720}, {720, 1040}, {1280, 720}, {1560, 720}};
  tap("FieldToggle");
  ASSERT_TRUE(until([this] { return !shell().switching(); }));
  auto& world = *shell().field()->as<WorldView>();
  for (const char* language : {"en", "ru"}) {
    lang().set_locale(language);
    for (const Vec2 view : VIEWS) {
      hold(view);
      open_everything();
      for (const std::string& key :
           {WorldMap::nearest(game().core, {WorldSite::Kind::CAMP}).at(9)->id, std::string("m1")}) {
        for (const bool open : {false, true}) {
          const std::string name =
              fill("world_%s_%dx%d_%s%s", {language, int(view.x), int(view.y),
                                           key == "m1" ? "squad" : "camp", open ? "_drawer" : ""});
          SCOPED_TRACE(name);
          hud().drawer().set_open(open);
          world.focus(key);
          frames(60);
          const Rect card = world.card().view_rect();
          EXPECT_FALSE(card.empty());
          for (const char* part : {"DrawerBody", "DrawerHandle", "QuestStrip", "screen.hunt"}) {
            const Control* other = seen(part);
            EXPECT_FALSE(other && card.overlaps(other->view_rect())) << part;
          }
          if (key == "m1") save(name);
        }
      }
    }
  }
}

TEST_F(HudPlaces, actions_of_a_building_stand_beside_the_drawer) {
  for (const Vec2 view : {Vec2{720, 1280}, {720, 1560}, {1280, 720}}) {
    hold(view);
    open_everything();
    hud().drawer().show_page(MarchPanel::PAGE_BASE);
    hud().go_to("slot:hq");
    frames(90);
    auto* bar = shell().field()->all_below<BaseActionBar>()[0];
    ASSERT_FALSE(bar->all_below<Button>().empty());
    for (const Button* action : bar->all_below<Button>()) {
      for (const char* part : {"DrawerBody", "DrawerHandle", "QuestStrip", "screen.hunt"}) {
        EXPECT_FALSE(action->view_rect().overlaps(seen(part)->view_rect()))
            << view.x << ' ' << part;
      }
    }
  }
}

}  // namespace
}  // namespace kelbrin
