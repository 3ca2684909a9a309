// A new player follows the main quests by tapping only what is on the screen: the quest strip, what
// it leads to, and there the button that does it; on the world map a site, and the button of its
// card. Each quest leaves a picture: pictures/quest_*.png.
#include "core/text.h"
#include "engine/scroll_area.h"
#include "game/i18n.h"
#include "game/rules/conquest_rules.h"
#include "game/rules/guild_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/quest_rules.h"
#include "game/rules/world_map.h"
#include "player.h"
#include "world/world_view.h"

namespace kelbrin {
namespace {

struct Way {
  const char* language;
  bool upright, online;
};
std::string name_of(const Way& way) {
  return std::string(way.language) + (way.upright ? "_upright" : "_wide") +
         (way.online ? "_online" : "_offline");
}
void PrintTo(const Way& way, std::ostream* out) {
  *out << name_of(way);
}

class QuestWay : public Player, public testing::WithParamInterface<Way> {
 protected:
  void SetUp() override {
    Player::SetUp();
    if (GetParam().online) start_server();
    lang().set_locale(GetParam().language);
    open(GetParam().upright ? 720 : 1560, GetParam().upright ? 1560 : 720);
    GetParam().online ? sign_up("Kestrel") : enter();
  }
  void TearDown() override {
    program.reset();
    server.reset();
  }

  QuestGoal goal() { return QuestRules::current(game().core)->goal; }
  int64_t quest() { return QuestRules::main_index(game().core); }
  bool done() { return QuestRules::main_done(game().core); }
  std::string title() { return std::string(QuestRules::current(game().core)->title.shown()); }

  void do_quest();
  bool press_what_helps();
  bool press_like(std::string_view caption);
  bool fight();
  bool recruit();
  bool line_up();
  bool teach_a_hero();
  void send_squad(WorldView& world);
  void train_more();
  void return_strong();
  void come_back_later();
  void found_alliance();
  void claim();
  void take_rewards();
  void close_pages();
};

void QuestWay::do_quest() {
  constexpr int MOST_STEPS = 12;
  for (int step = 0; step < MOST_STEPS && !done(); ++step) {
    tap("QuestStrip", true);
    frames(40);
    until([this] { return !shell().switching(); });
    if (!hud().is_overlay_open()) {
      if (auto* world = shell().field()->as<WorldView>()) send_squad(*world);
      if (HasFailure()) return;
    }
    // From the base to the page, and there the button itself, or what it still needs.
    for (int depth = 0; depth < 5 && press_what_helps(); ++depth) frames(30);
    if (step == 0) save("quest_" + name_of(GetParam()) + "_" + std::to_string(quest()));
    close_pages();
    take_rewards();
    come_back_later();
  }
  EXPECT_TRUE(done()) << "cannot be reached by tapping: " << title();
}

// To the site that the quest strip has led to. A squad on its way is waited for.
void QuestWay::send_squad(WorldView& world) {
  if (!MarchRules::marches(game().core).empty()) return;
  frames(30);
  const WorldSite* site = WorldMap::site(world.selected());
  ASSERT_TRUE(site) << title();
  const bool fight = goal().target == "camp_win";
  ASSERT_EQ(site->kind, fight ? WorldSite::Kind::CAMP : WorldSite::Kind::FIELD);
  const std::string picture = "quest_" + name_of(GetParam()) + "_" + std::to_string(quest());
  save(picture + "_site");
  tap("march", true);
  frames(30);
  ASSERT_TRUE(hud().is_overlay_open());
  const bool weak = shows("defeat") ||
                    shows("No army — train soldiers in the barracks and factories.") ||
                    shows("Your soldiers are in the hospital: heal them first.") ||
                    shows("Your soldiers are in the hospital: they march again once healed.");
  save(picture + (weak ? "_weak" : "_squad"));
  if (weak) return train_more();
  Button* march = button_called("March");
  ASSERT_TRUE(march) << title();
  press_on(march, true);
  EXPECT_TRUE(until([this] { return !hud().is_overlay_open(); }));
  frames(30);
}

// The forecast of a battle is never wrong.
void QuestWay::train_more() {
  constexpr int BATCHES = 4;
  close_pages();
  tap("screen.troops", true);
  frames(30);
  for (int batch = 0; batch < BATCHES; ++batch) {
    Button* train = button_called("Train");
    ASSERT_TRUE(train) << "no way to a stronger squad";
    press_on(train, true);
    come_back_later();
  }
  close_pages();
}

void QuestWay::come_back_later() {
  constexpr double HOUR = 3600, SERVERS_TURN = 1;
  frames(10);  // what was asked for is answered
  if (done()) return;
  time.skip(HOUR);
  if (GetParam().online) {
    time.sleep(HOUR);
    time.hurry(SERVERS_TURN);
    const View<SavedGame> before = game().core.state;
    const double end = time.steady() + SERVERS_TURN;
    until([&] { return !game().core.state.same(before) || time.steady() > end; });
  }
  frames(30);
}

// Where nobody has founded an alliance yet, somebody has to be the first.
void QuestWay::found_alliance() {
  write("NewName", "Falcons");
  write("NewTag", "FLC");
  press_on(button_called(I18n::fmt("Create · %d diamonds"_t, {GuildRules::CREATE_COST})));
}

// A button that tells a number or a price behind these words.
bool QuestWay::press_like(std::string_view caption) {
  for (Button* button : root().all_below<Button>()) {
    if (!button->seen() || button->disabled()) continue;
    if (!button->text().shown().starts_with(caption)) continue;
    if (auto* area = button->above<ScrollArea>()) area->show(*button), frames(3);
    return press_on(button, true), true;
  }
  return false;
}

// One stage of the campaign.
bool QuestWay::fight() {
  const int64_t stage = ConquestRules::stage(game().core);
  if (Button* fight = button_called("Fight!")) {
    press_on(fight, true);
    if (!until([this] { return button_called("Skip"); })) return false;
    press_on(button_called("Skip"), true);
    if (!until([this] { return button_called("Next"); })) return false;
    press_on(button_called("Next"), true);
  }
  if (ConquestRules::stage(game().core) > stage) return !done();
  return return_strong(), false;
}

// Better soldiers come from weeks of building and training.
void QuestWay::return_strong() {
  const Dict army{{"inf_4", 900}, {"tank_4", 900}, {"art_4", 900}};
  if (server) {
    auto& core = const_cast<GameCore&>(*server->game_of(net().my_id()));
    core.state.set("troops", army.deep_copy());
    core.touch(ChangeTopic::ALL);
  } else {
    Dict state = game().core.state.deep_copy();
    state.set("troops", army);
    game().load_state(state);
  }
  EXPECT_TRUE(until([] { return game().core.map("troops").whole("art_4") > 0; }));
}

bool QuestWay::recruit() {
  if (Button* there = button_called("Go there")) return press_on(there, true), true;
  return press_like("×1 ") && !done();
}

bool QuestWay::line_up() {
  if (Button* best = button_called("Auto: best heroes of different classes")) press_on(best, true);
  if (done()) return false;
  press_on(button_called("action.Recruit"), true);
  recruit();
  return false;
}

bool QuestWay::teach_a_hero() {
  for (const std::string_view manual : {"1K ×", "100 ×"}) {
    if (press_like(manual)) return !done();
  }
  for (Label* label : root().all_below<Label>()) {
    auto* card = label->above<Button>();
    if (!label->seen() || !card || !label->text().shown().contains("★")) continue;
    return press_on(card, true), true;
  }
  return false;
}

bool QuestWay::press_what_helps() {
  if (seen("NewName")) return found_alliance(), true;
  const QuestGoal goal = this->goal();
  if (goal.kind == QuestGoal::Kind::STAGE) return fight();
  if (goal.kind == QuestGoal::Kind::SQUAD) return line_up();
  if (goal.kind == QuestGoal::Kind::HERO_LEVEL) return teach_a_hero();
  if (goal.target == "recruits") return recruit();
  // A quest begins with what is to be done, and so do the buttons that do it: "Train 20 infantry"
  // is done with "Train". A building may need another one first.
  const std::string verb = title().substr(0, title().find(' '));
  std::vector<std::string_view> captions = {verb, "Go", "Free"};
  if (goal.kind == QuestGoal::Kind::SLOT) captions = {"Upgrade", "Build", "Go", "Free"};
  if (goal.target == "research_done") captions = {"action.Research", "Go there"};
  for (const std::string_view caption : captions) {
    if (Control* button = button_called(caption)) return press_on(button), true;
  }
  return false;
}

void QuestWay::claim() {
  const int64_t before = quest();
  tap("QuestStrip", true);
  ASSERT_TRUE(until([&] { return quest() > before && seen("RewardOk"); })) << title();
  frames(30);
  take_rewards();
}

void QuestWay::take_rewards() {
  while (seen("RewardOk")) tap("RewardOk"), frames(2);
}

// A reward above a page comes first.
void QuestWay::close_pages() {
  for (int most = 10; hud().is_overlay_open() && most > 0; --most) {
    take_rewards();
    press(Key::ESCAPE);
    frames(20);
  }
  ASSERT_FALSE(hud().is_overlay_open()) << "no way back from a page";
}

TEST_P(QuestWay, leads_a_new_player_on) {
  // Up to "Reach 50,000 power", which no single button brings about.
  while (goal().kind != QuestGoal::Kind::POWER) {
    do_quest();
    if (HasFailure()) return;
    claim();
    if (HasFailure()) return;
  }
}

INSTANTIATE_TEST_SUITE_P(AllWays, QuestWay,
                         testing::Values(Way{"en", true, false}, Way{"ru", false, false},
                                         Way{"ru", true, true}, Way{"en", false, true}),
                         [](const auto& info) { return name_of(info.param); });

}  // namespace
}  // namespace kelbrin
