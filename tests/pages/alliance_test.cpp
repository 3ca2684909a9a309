// The alliance page, with simulated allies and with players.
#include "engine/text_field.h"
#include "game/change_topic.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/guild_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/world_map.h"
#include "kit/modal_card.h"
#include "online_page_test.h"

namespace kelbrin {
namespace {

class Alliance : public PageTest {
 protected:
  void press_back() {
    EXPECT_TRUE(window->page()->as<Page>()->go_back());
    frames();
  }
};

TEST_F(Alliance, pictures) {
  const double now = state.num("clock");
  const std::string camp = WorldMap::nearest(game().core, {WorldSite::Kind::CAMP}).at(0)->id,
                    base = WorldMap::nearest(game().core, {WorldSite::Kind::BASE}).at(0)->id;
  const auto rally = [&](int id, const char* leader, const std::string& site, double launch) {
    return Dict{{"id", id},
                {"leader", leader},
                {"site", site},
                {"level", 12},
                {"start", now - 300},
                {"launch", now + launch},
                {"arrive", now + launch + 600},
                {"power", 48000},
                {"with", List()}};
  };
  const Views<> log{
      Dict{{"site", camp},
           {"level", 21},
           {"leader", "Granite"},
           {"win", true},
           {"with", List{"A", "B"}}},
      Dict{{"site", base}, {"level", 24}, {"leader", "Достопримечательность"}, {"with", List()}}};
  state.own_dict("guild").set("rallies", List{rally(3, "Granite", camp, 300),
                                              rally(4, "Достопримечательность", base, -60)});
  state.own_dict("guild").set("rally_log", log);
  state.own_dict("alliance")
      .set("gifts",
           List{Dict{{"id", 1}, {"kind", "chest_common"}, {"from", "Granite"}},
                Dict{{"id", 2}, {"kind", "chest_hero"}, {"from", "Достопримечательность"}}});
  for (const char* tab : {"hub", "rally", "help", "tech", "gifts", "store", "members", "rating"}) {
    save(std::string("alliance_") + tab, "screen.alliance", {{"tab", tab}});
  }
  state.remove("alliance");
  save("alliance_none", "screen.alliance");
}

TEST_F(Alliance, every_tile_leads_on_and_back) {
  const std::pair<const char*, const char*> sections[] = {{"Rallies", "A rally is a joint attack"},
                                                          {"Help", "Your timers"},
                                                          {"Tech", "Donations left today: "},
                                                          {"Gifts", "ift"},
                                                          {"Shop", "Alliance points: "},
                                                          {"Members", "Online: "},
                                                          {"Ranking", "10."}};
  open("screen.alliance");
  for (const auto& [tile, text] : sections) {
    press_row(tile);
    EXPECT_TRUE(reads(text)) << tile;
    press_back();
  }
  press_row("Chat");
  EXPECT_EQ(asked_page, "screen.chat");
  EXPECT_EQ(asked_with.text("tab"), "alliance");
  EXPECT_FALSE(window->page()->as<Page>()->go_back());
}

TEST_F(Alliance, nobody_is_called_to_a_rally_that_has_marched) {
  ManualClock time(clock().unix_time());
  const ClockInUse in_use(time);
  const double now = state.num("clock");
  const std::string camp = WorldMap::nearest(game().core, {WorldSite::Kind::CAMP}).at(0)->id;
  const Dict rally{{"id", 3}, {"site", camp}, {"launch", now + 5}, {"arrive", now + 600}};
  state.set("guild", Dict{{"rallies", List{rally}}, {"rally_next", now + 3600}});
  const auto badge = [this] { return entry("Rallies")->all_below<Label>().size() > 1; };
  open("screen.alliance");
  EXPECT_TRUE(badge());
  time.advance(6);
  frames(30);
  EXPECT_FALSE(badge());
  EXPECT_EQ(RallyRules::list(game().core).size(), 1) << "it is on its way";
}

TEST_F(Alliance, donations_cost_gold_and_the_shop_takes_points) {
  state.own_dict("res").set("gold", 1'000'000);
  state.own_dict("alliance").set("points", 100'000);
  open("screen.alliance", {{"tab", "tech"}});
  EXPECT_TRUE(reads("Build speed"));
  EXPECT_EQ(reads("Research speed"), Features::on("research")) << "else a gift to nobody";
  const int64_t left = AllianceRules::donates_left(game().core);
  for (Button* one : window->all_below<Button>()) {
    if (!one->text().shown().ends_with(" gold")) continue;
    press_control(one);
    break;
  }
  EXPECT_EQ(AllianceRules::donates_left(game().core), left - 1);

  const int64_t points = AllianceRules::points(game().core);
  open("screen.alliance", {{"tab", "store"}});
  for (Button* one : window->all_below<Button>()) {
    if (!one->text().shown().ends_with(" pts")) continue;
    press_control(one);
    break;
  }
  EXPECT_LT(AllianceRules::points(game().core), points);
}

TEST_F(Alliance, leaving_shows_the_others_and_joining_the_same_view_again) {
  state.own_dict("alliance").set("gifts", List{Dict{{"id", 1}}, Dict{{"id", 2}}});
  state.own_dict("guild").set("tech", Dict{{"arms", Dict{{"level", 1}}}});
  open("screen.alliance", {{"tab", "members"}});
  press("Leave alliance");
  EXPECT_TRUE(
      reads("Its technologies will no longer help you.\nYou lose the gifts you have not "
            "opened: 2."));
  for (Button* one : window->all_below<Button>()) {
    if (one->seen() && one->is_named("CardAction")) press_control(one);
  }
  frames(40);
  ASSERT_FALSE(AllianceRules::joined(game().core));
  EXPECT_TRUE(reads(" · recommended"));
  EXPECT_FALSE(window->page()->as<Page>()->go_back());
  press("Join");
  EXPECT_TRUE(reads("Online: "));
}

TEST_F(Alliance, disbands_while_its_page_asks_a_question) {
  open("screen.alliance", {{"tab", "members"}});
  press("Leave alliance");
  state.remove("alliance");
  state.remove("guild");
  game().load_state(state);
  frames();
  EXPECT_TRUE(reads(" · recommended"));
  for (Button* one : window->all_below<Button>()) {
    if (one->seen() && one->is_named("CardAction")) press_control(one);
  }
  EXPECT_EQ(notice, "You're not in an alliance");
}

class Guild : public OnlinePageTest {
 protected:
  void grow(const std::string& id) {
    auto& core = const_cast<GameCore&>(*server.game_of(id));
    core.map<Plot>("slots").own("hq").set("level", 10);
    core.map("res").set("diamonds", 1000);
    core.touch(ChangeTopic::ALL);
  }
};

TEST_F(Guild, pictures) {
  const auto person = [](const char* name, int rank, int power, bool online = false) {
    return Dict{{"name", name}, {"rank", rank}, {"power", power}, {"online", online}};
  };
  const View<> people{{net().my_id(), person("Kestrel", 5, 184620, true)},
                      {"a", person("Granite", 4, 284300, true)},
                      {"b", person("Достопримечательность", 3, 96400)},
                      {"c", person("Boar", 1, 12480, true)}};
  const View<> apps{{"d", Dict{{"name", "Превысокомногорассмотр"}, {"hq", 9}, {"power", 20480}}},
                    {"e", Dict{{"name", "Vega"}, {"hq", 14}, {"power", 61200}}}};
  const auto summary = [](const char* tag, const char* name, int power, bool open) {
    return Dict{{"tag", tag},     {"name", name}, {"leader", "Granite"}, {"people", 23},
                {"power", power}, {"open", open}, {"apps", List{"x"}}};
  };
  state.own_dict("world").set("alliances",
                              Dict{{"1", summary("STL", "Steel Dawn", 1284300000, true)},
                                   {"2", summary("ДОМ", "Достопримечательност", 984300, false)},
                                   {"3", summary("WWW", "WWWWWWWWWWWWWWWWWWWW", 642150, true)},
                                   {"4", summary("WLF", "Grey Wolves", 96480, false)},
                                   {"5", summary("RDN", "Rust & Dust", 8204, true)}});
  state.remove("alliance");
  save("guild_found", "screen.alliance");
  state.set("alliance", Dict{{"id", 1}, {"joined", 1}, {"points", 3480}});
  state.set("guild", Dict{{"info", Dict{{"name", "Steel Dawn"}, {"tag", "STL"}, {"open", false}}},
                          {"people", people},
                          {"apps", apps}});
  save("guild_hub", "screen.alliance");
  save("guild_members", "screen.alliance", {{"tab", "members"}});
}

TEST_F(Guild, is_founded_joined_and_led) {
  grow(net().my_id());
  grow(other->my_id());
  ASSERT_TRUE(run([] { return game().core.map("res").num("diamonds") >= 1000; }));
  show("screen.alliance");
  EXPECT_TRUE(reads("No alliances yet"));
  // What is being typed outlives a refresh.
  window->find<TextField>("NewName")->take_focus();
  app->tree().input().type("Steel Dawn");
  frames();
  game().changed("alliance");
  frames();
  window->find<TextField>("NewTag")->take_focus();
  app->tree().input().type("STL");
  frames();
  press("Create · 300 diamonds");
  ASSERT_TRUE(run([this] { return reads("[STL] Steel Dawn"); })) << notice;

  ASSERT_TRUE(
      run([this] { return !other_game->core.section<World>("world").dict("alliances").empty(); }));
  const std::string key = other_game->core.section<World>("world").dict("alliances").keys().front();
  press_row("Members");
  press("Require applications");
  ASSERT_TRUE(run([this] { return button("Let anyone join") != nullptr; }));
  other_game->act("alliance_join", {{"index", std::stoll(key)}});
  ASSERT_TRUE(run([this] { return button("Accept") != nullptr; }));
  EXPECT_EQ(AllianceRules::applications(game().core), 1);
  EXPECT_EQ(AllianceRules::applications(other_game->core), 0);
  press("Accept");
  ASSERT_TRUE(run([this] { return button("Kick") != nullptr; }));
  EXPECT_TRUE(reads("Hand over leadership"));
  frames(25);  // nobody presses what he has not seen yet
  press("Promote to R2");
  ASSERT_TRUE(run([this] { return button("Demote to R1") != nullptr; }));

  press("ALERT the whole alliance");
  EXPECT_EQ(notice, "Write what to say first");
  press("Kick");
  const auto asks_about = [this](std::string_view name) {
    const auto labels = window->all_below<ModalCard>().back()->all_below<Label>();
    return std::ranges::any_of(labels, [&](Label* one) { return one->text().shown() == name; });
  };
  EXPECT_TRUE(asks_about("Boar"));
  for (Button* one : window->all_below<Button>()) {
    if (one->seen() && one->is_named("CardAction")) press_control(one);
  }
  ASSERT_TRUE(run([this] { return button("Kick") == nullptr; }));
  frames(25);
  press("Leave alliance");
  EXPECT_TRUE(asks_about("Nobody else is left in it: the alliance disbands."));
}

// Whom a quick second tap meets has moved up only since the first one.
TEST_F(Guild, a_double_tap_lets_one_applicant_in) {
  std::vector<std::unique_ptr<Net>> people;
  const auto all = [&](const std::function<bool()>& done) {
    return run([&] {
      for (auto& one : people) one->frame();
      return done();
    });
  };
  grow(net().my_id());
  ASSERT_TRUE(run([] { return game().core.res("diamonds") >= 1000; }));
  game().act("alliance_create", {{"name", "Steel Dawn"}, {"tag", "STL"}});
  game().act("alliance_open", {{"open", false}});
  ASSERT_TRUE(run([] {
    return !game().core.section<kelbrin::Guild>("guild").record<GuildInfo>("info").flag("open",
                                                                                        true);
  }));
  const std::string key = game().core.section<World>("world").dict("alliances").keys().front();
  for (const char* name : {"Vega", "Lynx", "Otter"}) {
    Net& one = *people.emplace_back(std::make_unique<Net>(CommandLine(
        {"--net=127.0.0.1:" + std::to_string(server.port()), "--net-id=" + std::string(name)})));
    one.session.register_player({.name = name, .password = "secret1"});
    ASSERT_TRUE(all([&one] { return one.connected(); }));
    grow(one.my_id());
    one.session.say<Wire::Act>({{"cmd", "alliance_join"},
                                {"args", Edit<CommandArgs>{{"index", std::stoll(key)}}},
                                {"rid", 1}});
  }
  ASSERT_TRUE(all([] { return AllianceRules::applications(game().core) == 3; }));

  show("screen.alliance", {{"tab", "members"}});
  Button* accept = button("Accept");
  ASSERT_TRUE(accept);
  if (auto* area = accept->above<ScrollArea>()) area->show(*accept), frames();
  const Vec2 at = accept->view_rect().centre();
  const auto tap = [&] {
    for (const bool down : {true, false}) app->tree().input().button(at, down), frames(1);
  };
  tap();
  // The answer comes before the second tap, which meets the next one's button.
  for (int i = 0; i < 15; ++i) server.frame(), frames(1);
  ASSERT_EQ(AllianceRules::applications(game().core), 2);
  const Button* next = app->tree().input().control_at(at)->as<Button>();
  ASSERT_TRUE(next && next->text().shown() == "Accept");
  tap();
  for (int i = 0; i < 30; ++i) server.frame(), frames(1);
  EXPECT_EQ(AllianceRules::applications(game().core), 2);
}

TEST_F(Guild, list_follows_what_others_do) {
  grow(other->my_id());
  ASSERT_TRUE(run([this] { return other_game->core.res("diamonds") >= 1000; }));
  show("screen.alliance");
  other_game->act("alliance_create", {{"name", "Grey Wolves"}, {"tag", "WLF"}});
  EXPECT_TRUE(run([this] { return reads("[WLF] Grey Wolves") && reads("Open to join"); }));
  other_game->act("alliance_open", {{"open", false}});
  EXPECT_TRUE(run([this] { return !reads("Open to join"); }));
}

}  // namespace
}  // namespace kelbrin
