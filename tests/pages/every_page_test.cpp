// What holds for every page.
#include "core/format.h"
#include "core/random.h"
#include "engine/scenes.h"
#include "game/catalogue/pages.h"
#include "game/rules/world_map.h"
#include "kit/page_body.h"
#include "page_test.h"

namespace kelbrin {
namespace {

// What lies behind the first view of a page.
constexpr std::pair<PageName, std::string_view> INNER_VIEWS[] = {
    {"screen.troops", "hospital"},  {"screen.troops", "tank"},     {"screen.heroes", "squad"},
    {"screen.heroes", "recruit"},   {"screen.store", "diamonds"},  {"screen.store", "supply"},
    {"screen.store", "merchant"},   {"screen.store", "vip"},       {"screen.inventory", "speed"},
    {"screen.inventory", "other"},  {"screen.alliance", "rally"},  {"screen.alliance", "help"},
    {"screen.alliance", "tech"},    {"screen.alliance", "gifts"},  {"screen.alliance", "store"},
    {"screen.alliance", "members"}, {"screen.alliance", "rating"}, {"screen.events", "marauders"},
    {"screen.events", "drill"},     {"screen.events", "muster"},   {"screen.speedup", "build:hq"},
};

class EveryPage : public PageTest {
 protected:
  void open_all() {
    for (const HudScreen& screen : HUD_SCREENS) {
      if (scenes().exists(screen.scene)) try_out(PageName::find(screen), 3);
    }
    for (const auto& [screen, tab] : INNER_VIEWS) try_out(screen, tab);
  }
  void try_out(PageName screen, const Value& tab) {
    SCOPED_TRACE(std::string_view(screen));
    window->open(screen, {{"id", -5}, {"tab", tab}, {"timer", tab}, {"site", "nowhere"}});
    frames(3);
    game().changed(std::string(ChangeTopic::ALL));
    frames(3);
    EXPECT_TRUE(window->page());
  }
  static void each(const std::function<void(PageName screen, std::string_view tab)>& check) {
    for (const HudScreen& screen : HUD_SCREENS) check(PageName::find(screen), "");
    for (const auto& [screen, tab] : INNER_VIEWS) check(screen, tab);
  }
};

TEST_F(EveryPage, is_whole_in_every_shape) {
  Features::reveal_all(true);
  for (const char* item : {"speed_1m", "speed_8h", "build_5m"})
    state.own_dict("items").set(item, 90);
  game().load_state(state);
  const std::string camp = WorldMap::nearest(game().core, {WorldSite::Kind::CAMP}).at(0)->id;
  each([&](PageName screen, std::string_view tab) {
    const std::string name(screen->id.substr(screen->id.find('.') + 1));
    check_shapes(name + " " + std::string(tab), screen,
                 {{"tab", tab}, {"timer", "build:hq"}, {"site", camp}});
  });
}

// Whoever taps at one spot again and again goes on meeting the same row.
TEST_F(EveryPage, stands_still_when_it_is_filled_again) {
  Features::reveal_all(true);
  const auto places = [this] {
    std::vector<double> all;
    for (const Button* one : window->all_below<Button>()) all.push_back(one->view_rect().y);
    return all;
  };
  each([&](PageName screen, std::string_view tab) {
    for (const Vec2 view : {Vec2{720, 720}, Vec2{720, 1280}, Vec2{1280, 720}}) {
      app->tree().view(view, 1);
      open(screen, {{"tab", tab}, {"timer", "build:hq"}});
      for (const PageBody* body : window->all_below<PageBody>()) {
        ScrollBar& bar = body->area()->y_bar();
        bar.set_value(bar.room() / 2);
      }
      const std::vector<double> before = places();
      game().changed(std::string(ChangeTopic::ALL));
      frames(2);
      EXPECT_TRUE(std::ranges::equal(before, places(), nearly_equal))
          << std::string_view(screen) << " " << tab << " " << view.x << " x " << view.y;
    }
  });
}

// Whatever depends on how the device is held.
TEST_F(EveryPage, looks_after_turning_as_if_opened_so) {
  Features::reveal_all(true);
  const auto look = [this] {
    std::map<std::string, std::string> all;
    for (const Control* one : window->all_below<Control>()) {
      std::string text;
      if (const auto* label = one->as<Label>()) text = label->text().shown();
      if (const auto* button = one->as<Button>())
        text = "[" + std::string(button->text().shown()) + "]";
      if (text.empty() || !one->seen()) continue;
      const Rect at = one->view_rect();
      all[text] += kelbrin::fill(" %d %d", {std::lround(at.x), std::lround(at.y)});
    }
    return all;
  };
  each([&](PageName screen, std::string_view tab) {
    const View<> with{{"tab", tab}, {"timer", "build:hq"}};
    for (const auto& [before, after] : {std::pair{Vec2{720, 1560}, Vec2{1560, 720}},
                                        {{1560, 720}, {720, 1560}},
                                        {{960, 720}, {720, 960}}}) {
      app->tree().view(before, 1);
      open(screen, with);
      app->tree().view(after, 1);
      frames(20);
      const auto turned = look();
      open(screen, with);
      for (const auto& [text, at] : look()) {
        const auto found = turned.find(text);
        if (found == turned.end() || found->second != at)
          ADD_FAILURE() << std::string_view(screen) << " " << tab << " " << after.x << ": " << text
                        << at << " not " << (found == turned.end() ? "there" : found->second);
      }
    }
  });
}

// A second passes and something is earned: whatever looks the same hears the same tap at once.
TEST_F(EveryPage, knows_its_buttons_again_when_it_is_filled_by_itself) {
  Features::reveal_all(true);
  state.own_dict("res").set("steel", 0);
  struct Known {
    std::string looks;
    PressMark mark;
  };
  const auto look = [this] {
    std::vector<Known> all;
    for (Control* one : window->all_below<Control>()) {
      if (one->press_mark().empty() || !one->seen()) continue;
      const Rect place = one->view_rect();
      std::string looks = std::to_string(int(place.x)) + ", " + std::to_string(int(place.y)) + ": ";
      if (auto* button = one->as<Button>()) looks += button->text().shown();
      for (const Label* label : one->all_below<Label>()) looks += label->text().shown();
      all.push_back({looks, one->press_mark()});
    }
    return all;
  };
  each([&](PageName screen, std::string_view tab) {
    open(screen, {{"tab", tab}, {"timer", "build:hq"}});
    const std::vector<Known> before = look();
    Dict later = state.deep_copy();
    later.set("clock", state.num("clock") + 1);
    later.own_dict("res").set("steel", 1);
    game().load_state(later);
    frames(2);
    for (const Known& now : look()) {
      const auto same = std::ranges::find(before, now.looks, &Known::looks);
      if (same == before.end()) continue;
      EXPECT_EQ(same->mark, now.mark) << std::string_view(screen) << " " << tab << now.looks;
    }
  });
}

// Old saves lack sections, damaged ones hold something else there.
TEST_F(EveryPage, opens_over_a_state_with_missing_or_absurd_sections) {
  Features::reveal_all(true);
  const View<> whole = state.deep_copy();
  for (const Value& absurd : {Value(), Value(-7), Value("?"), Value(List{1, "x", List()}),
                              Value(Dict{{"hq", 1}, {"gold", "much"}, {"?", Dict()}})}) {
    Dict damaged;
    for (const auto& [key, value] : whole) {
      const bool kept = key == "clock" || key == "v";
      if (kept || !absurd.is_nothing()) damaged.set(key, kept ? value : absurd);
    }
    game().load_state(damaged.deep_copy());
    open_all();
  }
}

// The same, deeper down: single values are of another kind or absurd.
Value damaged(const Value& value, Random& random) {
  static const Value ABSURD[] = {Value(),         Value(-1),         Value(1e300),
                                 Value("%s%d\n"), Value(List{1, 2}), Value(Dict{{"id", -7}})};
  if (random.between(0, 1) < 0.06) return ABSURD[random.below(std::size(ABSURD))];
  if (value.is_dict()) {
    Dict copy;
    const View<> dict = value.dict();
    for (const auto& [key, one] : dict) copy.set(key, damaged(one, random));
    return copy;
  }
  if (!value.is_list()) return value;
  List copy;
  for (const Value& one : value.list()) copy.add(damaged(one, random));
  return copy;
}

TEST_F(EveryPage, opens_over_absurd_values) {
  Features::reveal_all(true);
  // As much as can be going on.
  const double now = state.num("clock");
  const std::string camp = WorldMap::nearest(game().core, {WorldSite::Kind::CAMP}).at(0)->id,
                    base = WorldMap::nearest(game().core, {WorldSite::Kind::BASE}).at(0)->id;
  const View<> army{{"inf_4", 40}, {"tank_4", 30}};
  const View<> report{{"win", true}, {"mine", army}, {"enemy", army}, {"a_losses", army}};
  state.set("mail", List{Dict{{"id", 1}, {"title", "Hi"}, {"attach", army}, {"time", now}},
                         Dict{{"id", 2}, {"kind", "report"}, {"report", report}}});
  state.set("wounded", army);
  state.set("training", Dict{{"barracks", Dict{{"troop", "inf_4"},
                                               {"count", 60},
                                               {"start", now - 60},
                                               {"end", now + 900},
                                               {"total", 960}}}});
  state.set("items", Dict{{"speed_1h", 4}, {"gold_1k", 12}, {"shard_kira", 7}, {"shield_8h", 1}});
  const View<> rally{{"id", 3},      {"leader", "Granite"}, {"site", camp},  {"level", 12},
                     {"start", now}, {"launch", now + 300}, {"power", 4800}, {"with", List()}};
  state.set("guild", Dict{{"rallies", List{rally}},
                          {"rally_log", List{Dict{{"site", base}, {"with", List{"A"}}}}}});
  state.set("war", Dict{{"attacks", List{Dict{{"id", 5},
                                              {"site", base},
                                              {"level", 11},
                                              {"troops", army},
                                              {"arrive", now + 400}}}}});
  state.set("events",
            Dict{{"marauders", Dict{{"day", 20455}, {"points", 350}, {"claimed", List{0}}}},
                 {"muster", Dict{{"streak", 9}}}});
  for (const int seed : {1, 2, 3, 4}) {
    SCOPED_TRACE(seed);
    Random random(seed);
    Dict changed;
    for (const auto& [key, value] : state) {
      changed.set(key, key == "clock" || key == "v" ? value : damaged(value, random));
    }
    game().load_state(changed);
    open_all();
  }
}

}  // namespace
}  // namespace kelbrin
