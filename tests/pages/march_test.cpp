// The march form and the alerts that lead to it.
#include "game/catalogue/resources.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/army_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/war_rules.h"
#include "game/rules/world_map.h"
#include "kit/amount_row.h"
#include "online_page_test.h"

namespace kelbrin {
namespace {

class MarchTest : public PageTest {
 protected:
  // The nearest one of a kind.
  std::string site(WorldSite::Kind kind) {
    return WorldMap::nearest(game().core, {kind}).at(0)->id;
  }
  AmountRow* troop(const char* id) { return window->find<AmountRow>(id); }
  int64_t chosen() {
    int64_t sum = 0;
    for (AmountRow* row : window->all_below<AmountRow>()) sum += row->amount();
    return sum;
  }
  // A rally of an ally that gathers for five more minutes.
  Dict rally() {
    const double now = state.num("clock");
    return {{"id", 3},
            {"leader", "Granite"},
            {"site", site(WorldSite::Kind::CAMP)},
            {"level", 12},
            {"start", now - 300},
            {"launch", now + 300},
            {"arrive", now + 900},
            {"power", 48000},
            {"in", false},
            {"with", List()}};
  }
  // Somebody else gathers on the nearest field.
  void hold_field(int soldiers, const std::string& alliance = {}) {
    const View<> side{{"troops", Dict{{"inf_4", soldiers}}}};
    const View<> holder{{"who", "rival"}, {"ally", alliance}, {"until", 1e12}, {"side", side}};
    state.set("world", Dict{{"holders", Dict{{site(WorldSite::Kind::FIELD), holder}}}});
  }
  Dict raid() {
    const double now = state.num("clock");
    return {{"id", 5},
            {"site", site(WorldSite::Kind::BASE)},
            {"level", 11},
            {"troops", Dict{{"inf_4", 400}, {"tank_4", 300}}},
            {"bonus", 0.1},
            {"depart", now - 60},
            {"arrive", now + 400}};
  }
};

TEST_F(MarchTest, pictures) {
  save("march_camp", "screen.march", {{"site", site(WorldSite::Kind::CAMP)}});
  save("march_field", "screen.march", {{"site", site(WorldSite::Kind::FIELD)}});
  hold_field(90000);
  save("march_held_field", "screen.march", {{"site", site(WorldSite::Kind::FIELD)}});
  save("march_nowhere", "screen.march", {{"site", "?"}});
  const View<> healthy = state.copy();
  state.set("wounded", Dict{{"inf_1", 100'000}});
  save("march_no_beds", "screen.march", {{"site", site(WorldSite::Kind::CAMP)}});
  state = healthy.copy();
  save("alerts_quiet", "screen.hunt");
  state.own_dict("guild").set("rallies", List{rally()});
  state.set("war", Dict{{"attacks", List{raid()}}, {"seq", 5}, {"next", 1e12}});
  state.own_dict("items").set("shield_8h", 2);
  save("march_rally", "screen.march", {{"rally", 3}});
  net().chat.calls = List{Dict{{"id", 1}, {"role", "admin"}, {"text", "Everybody to the north!"}}};
  net().duels.duel_invite = Dict{{"from", "x"}, {"name", "Attack"}};
  save("alerts_all", "screen.hunt");
  Features::reveal_all(true);
  save("march_heroes", "screen.march", {{"site", site(WorldSite::Kind::BASE)}});
}

TEST_F(MarchTest, squad_keeps_to_its_limit_and_sets_out) {
  const std::string target = site(WorldSite::Kind::CAMP);
  open("screen.march", {{"site", target}});
  const int64_t limit = ArmyRules::march_limit(game().core);
  EXPECT_EQ(chosen(), limit);
  troop("inf_4")->slider()->set_value(1e9);
  EXPECT_EQ(chosen(), limit);
  press("Clear");
  EXPECT_EQ(chosen(), 0);
  EXPECT_TRUE(button("March")->disabled());
  EXPECT_FALSE(reads("Battle forecast"));
  troop("tank_4")->slider()->set_value(250);
  EXPECT_FALSE(button("March")->disabled());
  press("March");
  const Views<March> marches = MarchRules::marches(game().core);
  ASSERT_EQ(marches.size(), 1u);
  EXPECT_EQ(marches[0].text("site"), target);
  EXPECT_EQ(marches[0].dict("troops"), (Dict{{"tank_4", 250}}));
  frames(30);
  EXPECT_FALSE(window->is_open());

  window->open("screen.march", {{"site", target}});
  frames();
  EXPECT_TRUE(reads("Your squad is already heading there."));
  EXPECT_TRUE(button("March")->disabled());
}

TEST_F(MarchTest, a_rival_on_a_field_is_forecast) {
  const std::string field = site(WorldSite::Kind::FIELD);
  open("screen.march", {{"site", field}});
  EXPECT_FALSE(reads("Battle forecast"));
  hold_field(20);
  open("screen.march", {{"site", field}});
  EXPECT_TRUE(reads("victory"));
  EXPECT_TRUE(reads("Can carry"));
  hold_field(2400);  // some of the squad would get away
  open("screen.march", {{"site", field}});
  EXPECT_TRUE(reads("defeat"));
  EXPECT_TRUE(reads("\n0 of "));
}

TEST_F(MarchTest, whoever_has_to_fight_for_a_field_is_told_what_he_will_bring) {
  ManualClock time(clock().unix_time());
  const ClockInUse in_use(time);
  hold_field(700);
  open("screen.march", {{"site", site(WorldSite::Kind::FIELD)}});
  const std::string promised = written();
  press("March");
  time.advance(MarchRules::marches(game().core)[0].num("travel") + 1);
  frames(90);
  const double brings = MarchRules::marches(game().core)[0].num("cap");
  EXPECT_GT(brings, 0);
  EXPECT_NE(promised.find(Res::short_text(brings) + " of "), promised.npos)
      << brings << " " << promised;
}

TEST_F(MarchTest, others_may_be_faster_while_the_squad_is_picked) {
  open("screen.march", {{"site", site(WorldSite::Kind::FIELD)}});
  EXPECT_FALSE(button("March")->disabled());
  hold_field(90000);
  game().load_state(state.deep_copy());
  frames(90);
  EXPECT_TRUE(reads("Player holds the field"));
  EXPECT_TRUE(reads("defeat"));
  hold_field(20, std::to_string(AllianceRules::index(game().core)));
  game().load_state(state.deep_copy());
  frames(90);
  EXPECT_TRUE(reads("An ally is working there")) << written();
  EXPECT_FALSE(reads("Battle forecast"));
  EXPECT_TRUE(button("March")->disabled());
}

TEST_F(MarchTest, a_fourth_hero_stays_at_home) {
  Features::reveal_all(true);
  open("screen.march", {{"site", site(WorldSite::Kind::CAMP)}});
  press_control(window->find<Control>("grach"));
  EXPECT_EQ(notice, "Squad already has three heroes");
  press_control(window->find<Control>("sokol"));
  notice.clear();
  press_control(window->find<Control>("grach"));
  EXPECT_EQ(notice, "");
  press("March");
  const Views<> heroes = MarchRules::marches(game().core)[0].list("heroes");
  EXPECT_TRUE(heroes.contains("grach"));
  EXPECT_FALSE(heroes.contains("sokol"));
}

TEST_F(MarchTest, alerts_lead_into_the_rally) {
  state.own_dict("guild").set("rallies", List{rally()});
  open("screen.hunt");
  press("Join with squad");
  EXPECT_EQ(asked_page, "screen.march");
  EXPECT_EQ(asked_with.whole("rally"), 3);
  window->open(PageName::find(asked_page), asked_with);
  frames(20);
  EXPECT_TRUE(reads("Granite"));
  press("Join rally");
  EXPECT_TRUE(RallyRules::joined(game().core, RallyRules::find(game().core, 3)));
  frames(30);
  window->open("screen.hunt", {});
  frames(20);
  EXPECT_TRUE(button("You're in the rally")->disabled());
}

// The allies bring thousands; one soldier cannot lose more than himself.
TEST_F(MarchTest, a_rally_is_forecast_by_the_own_share) {
  Dict strong = rally();
  strong.set("power", 2 * WorldMap::army_power(RallyRules::target_army(strong)));
  state.own_dict("guild").set("rallies", List{strong});
  open("screen.march", {{"rally", 3}});
  press("Clear");
  troop("inf_4")->slider()->set_value(1);
  frames();
  EXPECT_TRUE(reads("victory, ~0 wounded") || reads("victory, ~1 wounded")) << written();
}

TEST_F(MarchTest, what_blocks_a_march_is_looked_at_again) {
  const std::string camp = site(WorldSite::Kind::CAMP);
  const View<> away{{"id", 7},
                    {"kind", "field"},
                    {"phase", "work"},
                    {"site", site(WorldSite::Kind::FIELD)},
                    {"work_end", state.num("clock") + 1e6}};
  const View<> at_home = state.copy();
  state.set("troops", Dict());
  state.set("marches", List{away, away, away, away});
  open("screen.march", {{"site", camp}});
  EXPECT_TRUE(reads("All march slots are busy"));
  EXPECT_TRUE(button("March")->disabled());
  game().load_state(at_home.deep_copy());
  frames(90);
  EXPECT_FALSE(reads("All march slots are busy"));
  EXPECT_GT(chosen(), 0) << "who has come home joins the squad";
  EXPECT_FALSE(button("March")->disabled());
}

TEST_F(MarchTest, a_lost_battle_names_a_way_that_helps) {
  const auto bases = WorldMap::nearest(game().core, {WorldSite::Kind::BASE});
  const auto strongest =
      std::ranges::max_element(bases, {}, [](const WorldSite* one) { return one->level; });
  open("screen.march", {{"site", (*strongest)->id}});
  EXPECT_TRUE(reads("choose a weaker target"));
  press("Clear");
  troop("inf_4")->slider()->set_value(1);
  frames();
  EXPECT_TRUE(reads("send more soldiers"));
  state.set("troops", Dict{{"inf_1", 1}});
  open("screen.march", {{"site", (*strongest)->id}});
  EXPECT_TRUE(reads("train more soldiers"));
}

TEST_F(MarchTest, whoever_needs_soldiers_is_led_to_them) {
  const View<> healthy = state.deep_copy();
  state.set("troops", Dict{{"inf_1", 20}});
  open("screen.march", {{"site", site(WorldSite::Kind::CAMP)}});
  EXPECT_TRUE(reads("train more soldiers first"));
  press("Train");
  EXPECT_EQ(asked_page, "screen.troops");
  press("Clear");
  EXPECT_FALSE(button("Train"));
  state.set("wounded", Dict{{"inf_1", 50}});
  open("screen.march", {{"site", site(WorldSite::Kind::CAMP)}});
  EXPECT_TRUE(reads("heal your wounded first"));
  press("Hospital");
  EXPECT_EQ(asked_with.text("tab"), "hospital");
  game().load_state(healthy);
  frames(90);
  EXPECT_FALSE(reads("This battle would be lost")) << "soldiers have come home meanwhile";
}

// A raid may come while the squad is put together, and what makes squads larger may end.
TEST_F(MarchTest, only_soldiers_who_are_there_set_out) {
  open("screen.march", {{"site", site(WorldSite::Kind::FIELD)}});
  troop("inf_4")->slider()->set_value(0);
  Dict smaller = state.deep_copy();
  smaller.own_dict("slots").own_dict("command").set("level", 1);
  game().load_state(smaller);
  frames(90);
  EXPECT_EQ(chosen(), ArmyRules::march_limit(game().core));
  press("March");
  ASSERT_EQ(MarchRules::marches(game().core).size(), 1u) << notice;

  open("screen.march", {{"site", site(WorldSite::Kind::CAMP)}});
  press("Clear");
  troop("tank_4")->slider()->set_value(250);
  troop("inf_4")->slider()->set_value(200);
  Dict raided = state.deep_copy();
  raided.set("troops", Dict{{"inf_4", 150}});
  game().load_state(raided);
  frames(90);
  EXPECT_EQ(chosen(), 150);
  EXPECT_TRUE(reads("150 / ")) << written();
  press("March");
  ASSERT_EQ(MarchRules::marches(game().core).size(), 1u) << notice;
  EXPECT_EQ(MarchRules::marches(game().core)[0].dict("troops"), (Dict{{"inf_4", 150}}));
}

TEST_F(MarchTest, whoever_has_no_hospital_is_warned) {
  const std::string warning = "Hospital not built: the wounded die after battle.";
  for (const int64_t level : {0, 1}) {
    state.own_dict("slots").set("hospital", Edit<Plot>{{"level", level}});
    open("screen.march", {{"site", site(WorldSite::Kind::CAMP)}});
    EXPECT_EQ(reads(warning), level == 0);
    open("screen.march", {{"site", site(WorldSite::Kind::FIELD)}});
    EXPECT_FALSE(reads(warning)) << "nobody fights there";
  }
}

TEST_F(MarchTest, whoever_wins_reads_how_many_wounded_find_beds) {
  state.own_dict("slots").set("hospital", Edit<Plot>{{"level", 1}});
  const std::string warning = "Hospital beds left for this squad: 0.";
  for (const int64_t wounded : {0, 100'000}) {
    state.set("wounded", Dict{{"inf_1", wounded}});
    open("screen.march", {{"site", site(WorldSite::Kind::CAMP)}});
    press("Clear");
    troop("inf_4")->slider()->set_value(100);
    frames();
    ASSERT_TRUE(reads("victory, ~")) << written();
    EXPECT_EQ(reads(warning), wounded > 0) << written();
  }
}

TEST_F(MarchTest, raids_can_be_met) {
  state.set("war", Dict{{"attacks", List{raid()}}, {"seq", 5}, {"next", 1e12}});
  state.set("items", Dict());
  open("screen.hunt");
  EXPECT_TRUE(button("No shield in stock: the shop sells them")->disabled());
  EXPECT_TRUE(button("Recall squads (0)")->disabled());
  EXPECT_TRUE(reads("At base in 00:06:"));
  const std::string before = written();
  EXPECT_TRUE(wait_until([&] { return written() != before; }, [this] { frames(1); }))
      << "it counts down by itself";
  state.set("items", Dict{{"shield_8h", 1}});
  open("screen.hunt");
  press("Raise shield for 8 h (have: 1)");
  EXPECT_GT(WarRules::shield_left(game().core), 0);
  EXPECT_TRUE(reads("Shield up"));
}

TEST_F(MarchTest, pages_notice_that_a_countdown_has_ended) {
  ManualClock time(clock().unix_time());
  const ClockInUse in_use(time);
  state.set("boosts", Dict{{"shield", Dict{{"end", state.num("clock") + 60}}}});
  for (const auto& [page, before, after] :
       {std::tuple<PageName, const char*, const char*>{"screen.hunt", "Shield up",
                                                       "Your base can be attacked"},
        {"screen.profile", "1m", "none — base can be attacked"}}) {
    open(page);
    EXPECT_TRUE(reads(before)) << written();
    time.advance(61);
    frames(60);
    EXPECT_TRUE(reads(after)) << written();
  }
}

TEST_F(MarchTest, the_handbook_leads_back_to_the_squad_as_it_was_picked) {
  open("screen.march", {{"site", site(WorldSite::Kind::CAMP)}});
  press("Clear");
  troop("tank_4")->slider()->set_value(250);
  press_control(window->find<Control>("Info"));
  press_control(window->find<Control>("More"));
  ASSERT_EQ(asked_page, "screen.guide");
  window->open("screen.guide", asked_with);
  frames(30);
  Control* back = window->find<Control>("Back");
  press_control(back);  // to the list of topics
  press_control(back);
  EXPECT_EQ(window->screen(), PageName("screen.march"));
  EXPECT_EQ(chosen(), 250);
  EXPECT_TRUE(troop("tank_4")->seen());
  press_control(back);
  frames(30);
  EXPECT_FALSE(window->is_open());
}

TEST_F(MarchTest, an_old_call_tells_its_age) {
  ManualClock time(clock().unix_time());
  const ClockInUse in_use(time);
  open("screen.hunt");
  net().chat.calls = List{Dict{{"id", 1}, {"text", "To the fort"}, {"at", game().now() - 3700}}};
  net().chat.calls_changed();
  frames();
  EXPECT_TRUE(reads("Urgent call · 1h 1m ago"));
  time.advance(60);
  frames(30);
  EXPECT_TRUE(reads("Urgent call · 1h 2m ago"));
}

TEST_F(MarchTest, an_army_in_the_hospital_is_not_to_be_trained_anew) {
  const std::string camp = site(WorldSite::Kind::CAMP);
  state.set("troops", Dict{{"inf_1", 50}});
  const View<> healthy = state.deep_copy();
  state.set("troops", Dict());
  open("screen.march", {{"site", camp}});
  EXPECT_TRUE(reads("No army"));
  EXPECT_TRUE(button("Train"));
  Dict away = state.deep_copy();
  away.set("marches", List{Dict{{"id", 1}, {"arrive", 1e12}}});
  game().load_state(away);
  window->open("screen.march", {{"site", camp}});
  EXPECT_TRUE(reads("Your soldiers are on a march"));
  state.set("wounded", Dict{{"inf_1", 50}});
  open("screen.march", {{"site", camp}});
  EXPECT_TRUE(reads("heal them first"));
  EXPECT_FALSE(button("Train"));
  press("Hospital");
  EXPECT_EQ(asked_with.text("tab"), "hospital");
  ASSERT_TRUE(game().act("heal").ok());
  window->open("screen.march", {{"site", camp}});
  EXPECT_TRUE(reads("they march again once healed"));
  game().load_state(healthy);
  frames(90);
  EXPECT_EQ(chosen(), 50) << "nobody waits in vain";
}

TEST_F(MarchTest, absurd_states_open_all_the_same) {
  const double much = 1e300;
  state.set("slots",
            Dict{{"hq", Dict{{"level", much}}}, {"barracks", 5}, {"factory", Dict{{"level", -3}}}});
  state.set("troops", Dict{{"inf_4", much}, {"tank_99", 5}, {"", -1}, {"art_1", "?"}});
  state.set("wounded", Dict{{"inf_4", much}, {"?", 4}});
  state.set("training", Dict{{"barracks", Dict{{"troop", 4}, {"total", 0}, {"end", much}}}});
  state.set("marches", List{7, Dict{{"phase", 3}}});
  state.set("war", Dict{{"attacks", List{Dict(), "x"}}});
  state.own_dict("guild").set("rallies", List{Dict{{"id", 1}, {"launch", much}}, 5});
  state.set("builds", List{Dict{{"slot", "hq"}, {"end", much}}});
  const std::string camp = site(WorldSite::Kind::CAMP);
  for (const char* tab : {"inf", "tank", "art", "hospital"}) open("screen.troops", {{"tab", tab}});
  for (const char* slot : {"hq", "barracks", "factory"}) open("screen.building", {{"slot", slot}});
  for (const View<>& with : {Dict{{"site", camp}}, Dict{{"rally", 1}}, Dict{{"rally", much}}}) {
    open("screen.march", with);
  }
  open("screen.hunt");
  open("screen.speedup", {{"timer", "train:barracks"}});
  EXPECT_TRUE(window->is_open());
}

class SharedWorldPages : public OnlinePageTest {};

// There are no raids there, so nobody is frightened into buying shields.
TEST_F(SharedWorldPages, know_that_nobody_raids_bases) {
  show("screen.hunt");
  EXPECT_TRUE(reads("Your base is safe"));
  EXPECT_FALSE(button("No shield in stock: the shop sells them"));
  show("screen.profile");
  EXPECT_TRUE(reads("not needed: nobody raids here"));
  show("screen.guide", {{"topic", "defense"}});
  EXPECT_TRUE(reads("Nobody raids bases in the shared world. Yours"));
  EXPECT_FALSE(reads("A Camo net hides"));
  show("screen.building", {{"slot", "tesla_1"}});
  EXPECT_TRUE(reads("Nobody raids bases"));
}

}  // namespace
}  // namespace kelbrin
