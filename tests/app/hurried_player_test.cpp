// A hurried player taps everything twice. What the second tap does beyond the first one is a fault:
// each target is tapped once and twice from the same state, and the two outcomes are compared.
//
// Against a server it takes minutes, so the checks try a part of the targets. The whole walk:
//   SEED=7 build/release/tests/test_app --gtest_filter='Hurried*'     other pauses between the taps
//   VIEW=store build/release/tests/test_app --gtest_filter='Hurried*' only views with that word
#include <cstdlib>
#include <map>
#include <set>
#include <thread>

#include "base/base_view.h"
#include "core/json.h"
#include "core/random.h"
#include "fields/field_signs.h"
#include "game/catalogue/features.h"
#include "game/catalogue/resources.h"
#include "game/change_topic.h"
#include "game/dev_states.h"
#include "game/rules/world_map.h"
#include "hear_out.h"
#include "kit/popups.h"
#include "player.h"
#include "relief_world.h"
#include "shell/field_protocol.h"
#include "shell/page_window.h"
#include "shell/quest_panel.h"
#include "shell/resource_panel.h"

namespace kelbrin {
namespace {

#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
constexpr int PART = 16;
#else
constexpr int PART = 4;
#endif
constexpr int CUTS = 5;  // of so many targets one is tried with a link that ends between the taps

struct View {
  std::string_view screen;  // empty: the HUD and the field
  kelbrin::View<> with;
  std::vector<std::string> way = {};  // what is tapped there first, once each
};

const View PAGES[] = {
    {"", {}},
    {"screen.building", {{"slot", "hq"}}},
    {"screen.building", {{"slot", "barracks"}}},
    {"screen.building", {{"slot", "refinery_1"}}},
    {"screen.troops", {}},
    {"screen.troops", {{"tab", "hospital"}}},
    {"screen.heroes", {}},
    {"screen.heroes", {{"tab", "recruit"}}},
    {"screen.heroes", {{"tab", "squad"}}},
    {"screen.tech", {}},
    {"screen.arena", {}},
    {"screen.conquest", {}},
    {"screen.inventory", {}},
    {"screen.inventory", {{"tab", "speed"}}},
    {"screen.alliance", {}},
    {"screen.alliance", {{"tab", "help"}}},
    {"screen.alliance", {{"tab", "tech"}}},
    {"screen.alliance", {{"tab", "gifts"}}},
    {"screen.alliance", {{"tab", "store"}}},
    {"screen.alliance", {{"tab", "members"}}},
    {"screen.store", {}},
    {"screen.store", {{"tab", "diamonds"}}},
    {"screen.store", {{"tab", "supply"}}},
    {"screen.store", {{"tab", "merchant"}}},
    {"screen.store", {{"tab", "vip"}}},
    {"screen.research", {}},
    {"screen.events", {}},
    {"screen.rewards", {}},
    {"screen.mail", {}},
    {"screen.mail", {{"id", 1}}},
    {"screen.profile", {}},
    {"screen.settings", {}},
    {"screen.hunt", {}},
    {"screen.guide", {}},
    {"screen.chat", {}},
    {"screen.updates", {}},
    {"screen.speedup", {{"timer", "build:hq"}}},
    {"quests", {}},
    {"resources", {}},
};

// On the world map: its cards, and the page to which they lead.
std::vector<View> world_views(const GameCore& core) {
  std::vector<View> views = {{"", {}}, {"world", {{"key", "home"}}}};
  for (const auto kind : {WorldSite::Kind::CAMP, WorldSite::Kind::FIELD, WorldSite::Kind::BASE}) {
    const std::vector<const WorldSite*> sites = WorldMap::nearest(core, {kind});
    if (sites.empty()) continue;
    views.push_back({"world", {{"key", sites[0]->id}}});
    views.push_back({"screen.march", {{"site", sites[0]->id}}});
  }
  return views;
}

// What the player has, where he is, and what he was told.
struct Outcome {
  double time = 0;  // of the game; a server's clock does not stand still
  std::map<std::string, double> owned;
  std::string place;
  std::multiset<std::string> notices;
};

// Empty when there is none.
std::string difference(const Outcome& once, const Outcome& twice) {
  // What comes by itself, at most three a second.
  const double growth = 9 + 3 * std::abs(once.time - twice.time);
  std::string text;
  if (once.place != twice.place) text += "\n  is at " + twice.place + ", not " + once.place;
  std::map<std::string, double> all = once.owned;
  all.insert(twice.owned.begin(), twice.owned.end());
  for (const auto& [thing, unused] : all) {
    const auto amount = [&](const Outcome& outcome) {
      const auto found = outcome.owned.find(thing);
      return found == outcome.owned.end() ? 0 : found->second;
    };
    const bool mined = std::ranges::find(Res::MINED, thing) != std::end(Res::MINED);
    if (std::abs(amount(once) - amount(twice)) <= (mined ? growth : 0)) continue;
    text += "\n  has " + std::to_string(amount(twice)) + " " + thing + ", not " +
            std::to_string(amount(once));
  }
  for (const std::string& notice : twice.notices) {
    if (!once.notices.contains(notice)) text += "\n  is told: " + notice;
  }
  return text;
}

class Hurried : public Player {
 protected:
  struct Target {
    std::string name;
    Vec2 at;
  };

  void SetUp() override {
    Player::SetUp();
    Features::reveal_all(true);
    if (const char* seed = std::getenv("SEED")) random = Random(std::atoi(seed));
  }

  void begin_offline() {
    open_game();
    prepare();
  }
  void begin_online() {
    start_server();
    open(360, 640);
    sign_up("Kestrel");
    ASSERT_TRUE(until([this] { return net().connected() && scene()->as<GameShell>(); }));
    frames(60);
    prepare();
  }
  // Enough of everything, and something to claim everywhere. Time stands still, so that the two
  // outcomes can be compared.
  void prepare() {
    state = DevStates::mid_game();
    Dict owned = state.own_dict("res");
    owned.set("gold", 3'000'000);
    owned.set("diamonds", 50'000);
    for (const char* item : {"speed_1m", "speed_5m", "speed_1h", "gold_1k", "shield_8h"})
      state.own_dict("items").set(item, 20);
    Dict alliance = state.own_dict("alliance");
    alliance.set("points", 100'000);
    alliance.set("gifts", List{Dict{{"id", 1}, {"kind", "chest_common"}, {"from", "Granite"}},
                               Dict{{"id", 2}, {"kind", "chest_hero"}, {"from", "Basalt"}}});
    state.set("wounded", Dict{{"inf_4", 40}});
    state.set("mail", List{Dict{{"id", 1}, {"title", "Hi"}, {"attach", Dict{{"gold", 500}}}},
                           Dict{{"id", 2}, {"title", "Ho"}, {"attach", Dict{{"gold", 700}}}}});
    game().notice.connect(root(), [this](const std::string& text) { heard.insert(text); });
    time.run_at(0);
  }

  // The server is as far away as that: it takes in what was sent so many frames later.
  static constexpr int AWAY = 18;
  // Faster than a player could, so the clocks that count his haste and the server's silence follow.
  void play(int count) {
    while (count-- > 0) {
      time.hurry(1.0 / 60);
      time.sleep(1.0 / 60);
      if (server && --away <= 0) {
        server->frame();
        std::this_thread::sleep_for(std::chrono::microseconds(300));
      }
      tree().frame(1.0 / 60);
      tree().frame_drawn();
    }
  }

  void reset(const View& view) {
    for (int i = 0; i < 9 && hud().is_overlay_open(); ++i) hud().close_overlay(), play(20);
    for (int i = 0; i < 9 && seen("RewardOk"); ++i) play(25), press_on(seen("RewardOk"));
    for (int i = 0; i < 9 && UiBack::back(); ++i) play(20);
    server ? put_state_on_server() : game().load_state(state.deep_copy());
    if (auto* field = dynamic_cast<KeepsView*>(shell().field())) {
      if (view.screen.empty() || view.screen == "world") play(30);  // the camera comes to rest
      if (field_view.empty()) field_view = field->save_state();
      field->restore_state(field_view);
      if (auto* base = shell().field()->child<BaseView>("BaseView")) base->select({});
    }
    show(view);
    play(45);
    for (const std::string& name : view.way) {
      for (const Target& target : targets(view)) {
        if (target.name != name) continue;
        tap_at(target.at), play(45);
        break;
      }
    }
    heard.clear();
  }
  void put_state_on_server() {
    away = 0;
    auto& core = const_cast<GameCore&>(*server->game_of(net().my_id()));
    const double now = core.now();
    core.state = state.deep_copy();
    core.state.set("clock", now);
    core.touch(ChangeTopic::ALL);
    hear_server_out();
    play(20);
  }
  // Whatever was sent before this has its answer then.
  void hear_server_out() {
    std::optional<bool> heard;
    Owner waiting;
    const auto ask = [&] {
      heard.reset();
      waiting.start(hear_out(game(), heard));
      for (int i = 0; i < 60 && !heard; ++i) play(1);
    };
    EXPECT_TRUE(wait_until([&] { return heard == true; }, ask));
  }
  void show(const View& view) {
    if (view.screen == "quests") {
      hud().quests().open();
    } else if (view.screen == "resources") {
      hud().go_to("respanel");
    } else if (view.screen == "world") {
      dynamic_cast<FindsPlace*>(shell().field())->focus(view.with.view("key"));
    } else if (!view.screen.empty()) {
      hud().open_page(PageName::find(view.screen), view.with);
    }
  }

  // Every button and link that a finger can reach; without a page, places of the field, too.
  std::vector<Target> targets(const View& view) {
    std::vector<Target> found;
    const Vec2 size = tree().view_size();
    for (Control* one : root().all_below<Control>()) {
      const bool button = one->is(Kind::BUTTON) && !static_cast<Button*>(one)->disabled();
      if (!one->seen() || (!button && !one->as<Link>())) continue;
      const Vec2 at = one->view_rect().centre();
      if (!Rect{0, 0, size.x, size.y}.contains(at)) continue;
      const Control* hit = tree().input().control_at(at);
      if (hit && (hit == one || hit->is_inside(*one))) found.push_back({name_of(one), at});
    }
    if (!view.screen.empty()) return found;
    for (double y = 0.25; y < 0.8; y += 0.1) {
      for (const double x : {0.25, 0.5, 0.75}) {
        const Vec2 at = size * Vec2{x, y};
        if (tree().input().control_at(at)) continue;
        found.push_back(
            {"field at " + std::to_string(int(at.x)) + ", " + std::to_string(int(at.y)), at});
      }
    }
    return found;
  }
  static std::string name_of(Control* one) {
    std::string text;
    if (auto* button = one->as<Button>()) text = button->text().shown();
    if (auto* link = one->as<Link>()) text = link->text().shown();
    for (Label* label : one->all_below<Label>()) {
      if (text.empty()) text = label->text().shown();
    }
    return (one->has_name() ? one->name() + " " : std::string()) + "\"" + text + "\"";
  }

  void tap_at(Vec2 at) {
    tree().input().touch(0, at, true), play(2);
    tree().input().touch(0, at, false), play(1);
  }
  // Taps it once, or twice with that many frames between the two presses; the link may end there.
  // Nothing when it is not there any more, like a sign in the HUD.
  std::optional<Outcome> tap_target(const View& view, const Target& target, int gap,
                                    bool cut = false) {
    reset(view);
    const auto is_same = [&](const Target& one) {
      return one.name == target.name && one.at.distance(target.at) < 30;
    };
    const std::vector<Target> all = targets(view);
    if (std::ranges::none_of(all, is_same)) return std::nullopt;
    // Beyond an edge lies something else, and so does everything beside a place of the field.
    Vec2 slip{random.between(-6, 6), random.between(-6, 6)};
    const Control* aim = tree().input().control_at(target.at);
    if (!aim || aim != tree().input().control_at(target.at + slip)) slip = {};
    away = AWAY;
    tap_at(target.at);
    if (gap > 0) {
      play(gap - 3);
      if (cut) net().session.retry();
      tap_at(target.at + slip);
    }
    if (cut) EXPECT_TRUE(wait_until([] { return net().connected(); }, [this] { play(1); }));
    play(70);
    if (server) hear_server_out(), play(40);
    return outcome();
  }

  Outcome outcome() {
    const GameCore& core = game().core;
    Outcome now{.time = core.now()};
    for (std::string_view id : Res::ALL) now.owned[std::string(id)] = std::floor(core.res(id));
    for (const auto& [item, count] : core.state.dict("items"))
      now.owned["item " + std::string(item)] = count.num();
    now.owned["purchases"] = core.state.dict("counters").num("purchases");
    if (hud().is_overlay_open()) {
      now.place = std::string_view(hud().pages().screen());
      if (Control* title = seen("Title"))
        now.place += ":" + std::string(title->as<Label>()->text().shown());
    }
    if (hud().resources().visible()) now.place += " +resources";
    if (hud().quests().visible()) now.place += " +quests";
    if (Control* title = seen("RewardTitle"))
      now.place += " +reward " + std::string(title->as<Label>()->text().shown());
    for (Element* one : root().all_below<Element>()) {
      if (!one->seen()) continue;
      if (one->kind() == "WorldPopup" || one->kind() == "BaseActionBar") {
        now.place += " +" + std::string(one->kind());
      } else if (one->is(Kind::CONTROL)) {
        const std::string& look = static_cast<Control*>(one)->look();
        if (look == "ModalPanel" || look == "ModalPanelGold") now.place += " +card";
      }
    }
    now.notices = heard;
    return now;
  }

  // One step back more, the way into the archive and out of it, single items, and donations. On a
  // field the first tap closes what is chosen, and the second one chooses.
  static bool is_meant_again(const View& view, const std::string& name, const Outcome& twice) {
    constexpr std::string_view FIELD = "field at ";
    const bool out = twice.place.empty() || view.screen == "screen.updates";  // over the settings
    const bool chosen = !view.way.empty() && view.way.back().starts_with(FIELD);
    return (name.starts_with("Back ") && out) || (name.starts_with(FIELD) && chosen) ||
           (name.starts_with("Info ") && view.screen == "screen.mail") || name == "\"×1\"" ||
           (name.ends_with(" gold\"") && view.with.text("tab") == "tech");
  }
  // From there this player does not come back.
  bool leaves(const View& view, const std::string& name) const {
    if (name.find("\"Quit\"") != name.npos) return true;
    if (name.find("\"Sign out\"") != name.npos) return !view.way.empty();
    return server && (name.starts_with("\"Battle") || name.starts_with("\"Challenge") ||
                      name.find("\"Duel\"") != name.npos);
  }
  static int count_cards(const Outcome& outcome) {
    return static_cast<int>(std::ranges::count(outcome.place, '+'));
  }

  // The deed is done once, or not at all.
  std::string after_a_cut(const View& view, const Target& target, const Outcome& once, int gap) {
    reset(view);
    const Outcome before = outcome();
    std::optional<Outcome> cut = tap_target(view, target, gap, true);
    if (!cut) return {};
    std::erase_if(cut->notices,
                  [](const std::string& text) { return text.starts_with("Connection "); });
    const std::string done = difference(once, *cut), undone = difference(before, *cut);
    if (done.empty() || undone.empty()) return {};
    return "\nafter a cut" + done + "\nif it has not arrived" + undone;
  }

  // The second of two quick taps does what it does when he takes his time, or nothing. What the
  // first one has built was not there before; the HUD and the field were.
  std::string faults_of_a_pair(const View& view, const Target& first, const Target& next) {
    const auto tap_both = [&](int gap) {
      reset(view);
      const Control* there = tree().input().control_at(next.at);
      const PressMark before = there ? there->press_mark() : PressMark();
      const uint64_t newest = Owner().serial();
      tap_at(first.at), play(gap);
      there = tree().input().control_at(next.at);
      const bool known = !there || there->serial() < newest || there->press_mark() == before;
      if (gap < 70) tap_at(next.at), play(70);
      return std::pair(outcome(), known);
    };
    const Outcome alone = tap_both(70).first, quick = tap_both(12).first;
    const std::string faults = difference(alone, quick);
    if (faults.empty()) return {};
    const auto [slow, known] = tap_both(40);
    return known && difference(slow, quick).empty() ? std::string() : faults;
  }

  void walk(std::vector<View> views) {
    const char* only = std::getenv("VIEW");
    const bool all = only || std::getenv("SEED");
    int seen_targets = 0, tried = 0;
    hud().set_switch_locked(true);
    field_view = {};
    for (size_t next = 0; next < views.size(); ++next) {
      const View view = views[next];
      const std::string_view kind = view.screen.empty() ? "field" : view.screen;
      if (only && kind.find(only) == std::string_view::npos) continue;
      reset(view);
      const std::vector<Target> found = targets(view);
      const int cards = count_cards(outcome());
      for (const Target& target : found) {
        const std::string& name = target.name;
        if (leaves(view, name) || (!all && ++seen_targets % PART != 0)) continue;
        const std::optional<Outcome> once = tap_target(view, target, 0);
        ASSERT_TRUE(scene() && scene()->as<GameShell>()) << "left the game by " << name;
        const int gap = 4 + random.below(21);  // 0.07 to 0.4 s
        const std::optional<Outcome> twice = tap_target(view, target, gap);
        if (!once || !twice) continue;
        ++tried;
        // Questions, menus and cards are views of their own.
        if (view.way.size() < 2 && count_cards(*once) > cards) {
          View deeper = view;
          deeper.way.push_back(name);
          views.push_back(std::move(deeper));
        }
        if (is_meant_again(view, name, *twice)) continue;
        std::string faults = difference(*once, *twice);
        if (server && tried % CUTS == 0) faults += after_a_cut(view, target, *once, gap);
        if (faults.empty()) continue;
        std::string way;
        for (const std::string& step : view.way) way += step + " > ";
        ADD_FAILURE() << view.screen << " " << to_json(view.with) << " " << way << name << ", "
                      << gap * 1000 / 60 << " ms" << faults;
      }
    }
    std::cout << tried << " targets" << std::endl;
    hud().set_switch_locked(false);
  }
  void go_to_world() {
    time.run_at(1);
    shell().switch_field(std::string(HudChrome::MODE_WORLD));
    const auto there = [this] {
      return hud().field_mode() == HudChrome::MODE_WORLD && !shell().switching();
    };
    ASSERT_TRUE(until(there));
    frames(30);
    time.run_at(0);
  }

  Random random{1};
  Dict state;
  FieldState field_view;
  std::multiset<std::string> heard;
  int away = 0;
};

TEST_F(Hurried, offline) {
  begin_offline();
  walk({std::begin(PAGES), std::end(PAGES)});
  go_to_world();
  walk(world_views(game().core));
}

TEST_F(Hurried, online_with_a_slow_link) {
  begin_online();
  walk({std::begin(PAGES), std::end(PAGES)});
  go_to_world();
  walk(world_views(game().core));
}

// The other world: its map lies on hills and shores.
class HurriedAmongHills : private ReliefWorld, public Hurried {};

TEST_F(HurriedAmongHills, offline) {
  begin_offline();
  go_to_world();
  walk(world_views(game().core));
}

TEST_F(HurriedAmongHills, online_with_a_slow_link) {
  begin_online();
  go_to_world();
  walk(world_views(game().core));
}

// A newcomer's first click. With a gap of 0 both taps fall into one frame, as when loading holds
// the program up.
TEST_F(Hurried, starts_on_the_base) {
  for (const int gap : {0, 6, 20}) {
    SCOPED_TRACE(gap);
    program.reset();
    open(360, 640);
    ASSERT_TRUE(until([this] { return splash() && splash()->ready_to_start(); }));
    frames(30);
    const Vec2 at = seen("Start")->view_rect().centre();
    for (const bool down : {true, false}) tree().input().button(at, down);
    frames(gap);
    for (const bool down : {true, false}) tree().input().button(at, down);
    ASSERT_TRUE(until([this] { return !root().find("Start"); }));
    frames(60);
    EXPECT_EQ(hud().field_mode(), HudChrome::MODE_BASE);
    EXPECT_FALSE(shell().switching());
    EXPECT_FALSE(hud().is_overlay_open()) << std::string_view(hud().pages().screen());
  }
}

// What stays where it is hears every tap, 80 ms apart, though each use rebuilds the page and
// changes what the button reads.
TEST_F(Hurried, loses_no_tap_on_what_stays) {
  begin_offline();
  const struct {
    View view;
    std::string caption, item;
  } cases[] = {
      {{"screen.inventory", {{"item", "gold_1k"}}}, "\"×1\"", "gold_1k"},
      {{"screen.speedup", {{"timer", "build:hq"}}}, "\"×1\"", "speed_1m"},
      {{"screen.heroes", {}, {"\"L\""}}, "\"100 ×80\"", "xp_100"},
  };
  for (const auto& [view, caption, item] : cases) {
    SCOPED_TRACE(item);
    state.own_dict("items").set(item, 80);
    reset(view);
    const std::vector<Target> all = targets(view);
    const auto button = std::ranges::find(all, caption, &Target::name);
    ASSERT_NE(button, all.end());
    for (int i = 0; i < 10; ++i) tap_at(button->at), play(2);
    EXPECT_EQ(game().core.item_count(item), 70);
  }
}

// After the last one of a kind another thing lies under the same button.
TEST_F(Hurried, uses_no_other_thing_after_the_last_one) {
  begin_offline();
  const struct {
    View view;
    std::string first, next;
  } cases[] = {
      {{"screen.inventory", {{"tab", "other"}}}, "chest_common", "chest_rare"},
      {{"screen.speedup", {{"timer", "build:hq"}}}, "speed_1m", "speed_5m"},
  };
  for (const auto& [view, first, next] : cases) {
    SCOPED_TRACE(first);
    state.set("items", Dict{{first, 1}, {next, 1}});
    reset(view);
    const std::vector<Target> all = targets(view);
    const auto single = std::ranges::find(all, "\"×1\"", &Target::name);
    ASSERT_NE(single, all.end());
    tap_at(single->at), play(4), tap_at(single->at), play(10);
    EXPECT_EQ(game().core.item_count(first), 0);
    EXPECT_EQ(game().core.item_count(next), 1);
    play(30), tap_at(single->at), play(10);
    EXPECT_EQ(game().core.item_count(next), 0) << "a tap of its own is heard";
  }
}

// "Arena", and at once "Troops" beside it: what the first one has opened lies there by then.
TEST_F(Hurried, presses_nothing_that_he_has_not_seen) {
  begin_offline();
  int tried = 0;
  for (const View& view : PAGES) {
    reset(view);
    const std::vector<Target> found = targets(view);
    for (const Target& first : found) {
      const Target& next = found[random.below(int(found.size()))];
      if (leaves(view, first.name) || leaves(view, next.name) || ++tried % PART != 0) continue;
      const std::string faults = faults_of_a_pair(view, first, next);
      if (faults.empty()) continue;
      ADD_FAILURE() << view.screen << " " << to_json(view.with) << " " << first.name << ", then "
                    << next.name << faults;
    }
  }
}

// What lay under the page was there before.
TEST_F(Hurried, finds_the_footer_awake_when_a_page_closes) {
  begin_offline();
  reset({""});
  const Vec2 arena = seen("screen.arena")->view_rect().centre();
  reset({"screen.troops"});
  press_on(seen("Back")), play(9), tap_at(arena), play(40);
  EXPECT_TRUE(hud().pages().screen() == "screen.arena");
}

// The building behind a bubble collects, too.
TEST_F(Hurried, shows_once_what_is_collected_once) {
  begin_online();
  reset({""});
  const Control* bubble = seen("Bubble");
  ASSERT_TRUE(bubble);
  const Vec2 building = bubble->view_rect().centre() + Vec2{0, 90};
  ASSERT_FALSE(tree().input().control_at(building));
  away = 100;
  for (int i = 0; i < 3; ++i) tap_at(building), play(28);
  const auto texts = [this] { return root().all_below<FloatText>().size(); };
  EXPECT_EQ(texts(), 0);
  ASSERT_TRUE(wait_until([&] { return texts() > 0; }, [this] { play(1); }));
  play(5);
  EXPECT_EQ(texts(), 1);
}

// Who taps again because nothing happens yet taps into the closing page, below which lies the
// footer.
TEST_F(Hurried, stays_on_the_base_when_a_late_answer_closes_the_page) {
  begin_online();
  state.set("builds", List{});
  reset({"screen.building", {{"slot", "steel_1"}}});
  Control* upgrade = button_called("Upgrade");
  ASSERT_TRUE(upgrade);
  const Vec2 at = upgrade->view_rect().centre();
  away = 40;
  tap_at(at);
  ASSERT_TRUE(wait_until([this] { return !hud().pages().reachable(); }, [this] { play(1); }));
  play(5), tap_at(at), play(40);
  EXPECT_FALSE(hud().is_overlay_open()) << std::string_view(hud().pages().screen());
}

// One duel, one question, and back to the arena; the link ends in the middle.
TEST_F(Hurried, in_the_arena) {
  begin_online();
  time.run_at(1);
  const auto tap_twice = [this](std::string_view caption) {
    Button* found = nullptr;
    for (Button* one : root().all_below<Button>()) {
      if (one->seen() && one->text().shown().starts_with(caption)) found = one;
    }
    ASSERT_TRUE(found) << caption;
    const Vec2 at = found->view_rect().centre();
    tap_at(at), play(9), tap_at(at), play(30);
  };
  const auto in_duel = [this] { return scene() && scene()->kind() == "DuelScreen"; };
  reset({"screen.arena"});
  tap_twice("Battle");
  ASSERT_TRUE(until(in_duel));
  ASSERT_TRUE(until([this] { return button_called("Surrender") != nullptr; }));
  frames(30);
  net().session.retry();
  ASSERT_TRUE(until([] { return net().connected(); }));
  frames(30);
  EXPECT_TRUE(net().duels.duel_live());
  tap_twice("Surrender");
  EXPECT_TRUE(in_duel() && seen("CardAction"));
  tap_twice("Surrender");
  ASSERT_TRUE(until([this] { return scene()->as<GameShell>() && !seen("CardAction"); }));
  frames(60);
  EXPECT_TRUE(hud().pages().screen() == "screen.arena");
  EXPECT_FALSE(net().duels.duel_live());
}

}  // namespace
}  // namespace kelbrin
