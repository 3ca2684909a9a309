// Alliances: simulated ones offline, guilds of players in the shared world, rallies and bot
// players.
#include <set>

#include <gtest/gtest.h>

#include "core/json.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/bot_brain.h"
#include "game/rules/guild_rules.h"
#include "game/rules/item_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/rally_rules.h"
#include "game/rules/world_map.h"
#include "player.h"
#include "relief_world.h"

namespace kelbrin {
namespace {

constexpr double HOUR = 3600;

struct Member : Player {
  explicit Member(std::string_view who = {}) {
    core.who = who;
    core.shared_world = !who.empty();
    core.map<Plot>("slots").set("hq", Dict{{"level", 9}});
    core.map<Plot>("slots").set("comms", Dict{{"level", 3}});
    core.add_res("gold", 1e9);
  }
  void start_build(double seconds) {
    core.state.set(
        "builds",
        List{Dict{
            {"slot", "barracks"}, {"to", 1}, {"end", core.now() + seconds}, {"total", seconds}}});
  }
  double left() { return ItemRules::timer_state(core, "build:barracks").left; }
};

TEST(AllianceRules, simulated_allies_help_and_send_gifts) {
  Member player;
  GameCore& core = player.core;
  core.map<Plot>("slots").set("hq", Dict{{"level", 3}});
  EXPECT_EQ(player.run("alliance_join").error(), "Alliances unlock at HQ 4");
  core.map<Plot>("slots").set("hq", Dict{{"level", 4}});
  const double diamonds = core.res("diamonds");
  ASSERT_TRUE(player.run("alliance_join", {{"index", 77}}));
  EXPECT_EQ(AllianceRules::alliance_tag(core), "FRT");
  EXPECT_EQ(core.res("diamonds"), diamonds + 100);
  EXPECT_EQ(player.run("alliance_join").error(), "You're already in an alliance");

  player.start_build(10 * HOUR);
  const View<> timer{{"timer", "build:barracks"}};
  ASSERT_TRUE(player.run("alliance_help_request", timer));
  EXPECT_EQ(player.run("alliance_help_request", timer).error(), "Help already requested");
  player.wait(7.9);
  EXPECT_NEAR(player.left(), 36000 - 7.9, 1e-3);
  player.wait(0.1);
  EXPECT_NEAR(player.left(), 36000 - 8 - 360, 1e-3);

  player.wait(2 * HOUR);
  EXPECT_EQ(AllianceRules::others(core), 30);
  EXPECT_EQ(AllianceRules::gifts(core).size(), 1u);
  const CommandResult helped = player.run("alliance_help_all");
  EXPECT_EQ(helped["helped"], Value(30));
  EXPECT_EQ(helped["points"], Value(300));
  EXPECT_EQ(player.run("alliance_help_all").error(), "Nobody needs help");
  player.wait(2 * HOUR);
  EXPECT_EQ(player.run("alliance_help_all")["points"], Value(200));  // fifty a day count

  player.wait(100 * HOUR);
  EXPECT_EQ(AllianceRules::gifts(core).size(), 20u);
  std::set<std::string> givers;
  for (const View<AllianceGift> gift : AllianceRules::gifts(core)) givers.insert(gift.text("from"));
  EXPECT_GT(givers.size(), 5u);
  ASSERT_TRUE(player.run("alliance_gifts"));
  player.wait(0);
  EXPECT_EQ(AllianceRules::gifts(core).size(), 20u);  // those that found no room come now
}

TEST(AllianceRules, a_state_without_its_times_starts_now) {
  Member player;
  player.core.section<Membership>("alliance").set("id", 2);
  player.wait(0);
  player.wait(2 * HOUR);
  EXPECT_EQ(AllianceRules::gifts(player.core).size(), 1u);
  EXPECT_EQ(AllianceRules::others(player.core), 30);
}

TEST(AllianceRules, donations_raise_technology_and_alliance) {
  Member player;
  GameCore& core = player.core;
  player.run("alliance_join");
  for (int i = 0; i < 3; ++i) ASSERT_TRUE(player.run("alliance_donate", {{"tech", "logistics"}}));
  EXPECT_EQ(AllianceRules::tech_level(core, "logistics"), 1);
  EXPECT_EQ(AllianceRules::tech_xp(core, "logistics"), 20);
  EXPECT_EQ(AllianceRules::donate_cost(core, "logistics"), (Dict{{"gold", 2700}}));
  EXPECT_DOUBLE_EQ(AllianceRules::tech_bonus(core, "gather_speed"), 0.02);
  for (int i = 3; i < 20; ++i) ASSERT_TRUE(player.run("alliance_donate", {{"tech", "arms"}}));
  EXPECT_EQ(player.run("alliance_donate", {{"tech", "arms"}}).error(), "No donations left today");
  EXPECT_EQ(AllianceRules::points(core), 400);
  EXPECT_TRUE(player.run("alliance_store", {{"index", 0}}));

  core.section<Guild>("guild").set("xp", 0);
  AllianceRules::add_xp(core, 2600);
  EXPECT_EQ(AllianceRules::level(core), 3);
  EXPECT_EQ(AllianceRules::xp(core), 100);
  ASSERT_TRUE(player.run("alliance_leave"));
  EXPECT_EQ(AllianceRules::tech_bonus(core, "gather_speed"), 0);
  EXPECT_EQ(AllianceRules::points(core), 340);
  const double diamonds = core.res("diamonds");
  player.run("alliance_join");
  EXPECT_EQ(AllianceRules::level(core), 1);
  EXPECT_EQ(core.res("diamonds"), diamonds);  // one welcome only
}

TEST(AllianceRules, members_help_each_other_over_the_shared_record) {
  Member asker("a"), helper("b");
  Dict guild{{"info", Dict{{"name", "Union"}, {"tag", "UNI"}}}};
  for (Member* member : {&asker, &helper}) {
    member->core.state.set("guild", guild);
    AllianceRules::enter(member->core, 100);
  }
  asker.start_build(10 * HOUR);
  ASSERT_TRUE(asker.run("alliance_help_request", {{"timer", "build:barracks"}}));
  EXPECT_EQ(AllianceRules::others(asker.core), 0);
  EXPECT_EQ(AllianceRules::others(helper.core), 1);
  EXPECT_EQ(helper.run("alliance_help_all")["helped"], Value(1));
  EXPECT_FALSE(helper.run("alliance_help_all"));
  EXPECT_EQ(asker.left(), 36000);
  asker.wait(0);
  EXPECT_EQ(asker.left(), 36000 - 360);

  // A purchase sends everybody else a chest.
  helper.run("purchase", {{"product", "d_2600"}});
  asker.wait(0), helper.wait(0);
  EXPECT_TRUE(AllianceRules::gifts(helper.core).empty());
  ASSERT_EQ(AllianceRules::gifts(asker.core).size(), 1u);
  EXPECT_EQ(AllianceRules::gifts(asker.core)[0].view("kind"), "chest_hero");

  AllianceRules::leave(asker.core, "You were dismissed"_t);
  EXPECT_TRUE(guild.dict("help").empty());
  EXPECT_EQ(AllianceRules::alliance_name(helper.core), "Union");  // the others keep their record
  EXPECT_EQ(asker.core.list<Letter>("mail")[0].view("title"), "Alliance Union");
}

TEST(AllianceRules, old_records_move_to_their_place) {
  GameCore core;
  core.state = *parse_json_dict(R"({"alliance": {"id": 1, "tech": {"arms": {"level": 2}}, "rallies":
      [{"id": 4, "march": 7}, {"id": 5, "march": -1}]}})");
  AllianceRules::migrate(core);
  EXPECT_EQ(AllianceRules::tech_level(core, "arms"), 2);
  EXPECT_EQ(RallyRules::list(core)[0], (Dict{{"id", 4}, {"in", 1}}));
  EXPECT_EQ(RallyRules::list(core)[1].whole("in"), 0);
  EXPECT_EQ(core.section<Membership>("alliance"),
            (Dict{{"id", 1}, {"rally_marches", Dict{{"4", 7}}}}));
  const Value before = core.state.deep_copy();
  AllianceRules::migrate(core);
  EXPECT_EQ(core.state, before.dict());
}

class Guilds : public testing::Test {
 protected:
  CommandResult run(Member& member, std::string_view command, const View<>& args = {}) {
    return GameCommands::guild_operation(command)(
        {EditMap<Guild>(guilds), member.core.who, member.core, args});
  }
  CommandResult create(Member& member, std::string_view name, std::string_view tag) {
    return run(member, "alliance_create", {{"name", name}, {"tag", tag}});
  }
  int64_t rank(const Member& member) {
    return GuildRules::rank(guilds.dict("100"), member.core.who);
  }

  Dict guilds;
  Member ann{"ann"}, bob{"bob"}, cid{"cid"};
};

TEST_F(Guilds, are_founded_under_free_names) {
  EXPECT_EQ(create(ann, " ab ", "UNI").error(), "Name must be 3 to 20 characters");
  EXPECT_EQ(create(ann, "Union", "U-1").error(), "Tag must be 3 letters or digits");
  const double diamonds = ann.core.res("diamonds");
  EXPECT_EQ(create(ann, " Union ", "u1я")["key"], Value("100"));
  EXPECT_EQ(ann.core.res("diamonds"), diamonds - 300);
  EXPECT_EQ(guilds.dict("100").dict("info").view("tag"), "U1Я");
  EXPECT_EQ(create(bob, "uNION", "XYZ").error(), "This name is taken");
  EXPECT_EQ(create(bob, "Others", "U1Я").error(), "This tag is taken");
  bob.core.map("res").set("diamonds", 299);
  EXPECT_EQ(create(bob, "Others", "OTH").error(), "Requires 300 diamonds");
  guilds.set("105", Dict());
  EXPECT_EQ(create(cid, "Others", "OTH")["key"], Value("106"));
  EXPECT_EQ(GuildRules::summary(guilds).keys(), (std::vector<std::string>{"100", "106"}));
}

TEST_F(Guilds, ranks_decide_who_may_do_what) {
  create(ann, "Union", "UNI");
  const View<> join{{"index", 100}}, with_bob{{"id", "bob"}}, with_cid{{"id", "cid"}};
  EXPECT_TRUE(run(bob, "alliance_join", join)["joined"].flag());
  EXPECT_EQ(run(bob, "alliance_open").error(), "Requires rank R4");
  ASSERT_TRUE(run(ann, "alliance_open", {{"open", false}}));
  EXPECT_TRUE(run(cid, "alliance_join", join)["applied"].flag());
  EXPECT_EQ(GuildRules::summary(guilds).dict("100").list("apps"), (List{"cid"}));
  EXPECT_EQ(run(bob, "alliance_accept", with_cid).error(), "Requires rank R4");

  EXPECT_EQ(run(ann, "alliance_rank", {{"id", "bob"}, {"rank", 5}}).error(),
            "Rank must be below yours");
  ASSERT_TRUE(run(ann, "alliance_rank", {{"id", "bob"}, {"rank", 4}}));
  ASSERT_TRUE(run(bob, "alliance_accept", with_cid));
  EXPECT_EQ(run(bob, "alliance_accept", with_cid).error(), "No application");
  EXPECT_EQ(run(bob, "alliance_kick", {{"id", "ann"}}).error(), "Only for lower ranks");
  EXPECT_EQ(run(bob, "alliance_kick", with_bob).error(), "The player is not in the alliance");

  EXPECT_EQ(run(ann, "alliance_leave").error(), "Hand over leadership first");
  ASSERT_TRUE(run(ann, "alliance_transfer", with_cid));
  EXPECT_EQ(rank(ann), 4);
  EXPECT_EQ(rank(cid), 5);
  for (Member* member : {&ann, &bob, &cid}) EXPECT_TRUE(run(*member, "alliance_leave"));
  EXPECT_TRUE(guilds.empty());
  EXPECT_EQ(run(ann, "alliance_leave").error(), "You're not in an alliance");
  EXPECT_EQ(run(ann, "alliance_join", {{"index", "100"}}).error(), "No such alliance");
}

// Each squad fights beside the simulated allies, and the log is everybody's.
TEST(AllianceRules, a_rally_that_one_member_wins_is_logged_as_won) {
  for (const bool weak_one_fights : {true, false}) {
    Member strong("a"), weak("b");
    Dict guild{{"info", Dict{{"name", "Union"}, {"tag", "UNI"}}}};
    for (Member* member : {&strong, &weak}) {
      member->core.state.set("guild", guild);
      AllianceRules::enter(member->core, 100);
      member->core.map<Plot>("slots").set("command", Dict{{"level", 30}});
      member->core.state.set("troops", Dict{{"inf_1", 1}, {"inf_9", 4000}});
    }
    View<Rally> rally;
    const auto garrison = [&rally] {
      return static_cast<double>(WorldMap::army_power(RallyRules::target_army(rally)));
    };
    do {  // the allies alone would lose it
      rally = RallyRules::find(strong.core, RallyRules::announce(strong.core)["id"].whole());
    } while (rally.num("power") >= 0.9 * garrison() ||
             RallyRules::fight(weak.core, rally, Dict{{"inf_1", 1}}, {}, "").flag("win"));
    ASSERT_TRUE(strong.run("march", {{"rally", rally["id"]}, {"troops", Dict{{"inf_9", 4000}}}}));
    ASSERT_TRUE(weak.run("march", {{"rally", rally["id"]}, {"troops", Dict{{"inf_1", 1}}}}));
    const double left = rally.num("arrive") - strong.core.now();
    strong.wait(left);
    ASSERT_TRUE(MarchRules::marches(strong.core)[0].flag("win"));
    if (!weak_one_fights) weak.run("march_recall", {{"id", 1}});
    weak.wait(left);
    ASSERT_FALSE(MarchRules::marches(weak.core)[0].flag("win"));
    EXPECT_TRUE(RallyRules::log_list(weak.core)[0].flag("win"));
  }
}

class Rallies : public InBothWorlds, public testing::Test {
 protected:
  Rallies() {
    player.run("alliance_join");
    core.map<Plot>("slots").set("command", Dict{{"level", 30}});
    core.state.set("troops", Dict{{"inf_9", 4000}});
  }
  View<Rally> announce() {
    return RallyRules::find(core, RallyRules::announce(core)["id"].whole());
  }
  CommandResult join(const View<Rally>& rally, int64_t count) {
    return player.run("march", {{"rally", rally["id"]}, {"troops", Dict{{"inf_9", count}}}});
  }
  Member player;
  GameCore& core = player.core;
};

INSTANTIATE_TEST_SUITE_P(InBothWorlds, Rallies, testing::Bool());

TEST_P(Rallies, are_called_regularly) {
  player.wait(0);
  player.wait(299);
  EXPECT_TRUE(RallyRules::list(core).empty());
  player.wait(1);
  ASSERT_EQ(RallyRules::list(core).size(), 1u);
  EXPECT_GE(RallyRules::next_at(core) - core.now(), 5400);
  const View<Rally> rally = RallyRules::list(core)[0];
  EXPECT_EQ(core.news.back().text("text"), rally.text("leader") + " is rallying on " +
                                               RallyRules::target_name(core, rally).text() +
                                               ". Join in!");

  player.wait(600);
  EXPECT_EQ(join(rally, 100).error(), "The rally has already marched");
  player.wait(rally.num("arrive") - core.now());
  EXPECT_TRUE(RallyRules::list(core).empty());
  EXPECT_EQ(RallyRules::log_list(core).size(), 1u);
  EXPECT_EQ(join(rally, 100).error(), "The rally is gone");
}

// Bases there are players' homes, or empty pads.
TEST_P(Rallies, of_real_players_go_to_camps_in_the_name_of_the_alliance) {
  core.map<Plot>("slots").set("hq", Dict{{"level", 12}});
  core.shared_world = true;
  core.who = "ann";
  for (int i = 0; i < 20; ++i) {
    const View<Rally> rally = announce();
    EXPECT_EQ(WorldMap::site(rally.view("site"))->kind, WorldSite::Kind::CAMP);
    EXPECT_EQ(rally.view("leader"), AllianceRules::alliance_name(core));
  }
}

TEST_P(Rallies, share_losses_and_loot) {
  const View<Rally> rally = announce();
  ASSERT_TRUE(join(rally, 1000));
  EXPECT_EQ(join(rally, 100).error(), "Your squad is already in the rally");
  EXPECT_EQ(rally.whole("in"), 1);
  player.wait(rally.num("arrive") - core.now());
  const View<March> march = MarchRules::marches(core)[0];
  ASSERT_TRUE(march.flag("win"));
  const WorldSite* site = WorldMap::site(rally.view("site"));
  const View<> whole = WorldMap::camp_reward(site->level);
  EXPECT_GT(march.dict("loot").num("gold"), whole.num("gold") * 0.5);
  EXPECT_LE(march.dict("loot").num("gold"), whole.num("gold"));
  EXPECT_EQ(march.dict("troops").whole("inf_9") + march.dict("hurt").whole("inf_9"), 1000);
  EXPECT_FALSE(MarchRules::camp_ready(core, site->id));
  EXPECT_TRUE(RallyRules::list(core).empty());
  EXPECT_TRUE(core.section<Membership>("alliance").dict("rally_marches").empty());
}

// Whoever brings a few soldiers may lose with the others and keep them all.
TEST_P(Rallies, send_nobody_to_the_hospital_who_is_not_hurt) {
  core.map<Plot>("slots").set("hospital", Dict{{"level", 1}});
  core.state.set("troops", Dict{{"art_5", 1}});
  const View<> squad{{"art_5", 1}};
  View<Rally> rally;
  View<BattleReport> outcome;
  do {
    rally = announce();
    outcome = RallyRules::fight(core, rally, squad, {}, "");
  } while (outcome.flag("win") || !outcome.dict("a_losses").empty());
  ASSERT_TRUE(player.run("march", {{"rally", rally["id"]}, {"troops", squad}}));
  player.wait(rally.num("arrive") - core.now());
  EXPECT_EQ(core.list<Letter>("mail")[0].view("body"), "Your squad retreated without losses.");
  EXPECT_EQ(core.news.back().view("text"), "No losses.");
}

TEST_P(Rallies, can_be_left) {
  const View<Rally> rally = announce();
  for (const int march : {1, 2, 3}) {
    ASSERT_TRUE(join(rally, 1000));
    player.run("march_recall", {{"id", march}});
    player.wait(0);
    EXPECT_EQ(rally.whole("in"), 0);
  }
  EXPECT_EQ(rally.list("with").size(), 1u);  // all members hold and store that record

  const View<Rally> second = announce();
  ASSERT_TRUE(join(second, 500));
  player.run("alliance_leave");
  EXPECT_EQ(MarchRules::marches(core).size(), 1u);
  EXPECT_EQ(MarchRules::marches(core)[0].view("phase"), "back");
  player.wait(2 * HOUR);
  EXPECT_EQ(ArmyRules::total(core), 4000);
}

TEST(BotBrain, looks_at_its_game_only_when_awake) {
  Player player;
  GameCore& core = player.core;
  core.state.set("clock", 12 * HOUR);
  BotBrain::make(core, 3, 1);
  core.section<BotPlan>("bot").set("shift", 0);
  EXPECT_FALSE(BotBrain::tick(core));
  core.advance(30);
  EXPECT_TRUE(BotBrain::tick(core));
  EXPECT_EQ(core.list<Job>("builds").size(), 1u);
  const double pause = core.section<BotPlan>("bot").num("next") - core.now();
  EXPECT_GE(pause, 300);
  EXPECT_LE(pause, 900);
  core.state.set("clock", 24 * HOUR + 7.4 * HOUR);
  EXPECT_FALSE(BotBrain::tick(core));
  core.state.set("clock", 24 * HOUR + 7.8 * HOUR);
  EXPECT_TRUE(BotBrain::tick(core));
}

}  // namespace
}  // namespace kelbrin
