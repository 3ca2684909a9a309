// Pages stay open while jobs end, days pass and links break. Then each reads like the same page
// opened anew.
#include "core/format.h"
#include "fast_clock.h"
#include "game/rules/world_map.h"
#include "online_page_test.h"
#include "pages/chat_log.h"

namespace kelbrin {
namespace {

struct Place {
  PageName page;
  std::string_view key = "tab", value = {};
};
constexpr Place PLACES[] = {
    {"screen.alliance"},
    {"screen.alliance", "tab", "gifts"},
    {"screen.alliance", "tab", "help"},
    {"screen.alliance", "tab", "members"},
    {"screen.alliance", "tab", "rally"},
    {"screen.alliance", "tab", "rating"},
    {"screen.alliance", "tab", "store"},
    {"screen.alliance", "tab", "tech"},
    {"screen.arena"},
    {"screen.building", "slot", "barracks"},
    {"screen.building", "slot", "hq"},
    {"screen.building", "slot", "steel_1"},
    {"screen.conquest"},
    {"screen.events"},
    {"screen.events", "tab", "drill"},
    {"screen.heroes", "tab", "recruit"},
    {"screen.hunt"},
    {"screen.inventory", "tab", "boost"},
    {"screen.mail"},
    {"screen.march", "site", "field"},
    {"screen.profile"},
    {"screen.research"},
    {"screen.rewards"},
    {"screen.speedup", "timer", "build:hq"},
    {"screen.store"},
    {"screen.store", "tab", "merchant"},
    {"screen.store", "tab", "vip"},
    {"screen.troops"},
    {"screen.troops", "tab", "hospital"},
};

Dict params_of(const Place& place) {
  Dict params;
  params.set(place.key, place.value);
  if (place.key == "site")
    params.set("site", WorldMap::nearest(game().core, {WorldSite::Kind::FIELD}).at(0)->id);
  return params;
}

// All that is written on it, and what can be pressed.
std::string look(const PageWindow& window) {
  std::string all;
  for (const Control* one : window.all_below<Control>()) {
    if (!one->seen()) continue;
    if (const auto* label = one->as<Label>()) all += std::string(label->text().shown()) + "\n";
    const auto* button = one->as<Button>();
    if (button && !button->text().empty())
      all += fill(button->disabled() ? "(%s)\n" : "[%s]\n", {button->text().shown()});
  }
  return all;
}

// Much is under way, and each thing ends at another time.
Dict busy_state(double now) {
  constexpr double HOUR = 3600;
  const auto boost = [now](double hours) {
    return Edit<Boost>{{"pct", 0.5}, {"end", now + hours * HOUR}};
  };
  const Edit<Job> training{
      {"troop", "inf_3"}, {"count", 90}, {"start", now}, {"end", now + HOUR}, {"total", HOUR}};
  Dict state = DevStates::mid_game();
  state.set("clock", now);
  state.own_dict("profile").set("created", now);
  state.set("training", Dict{{"barracks", training}});
  state.set("recruit", Edit<RecruitRecord>{{"free_at", now + 3 * HOUR}});
  state.set("boosts", Dict{{"prod_all", boost(4)},
                           {"train_speed", boost(5)},
                           {"shield", boost(6)},
                           {"gather_speed", boost(2)},
                           {"builder", boost(7)}});
  state.set("items", Dict{{"speed_1m", 99}, {"speed_5m", 50}});
  return state;
}

template <class Base>
class OpenPages : public Base {
 protected:
  void SetUp() override {
    Base::SetUp();
    Features::reveal_all(true);
  }
  void TearDown() override {
    Features::reveal_all(false);
    Base::TearDown();
  }
  PageWindow* open(const Place& place) {
    auto* opened = this->root().template add<PageWindow>()->fill();
    opened->open(place.page, params_of(place));
    settle();
    return opened;
  }
  // What waits for its next look at the clock has had it.
  void settle() {
    for (int i = 0; i < 4; ++i) this->app->tree().frame(0.3);
  }
  void compare(const Place& place, const PageWindow& open_since, const std::string& when) {
    time.stand(true);
    settle();
    PageWindow* anew = open(place);
    EXPECT_EQ(look(open_since), look(*anew)) << place.page->id << " " << place.value << " " << when;
    anew->free();
    time.stand(false);
  }

  FastClock time;
  ClockInUse in_use{time};
};

using OpenPagesOffline = OpenPages<PageTest>;
using OpenPagesWithServer = OpenPages<OnlinePageTest>;

TEST_F(OpenPagesOffline, follow_time) {
  for (const Place& place : PLACES) {
    game().load_state(busy_state(time.unix_time()));
    PageWindow* page = open(place);
    // Prices fall, trophies pile up, jobs and boosts end, and there is another day.
    for (const double minutes : {1, 5, 85, 120, 60, 60, 60, 60, 1440}) {
      time.skip(60 * minutes);
      compare(place, *page, fill("%d min later", {minutes}));
      if (!page->is_open()) break;  // it has closed itself
    }
    page->free();
  }
}

TEST_F(OpenPagesOffline, chats_tell_when_a_line_is_no_longer_of_today) {
  const double said = time.unix_time();
  auto* log = root().add<ChatLog>();
  log->set_lines({{.id = "1", .author = "Boar", .text = "Good night", .at = said}});
  const auto reads = [&](const std::string& text) {
    return std::ranges::any_of(log->all_below<Label>(),
                               [&text](Label* label) { return label->text().shown() == text; });
  };
  EXPECT_TRUE(reads(ChatLog::stamp(said)));
  time.skip(86400);
  settle();
  EXPECT_TRUE(reads(ChatLog::stamp(said)));
}

TEST_F(OpenPagesWithServer, follow_the_server_after_a_break) {
  auto& core = const_cast<GameCore&>(*server.game_of(net().my_id()));
  core.state = busy_state(core.now());
  core.touch(ChangeTopic::ALL);
  ASSERT_TRUE(run([] { return game().core.item_count("speed_1m") == 99; }));
  std::vector<std::pair<Place, PageWindow*>> pages;
  for (const Place& place : PLACES) pages.emplace_back(place, open(place));
  net().session.retry();
  time.skip(86400), time.sleep(86400);
  ASSERT_TRUE(run([] { return net().connected(); }));
  for (const auto& [place, page] : pages) compare(place, *page, "after a day without link");
}

}  // namespace
}  // namespace kelbrin
