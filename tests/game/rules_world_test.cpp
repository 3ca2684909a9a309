// The world map, battles, the conquest campaign, marches and raids.
#include <gtest/gtest.h>

#include "core/files.h"
#include "core/random.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/battle.h"
#include "game/rules/conquest_rules.h"
#include "game/rules/mail_rules.h"
#include "game/rules/march_rules.h"
#include "game/rules/war_alerts.h"
#include "game/rules/war_rules.h"
#include "game/rules/world_bake.h"
#include "game/rules/world_map.h"
#include "game/rules/world_relief.h"
#include "player.h"
#include "relief_world.h"

namespace kelbrin {
namespace {

constexpr double HOUR = 3600;
using Kind = WorldSite::Kind;

Edit<BattleSide> side(const View<>& troops, const Views<>& heroes = {}, const View<>& levels = {}) {
  return {{"troops", troops}, {"heroes", heroes}, {"levels", levels}};
}

TEST(Battle, both_sides_strike_at_once_for_eight_rounds) {
  const View<BattleReport> report = Battle::fight(side({{"inf_1", 100}}), side({{"tank_1", 100}}));
  EXPECT_TRUE(report.flag("win"));
  EXPECT_EQ(report.whole("last_round"), 8);
  const View<BattleRound> first = report.records<BattleRound>("rounds")[0];
  EXPECT_EQ(first.dict("a"), (Dict{{"inf_1", 81}}));
  EXPECT_EQ(first.dict("b"), (Dict{{"tank_1", 80}}));
  EXPECT_EQ(report.dict("a_losses"), (Dict{{"inf_1", 75}}));
  EXPECT_EQ(report.dict("b_losses"), (Dict{{"tank_1", 90}}));
  EXPECT_EQ(report.dict("a_left"), (Dict{{"inf_1", 25}}));
}

TEST(Battle, heroes_act_in_their_rounds) {
  const View<> troops{{"inf_3", 500}, {"art_3", 300}};
  const View<BattleSide> led = side(troops, {"zorina", "grach"}, {{"zorina", List{30, 3}}});
  const View<BattleReport> with = Battle::fight(led, side(troops));
  const View<BattleReport> without = Battle::fight(side(troops), side(troops));
  EXPECT_TRUE(with.flag("win"));
  EXPECT_FALSE(without.flag("win"));  // equals defend themselves
  EXPECT_EQ(without.num("damage_a"), without.num("damage_b"));
  const Views<BattleRound> rounds = with.records<BattleRound>("rounds");
  EXPECT_TRUE(rounds[0].list("events").empty());
  const Views<BattleEvent> second = rounds[1].records<BattleEvent>("events");
  ASSERT_EQ(second.size(), 2u);
  EXPECT_EQ(
      second[0],
      (Dict{{"side", "a"}, {"hero", "zorina"}, {"skill", "Rear shot"}, {"kind", "backline"}}));
  EXPECT_EQ(second[1].view("kind"), "shield");
  // The rear shot reaches the artillery while the infantry still stands in front of it.
  EXPECT_LT(rounds[1].dict("b").whole("art_3"), 300);
  EXPECT_EQ(without.records<BattleRound>("rounds")[1].dict("b").whole("art_3"), 300);
}

TEST(Battle, odd_sides_have_an_outcome) {
  EXPECT_TRUE(Battle::fight({}, {}).flag("win"));
  EXPECT_FALSE(Battle::fight({}, side({{"inf_1", 1}})).flag("win"));
  Edit<BattleSide> boss = side({{"inf_1", 10}});
  boss.set("boss", Edit<BossStats>{{"atk", 500}, {"def", 500}, {"hp", 1e9}});
  const View<BattleReport> report = Battle::fight(side({{"inf_1", 20}}), boss);
  EXPECT_TRUE(report.flag("win"));
  EXPECT_EQ(report.dict("b_left").whole("boss"), 1);
  EXPECT_FALSE(report.dict("b_losses").has("boss"));
  const View<> broken{{"troops", Dict{{"inf_1", "many"}, {"what", 3}, {"tank_2", -5}}},
                      {"heroes", 7}};
  EXPECT_EQ(Battle::fight(broken, side({{"inf_1", 5}})).dict("a_left").size(), 1u);
}

TEST(Conquest, stages_grow) {
  EXPECT_EQ(ConquestRules::enemy(1).dict("troops"),
            (Dict{{"inf_1", 18}, {"tank_1", 6}, {"art_1", 6}}));
  EXPECT_EQ(ConquestRules::enemy(2).dict("troops"),
            (Dict{{"inf_1", 15}, {"tank_1", 44}, {"art_1", 15}}));
  EXPECT_EQ(ConquestRules::enemy_power(1), 91);
  EXPECT_EQ(ConquestRules::enemy_tier(12), 1);
  EXPECT_EQ(ConquestRules::enemy_tier(200), 10);
  EXPECT_EQ(
      ConquestRules::first_reward(10),
      (Dict{{"gold", 2100}, {"xp_100", 3}, {"steel", 760}, {"diamonds", 30}, {"chest_rare", 1}}));
  EXPECT_EQ(ConquestRules::chapter_name(100), "Colossus Lair");
  EXPECT_EQ(ConquestRules::chapter_name(201), "Borderlands 3");
}

TEST(Conquest, fights_cost_nothing_and_bring_trophies) {
  Player player;
  GameCore& core = player.core;
  EXPECT_EQ(player.run("conquest_collect").error(), "No trophies yet");
  const CommandResult won = player.run("conquest_fight");
  ASSERT_TRUE(won["report"].dict().flag("win"));
  EXPECT_EQ(ArmyRules::total(core), 60);
  EXPECT_EQ(ConquestRules::stage(core), 2);
  core.advance(13 * HOUR);
  EXPECT_EQ(player.run("conquest_collect")["got"], Value(Dict{{"gold", 960}, {"xp_100", 3}}));

  core.section<Conquest>("conquest").set("stage", 90);
  EXPECT_FALSE(player.run("conquest_fight")["report"].dict().flag("win"));
  EXPECT_EQ(ConquestRules::stage(core), 90);
  core.state.set("troops", Dict());
  EXPECT_FALSE(player.run("conquest_fight"));
}

struct SiteCount {
  int bases = 0, fields = 0, camps = 0;
  uint64_t sum = 0;
  bool operator==(const SiteCount&) const = default;
};

// Marches and records of stored games name the sites: a change needs a new version of that world.
TEST(WorldMap, every_machine_has_the_same_sites) {
  const auto count = [] {
    SiteCount count;
    for (const WorldSite& site : WorldMap::sites()) {
      ++(site.kind == Kind::BASE    ? count.bases
         : site.kind == Kind::FIELD ? count.fields
                                    : count.camps);
      count.sum =
          count.sum * 31 + site.cell.x * 977 + site.cell.y * 13 + site.level * 7 + site.res.size();
    }
    return count;
  };
  EXPECT_EQ(count(), (SiteCount{30, 36, 34, 1214445086723031395u}));
  const ReliefWorld world;
  EXPECT_EQ(count(), (SiteCount{23, 30, 19, 5738462512605903548u}));
}

class Sites : public InBothWorlds, public testing::Test {};
INSTANTIATE_TEST_SUITE_P(InBothWorlds, Sites, testing::Bool());

TEST_P(Sites, stand_apart) {
  const std::vector<WorldSite>& sites = WorldMap::sites();
  for (const WorldSite& site : sites) {
    EXPECT_EQ(WorldMap::site(site.id), &site);
    const Cell away = site.cell - WorldMap::HOME;
    EXPECT_GT(std::max(std::abs(away.x), std::abs(away.y)), 7 + WorldMap::radius(site.kind))
        << site.id;
    for (const WorldSite& other : sites) {
      const Cell gap = site.cell - other.cell;
      const int room = WorldMap::radius(site.kind) + WorldMap::radius(other.kind);
      EXPECT_TRUE(&site == &other || std::max(std::abs(gap.x), std::abs(gap.y)) > room);
    }
  }
  for (const char* id : {"s100", "s-1", "s01", "x3", "s", ""})
    EXPECT_EQ(WorldMap::site(id), nullptr) << id;
}

TEST(WorldMap, the_other_world_has_hills_and_lakes_between_its_sites) {
  const ReliefWorld world;
  const WorldRelief& relief = WorldMap::relief();
  for (const WorldSite& site : WorldMap::sites()) {
    const int radius = WorldMap::radius(site.kind);
    EXPECT_LE(relief.water(site.cell.centre()), -radius - 1.5) << site.id;
    EXPECT_LT(relief.unevenness(site.cell, radius - 1), 0.5) << site.id;
  }
  double highest = 0;
  int wet = 0;
  for (int y = 0; y < WorldMap::SIZE; ++y) {
    for (int x = 0; x < WorldMap::SIZE; ++x) {
      highest = std::max(highest, relief.height({double(x), double(y)}));
      wet += relief.water(Cell{x, y}.centre()) > 0;
    }
  }
  EXPECT_NEAR(highest, 3.17, 0.005);
  EXPECT_NEAR(wet, 3700, 100);
  EXPECT_EQ(relief.height({-0.1, 5}), 0);
  EXPECT_EQ(relief.water({5, 128.1}), -99);
  EXPECT_EQ(relief.light(WorldMap::HOME.centre()), 1);
}

class BakedWorld : public InBothWorlds, public testing::Test {};
INSTANTIATE_TEST_SUITE_P(InBothWorlds, BakedWorld, testing::Bool());

TEST_P(BakedWorld, is_taken_unless_it_is_of_another_version) {
  Edit<WorldBake> record = WorldMap::bake_fresh();
  const WorldSite made = WorldMap::sites()[30];
  const Vec2 hill{40.3, 21.8};
  const double height = WorldMap::relief().height(hill), light = WorldMap::relief().light(hill);
  const auto forest = WorldMap::relief().field(WorldRelief::Field::WATER, 2);
  record.own_records<BakedSite>("sites")[30].set("level", made.level + 1);
  const auto level = [&record] {
    EXPECT_FALSE(user_files().write(WorldBake::FILE, WorldBake::to_file(record)));
    WorldMap::reset_cache();
    return WorldMap::sites()[30].level;
  };
  const std::string packaged = packaged_files().root();
  set_file_roots(user_files().root(), user_files().root());
  EXPECT_EQ(level(), made.level + 1);
  const WorldSite& baked = WorldMap::sites()[30];
  EXPECT_EQ(std::tuple(baked.id, baked.cell, baked.kind, baked.res, baked.general),
            std::tuple(made.id, made.cell, made.kind, made.res, made.general));
  EXPECT_EQ(WorldMap::relief().height(hill), height);
  EXPECT_EQ(WorldMap::relief().light(hill), light);
  EXPECT_EQ(WorldMap::relief().field(WorldRelief::Field::WATER, 2), forest);

  WorldMap::force_fresh(true);
  EXPECT_EQ(level(), made.level);
  WorldMap::force_fresh(false);
  record.set("version", WorldMap::version() - 1);
  EXPECT_EQ(level(), made.level);
  set_file_roots(packaged, user_files().root());
}

TEST(WorldMap, sites_are_found_by_place) {
  const WorldSite& site = WorldMap::sites()[42];
  EXPECT_EQ(WorldMap::sites_in({site.cell.x, site.cell.y, 1, 1}), (std::vector{&site}));
  EXPECT_TRUE(WorldMap::sites_in({site.cell.x + 1, site.cell.y, 1, 1}).empty());
  EXPECT_EQ(WorldMap::sites_near(site.cell.centre(), 0.1), (std::vector{&site}));
  GameCore core;
  const auto camps = WorldMap::nearest(core, {Kind::CAMP});
  core.claimed.set(camps[0]->id, "somebody");
  EXPECT_EQ(WorldMap::nearest(core, {Kind::CAMP})[0], camps[1]);
  EXPECT_TRUE(WorldMap::hidden(core, *camps[0]));
  EXPECT_FALSE(WorldMap::hidden(core, WorldMap::sites()[0]));
  core.hide_free_bases = true;
  EXPECT_TRUE(WorldMap::hidden(core, WorldMap::sites()[0]));
}

TEST(WorldMap, sites_of_each_level_hold_their_army_and_loot) {
  const View<BattleSide> camp = WorldMap::camp_army(1);
  EXPECT_EQ(camp.dict("troops"), (Dict{{"inf_1", 36}, {"tank_1", 12}, {"art_1", 12}}));
  const View<BattleSide> base = WorldMap::base_army(1);
  EXPECT_EQ(base.dict("troops"), (Dict{{"inf_1", 54}, {"tank_1", 18}, {"art_1", 18}}));
  EXPECT_DOUBLE_EQ(base.dict("bonus").num("all_def"), 0.135);
  EXPECT_EQ(
      WorldMap::camp_reward(10),
      (Dict{
          {"gold", 30000}, {"xp_100", 5}, {"steel", 14000}, {"speed_5m", 2}, {"chest_common", 1}}));
  EXPECT_EQ(WorldMap::base_loot(15),
            (Dict{{"gold", 150000}, {"steel", 74000}, {"oil", 30000}, {"chest_rare", 1}}));
  EXPECT_EQ(WorldMap::field_amount(6), 380000);
  EXPECT_DOUBLE_EQ(WorldMap::gather_rate(2), 8700);
  EXPECT_EQ(WorldMap::travel_seconds({0, 0}, {10, 0}, 0.25), 20);
  EXPECT_EQ(WorldMap::travel_seconds({0, 0}, {1, 0}), 5);
  EXPECT_EQ(WorldMap::site_name(&WorldMap::sites()[0]).text(), "[HWK] Frost");
  EXPECT_EQ(WorldMap::site_name(nullptr).text(), "Target");
}

class Marches : public InBothWorlds, public testing::Test {
 protected:
  const WorldSite& nearest(Kind kind) { return *WorldMap::nearest(core, {kind})[0]; }
  CommandResult send(const WorldSite& site, const View<>& troops) {
    return player.run("march", {{"site", site.id}, {"troops", troops}});
  }
  View<March> march() { return MarchRules::marches(core)[0]; }
  // Lets the first march reach its next phase.
  void arrive() { player.wait(march().num("arrive") - core.now()); }
  void return_home() { player.wait(march().num("back") - core.now()); }
  std::string_view latest_news() { return core.news.back().view("title"); }

  Player player;
  GameCore& core = player.core;
};

INSTANTIATE_TEST_SUITE_P(InBothWorlds, Marches, testing::Bool());

TEST_P(Marches, gather_and_bring_home_exactly_what_they_carry) {
  core.state.set("troops", Dict{{"inf_1", 150}});
  const WorldSite& field = nearest(Kind::FIELD);
  const int64_t full = WorldMap::field_amount(field.level);
  ASSERT_TRUE(send(field, {{"inf_1", 100}, {"tank_1", 0}}));
  EXPECT_EQ(ArmyRules::total(core), 50);
  arrive();
  EXPECT_EQ(march().view("phase"), "work");
  EXPECT_NEAR(march().num("work_end") - core.now(),
              1200 / WorldMap::gather_rate(field.level) * HOUR, 1e-6);

  const double before = core.res(field.res);
  player.wait(march().num("work_end") - core.now());
  EXPECT_EQ(MarchRules::field_left(core, field.id), full - 1200);
  return_home();
  EXPECT_EQ(core.res(field.res), before + 1200);
  EXPECT_EQ(ArmyRules::total(core), 150);
  EXPECT_TRUE(MarchRules::marches(core).empty());
  EXPECT_TRUE(core.section<World>("world").dict("holders").empty());
  EXPECT_EQ(core.counter("gathered"), 1);
}

TEST_P(Marches, an_emptied_field_recovers) {
  const WorldSite& field = nearest(Kind::FIELD);
  core.section<World>("world").own_dict("fields").set(field.id, 1);
  ASSERT_TRUE(send(field, {{"inf_1", 10}}));
  arrive();
  player.wait(1);
  EXPECT_EQ(MarchRules::field_left(core, field.id), 0);
  EXPECT_EQ(march().dict("loot").whole(field.res), 1);
  return_home();
  EXPECT_EQ(send(field, {{"inf_1", 10}}).error(), "The field is depleted");
  core.advance(HOUR);
  EXPECT_EQ(MarchRules::field_left(core, field.id), WorldMap::field_amount(field.level));
}

TEST_P(Marches, a_recalled_squad_keeps_what_it_has) {
  const WorldSite& field = nearest(Kind::FIELD);
  ASSERT_TRUE(send(field, {{"inf_1", 50}}));
  core.advance(4);
  ASSERT_TRUE(player.run("march_recall", {{"id", 1}}));
  EXPECT_EQ(player.run("march_recall", {{"id", 1}}).error(), "The squad is already returning");
  EXPECT_EQ(march().num("back"), core.now() + 4);
  player.wait(4);
  EXPECT_EQ(player.run("march_recall", {{"id", 1}}).error(), "No such march");

  // Called back in the moment of arrival it has gathered nothing, and says so.
  ASSERT_TRUE(send(field, {{"inf_1", 50}}));
  arrive();
  ASSERT_TRUE(player.run("march_recall", {{"id", 2}}));
  return_home();
  EXPECT_TRUE(core.news.back().view("text").ends_with("no loot."));
  EXPECT_EQ(core.counter("gathered"), 0);
}

TEST_P(Marches, camps_fall_and_come_back) {
  core.state.set("troops", Dict{{"inf_3", 180}});
  const WorldSite& camp = nearest(Kind::CAMP);
  ASSERT_TRUE(send(camp, {{"inf_3", 180}}));
  EXPECT_EQ(send(camp, {{"inf_3", 1}}).error(), "All march slots are busy");
  arrive();
  ASSERT_TRUE(march().flag("win"));
  const View<Letter> letter = core.list<Letter>("mail")[0];
  EXPECT_TRUE(letter.view("title").starts_with("Victory: Raider outpost Lv. "));
  EXPECT_EQ(letter.record<BattleReport>("report").dict("mine"), (Dict{{"inf_3", 180}}));
  EXPECT_EQ(core.news.back().text("target"), "mail:" + std::to_string(letter.whole("id")));

  const int64_t hurt = march().dict("hurt").whole("inf_3");
  ASSERT_GT(hurt, 0);
  const double gold = core.res("gold");
  return_home();
  EXPECT_EQ(core.res("gold"), gold + WorldMap::camp_reward(camp.level).num("gold"));
  EXPECT_EQ(ArmyRules::total(core), 180 - hurt);  // no hospital: the hurt die
  EXPECT_EQ(send(camp, {{"inf_3", 1}}).error(),
            "The camp is destroyed; the raiders haven't returned yet");
  core.advance(MarchRules::CAMP_RESPAWN);
  EXPECT_TRUE(send(camp, {{"inf_3", 1}}));
}

TEST_P(Marches, only_a_hospital_that_stands_takes_in_the_wounded) {
  for (const int64_t level : {0, 1}) {
    core.state.own_dict("slots").set("hospital", Edit<Plot>{{"level", level}});
    core.state.set("troops", Dict{{"inf_1", 1}});
    ASSERT_TRUE(send(nearest(Kind::CAMP), {{"inf_1", 1}}));
    arrive();
    ASSERT_FALSE(march().flag("win"));
    const std::string_view promise = "The squad retreated. The wounded wait in the hospital.";
    EXPECT_EQ(core.list<Letter>("mail")[0].view("body") == promise, level > 0);
    const int64_t letters = core.state.whole("mail_seq");
    return_home();
    EXPECT_EQ(ArmyRules::wounded_total(core), level);
    EXPECT_EQ(core.state.whole("mail_seq"), letters) << "all is said";
  }
}

TEST_P(Marches, letters_about_a_lost_fight_do_not_promise_a_weaker_camp) {
  const WorldSite& camp = nearest(Kind::CAMP);
  Dict squad{{"inf_1", 1}};
  const auto battle = [&] {
    return Battle::fight(Battle::player_side(core, squad, {}, ""), WorldMap::site_army(camp));
  };
  while (!battle().flag("win")) squad.set("inf_1", squad.whole("inf_1") + 1);
  squad.set("inf_1", squad.whole("inf_1") - 1);
  ASSERT_FALSE(battle().dict("b_losses").empty());
  core.state.set("troops", squad);
  ASSERT_TRUE(send(camp, squad));
  arrive();
  EXPECT_TRUE(core.list<Letter>("mail")[0].record<BattleReport>("report").dict("b_losses").empty());
}

// Until the squad is home beds are taken and come free.
TEST_P(Marches, letters_tell_who_finds_no_bed) {
  core.map<Plot>("slots").set("hospital", Dict{{"level", 1}});
  const int64_t beds = ArmyRules::hospital_capacity(core);
  const auto letter = [this] { return core.list<Letter>("mail")[0].text("body"); };
  const auto lose = [&](const View<>& wounded, const View<>& others_hurt) {
    core.state.set("wounded", wounded);
    core.state.set("troops", Dict{{"inf_1", 5}});
    ASSERT_TRUE(send(nearest(Kind::CAMP), {{"inf_1", 5}}));
    core.list<March>("marches").add(
        Dict{{"id", 99}, {"phase", "back"}, {"back", 1e12}, {"hurt", others_hurt}});
    arrive();
    ASSERT_EQ(march().dict("hurt"), (Dict{{"inf_1", 5}}));
  };
  const auto others_come_home = [&] { core.list<March>("marches").remove(1); };

  lose({{"inf_1", 10}}, {{"inf_2", beds - 12}});
  EXPECT_TRUE(letter().ends_with("whoever finds none dies."));
  others_come_home();
  const std::string before = letter();
  return_home();
  EXPECT_EQ(ArmyRules::wounded_total(core), 15);
  EXPECT_EQ(letter(), before) << "nobody died";

  lose({{"inf_1", 10}}, {{"inf_2", beds - 15}});
  EXPECT_TRUE(letter().ends_with("The wounded wait in the hospital."));
  others_come_home();
  core.state.set("wounded", Dict{{"inf_1", beds - 2}});
  core.list<March>("marches")[0].set("hurt", Dict{{"inf_1", 1236}});
  return_home();
  EXPECT_TRUE(letter().ends_with("234 of the squad's wounded died.")) << letter();
}

TEST_P(Marches, wrong_squads_stay_at_home) {
  const WorldSite& camp = nearest(Kind::CAMP);
  core.map<Plot>("slots").set("command", Dict{{"level", 10}});
  core.state.set("troops", Dict{{"inf_1", 5000}});
  EXPECT_EQ(player.run("march").error(), "No such target");
  EXPECT_EQ(send(camp, {}).error(), "The squad is empty");
  EXPECT_EQ(send(camp, {{"inf_1", -7}, {"art_1", "x"}}).error(), "The squad is empty");
  EXPECT_EQ(send(camp, {{"inf_1", 1e300}}).error(), "Not enough troops");
  EXPECT_EQ(send(camp, {{"inf_2", 1}}).error(), "Not enough troops");
  EXPECT_EQ(send(camp, {{"inf_1", 1701}}).error(), "The squad exceeds the Command Post limit");
  EXPECT_EQ(player.run("march", {{"rally", 3}, {"troops", Dict{{"inf_1", 1}}}}).error(),
            "The rally is gone");
  core.claimed.set(camp.id, "p2");
  EXPECT_TRUE(send(camp, {{"inf_1", 1}}).error().starts_with("This is a real player's base"));
  core.claimed.clear();
  EXPECT_TRUE(MarchRules::marches(core).empty());
  EXPECT_EQ(core.map("troops"), (Dict{{"inf_1", 5000}}));
  ASSERT_TRUE(send(camp, {{"inf_1", 1}}));
  EXPECT_EQ(send(camp, {{"inf_1", 1}}).error(), "A squad is already heading there");
}

TEST_P(Marches, another_world_sends_everybody_home) {
  core.map<Plot>("slots").set("hospital", Dict{{"level", 1}});
  ASSERT_TRUE(send(nearest(Kind::CAMP), {{"inf_1", 20}}));
  core.list<March>("marches")[0].set("hurt", Dict{{"inf_1", 7}});
  core.list<March>("marches")[0].set("loot", Dict{{"steel", 50}});
  const double steel = core.res("steel");
  core.state.set("world_v", 2);
  EXPECT_TRUE(MarchRules::migrate_world(core));
  EXPECT_EQ(ArmyRules::total(core), 60);
  EXPECT_EQ(ArmyRules::wounded_total(core), 7);
  EXPECT_EQ(core.res("steel"), steel + 50);
  EXPECT_TRUE(MarchRules::marches(core).empty());
  EXPECT_FALSE(MarchRules::migrate_world(core));
}

TEST_P(Marches, whoever_gathers_in_a_world_that_ends_keeps_what_he_has) {
  const WorldSite& field = nearest(Kind::FIELD);
  ASSERT_TRUE(send(field, {{"inf_1", 20}}));
  arrive();
  core.advance((march().num("work_end") - core.now()) / 2 + 0.1);
  const double before = core.res(field.res);
  const int64_t half = to_whole(march().num("cap") / 2);
  ASSERT_GT(half, 0);
  core.list<March>("marches")[0].set("site", "s0");  // the new world has other fields
  core.state.set("world_v", 2);
  EXPECT_TRUE(MarchRules::migrate_world(core));
  EXPECT_EQ(core.res(field.res), before + double(half));
}

// Two players of one world meet at a field.
TEST(FieldContest, the_stronger_squad_takes_the_field) {
  Player weak, strong;
  Dict world;
  for (Player* player : {&weak, &strong}) {
    player->core.shared_world = true;
    player->core.who = player == &weak ? "weak" : "strong";
    player->core.state.set("world", world);
  }
  weak.core.state.set("troops", Dict{{"inf_1", 100}});
  strong.core.state.set("troops", Dict{{"inf_5", 200}});
  const WorldSite& field = *WorldMap::nearest(weak.core, {Kind::FIELD})[0];
  ASSERT_TRUE(weak.run("march", {{"site", field.id}, {"troops", Dict{{"inf_1", 100}}}}));
  weak.wait(60);
  ASSERT_TRUE(strong.run("march", {{"site", field.id}, {"troops", Dict{{"inf_5", 200}}}}));
  strong.wait(60);
  const View<> holder = world.dict("holders").dict(field.id);
  EXPECT_EQ(holder.view("who"), "strong");
  EXPECT_EQ(
      strong.core.list<Letter>("mail")[0].text("title"),
      "Field taken: " + WorldMap::site_name(&field).text() + " Lv. " + std::to_string(field.level));

  weak.wait(60);
  const View<March> beaten = MarchRules::marches(weak.core)[0];
  EXPECT_EQ(beaten.view("phase"), "back");
  EXPECT_EQ(beaten.dict("hurt").whole("inf_1") + beaten.dict("troops").whole("inf_1"), 100);
  EXPECT_EQ(weak.core.news.back().view("title"), "Squad driven off a field");
  EXPECT_TRUE(weak.core.news.back().view("text").ends_with(
      "Wounded: " + std::to_string(beaten.dict("hurt").whole("inf_1")) + "."));
  EXPECT_TRUE(world.dict("evicted").empty());
  EXPECT_EQ(world.dict("holders").dict(field.id).view("who"), "strong");

  // Back again it finds the field held and loses.
  weak.wait(200);
  weak.core.state.set("troops", Dict{{"inf_1", 10}});
  strong.core.list<March>("marches")[0].set("work_end", 1e12);
  world.own_dict("holders").own_dict(field.id).set("until", 1e12);
  ASSERT_TRUE(weak.run("march", {{"site", field.id}, {"troops", Dict{{"inf_1", 10}}}}));
  weak.wait(60);
  EXPECT_TRUE(weak.core.news.back().view("title").starts_with("Field not taken: "));
}

TEST(FieldContest, whoever_was_hurt_taking_a_field_comes_home_when_it_is_lost_again) {
  Player first, second, third;
  Dict world;
  const std::string field = WorldMap::nearest(first.core, {Kind::FIELD})[0]->id;
  for (const auto& [player, name, soldiers] :
       {std::tuple{&first, "first", 100}, {&second, "second", 140}, {&third, "third", 130}}) {
    player->core.shared_world = true;
    player->core.who = name;
    player->core.state.set("world", world);
    player->core.state.set("troops", Dict{{"inf_1", soldiers}});
    player->core.map<Plot>("slots").set("hospital", Dict{{"level", 1}});
    ASSERT_TRUE(player->run("march", {{"site", field}, {"troops", Dict{{"inf_1", soldiers}}}}));
    for (Player* one : {&first, &second, &third}) one->wait(60);
  }
  GameCore& core = second.core;
  second.wait(0);
  ASSERT_EQ(MarchRules::marches(core)[0].view("phase"), "back");
  second.wait(60);
  EXPECT_EQ(ArmyRules::total(core) + ArmyRules::wounded_total(core), 140);
}

// Whoever is neither at home nor under way nor in the hospital has been reported dead.
TEST(FieldContest, nobody_disappears_without_a_word) {
  constexpr int64_t SOLDIERS = 600;
  Player players[4];
  int64_t reported[4] = {};
  Dict world;
  const std::string field = WorldMap::nearest(players[0].core, {Kind::FIELD})[0]->id;
  for (Player& player : players) {
    player.core.shared_world = true;
    player.core.who = std::to_string(&player - players);
    player.core.state.set("world", world);
    player.core.state.set("troops", Dict{{"inf_1", SOLDIERS}});
    player.core.map<Plot>("slots").set("hospital", Dict{{"level", 1}});
    player.core.state.set("res", Dict{{"gold", 1e9}, {"steel", 1e9}, {"oil", 1e9}});
  }
  Random random(1);
  for (int step = 0; step < 1000; ++step) {
    const auto seconds = static_cast<double>(random.below(20));
    for (Player& player : players) {
      GameCore& core = player.core;
      if (const Views<March> marches = MarchRules::marches(core); marches.empty()) {
        const int64_t squad = 1 + random.below(std::max<int64_t>(1, ArmyRules::total(core)));
        player.run("march", {{"site", field}, {"troops", Dict{{"inf_1", squad}}}});
      } else if (random.below(10) == 0) {
        player.run("march_recall", {{"id", marches[0]["id"]}});
      }
      if (random.below(20) == 0) player.run("heal");
      player.wait(seconds);
      for (const View<Letter> letter : core.list<Letter>("mail")) {
        if (letter.view("title") == "No beds for the wounded")
          reported[&player - players] += std::stoll(letter.text("body"));
      }
      core.state.set("mail", List());
      int64_t alive = ArmyRules::total(core) + ArmyRules::wounded_total(core) +
                      ArmyRules::size_of(core.section<Job>("healing").dict("troops"));
      for (const View<March> march : MarchRules::marches(core))
        alive += ArmyRules::size_of(march.dict("troops")) + ArmyRules::size_of(march.dict("hurt"));
      ASSERT_EQ(alive + reported[&player - players], SOLDIERS) << "step " << step;
    }
  }
  for (Player& player : players) player.wait(0);
  EXPECT_TRUE(world.dict("evicted").empty()) << "a recall comes too late for whoever is beaten";
}

TEST(FieldContest, who_joins_an_alliance_while_gathering_is_no_rival_to_it) {
  Player friendly, owner;
  Dict world;
  for (Player* player : {&friendly, &owner}) {
    player->core.shared_world = true;
    player->core.who = player == &owner ? "owner" : "friendly";
    player->core.state.set("world", world);
    player->core.state.set("troops", Dict{{"inf_1", 100}});
  }
  AllianceRules::enter(friendly.core, 100);
  const std::string field = WorldMap::nearest(owner.core, {Kind::FIELD})[0]->id;
  ASSERT_TRUE(owner.run("march", {{"site", field}, {"troops", Dict{{"inf_1", 100}}}}));
  owner.wait(60);
  const auto ally = [&] {
    return MarchRules::is_ally(friendly.core, MarchRules::other_at(friendly.core, field));
  };
  EXPECT_FALSE(ally());
  AllianceRules::enter(owner.core, 100);
  EXPECT_TRUE(ally());
  AllianceRules::leave(owner.core);
  EXPECT_FALSE(ally());
}

class Raids : public InBothWorlds, public testing::Test {
 protected:
  Raids() { core.map<Plot>("slots").set("hq", Dict{{"level", 10}}); }
  void land(double travel = 60) {
    ASSERT_TRUE(WarRules::launch(core, travel));
    player.wait(travel);
  }
  View<Letter> latest_letter() { return core.list<Letter>("mail")[0]; }
  View<BattleReport> latest_report() { return latest_letter().record<BattleReport>("report"); }

  Player player;
  GameCore& core = player.core;
};

INSTANTIATE_TEST_SUITE_P(InBothWorlds, Raids, testing::Bool());

TEST_P(Raids, come_on_schedule_once_the_base_has_grown) {
  core.map<Plot>("slots").set("hq", Dict{{"level", 5}});
  player.wait(1e5);
  EXPECT_EQ(WarRules::next_attack(core), 0);
  core.map<Plot>("slots").set("hq", Dict{{"level", 6}});
  player.wait(0);
  const double delay = WarRules::next_attack(core) - core.now();
  EXPECT_GE(delay, 1200);
  EXPECT_LE(delay, 2400);

  core.add_item("shield_8h", 1);
  player.run("use_item", {{"item", "shield_8h"}});
  player.wait(delay);
  EXPECT_NEAR(WarRules::next_attack(core) - core.now(), 8 * HOUR - delay + 600, 1e-3);
  player.wait(9 * HOUR);
  ASSERT_EQ(WarRules::attacks(core).size(), 1u);
  EXPECT_GE(WarRules::next_attack(core) - core.now(), 3 * HOUR);
  const auto alerts = WarAlerts::list(core);
  ASSERT_EQ(alerts.size(), 1u);
  EXPECT_EQ(alerts[0].end, WarRules::attacks(core)[0].num("arrive"));
  EXPECT_TRUE(WarAlerts::urgent(core));

  // In the shared world nobody is sent, but who is on his way arrives.
  core.shared_world = true;
  player.wait(HOUR);
  EXPECT_TRUE(WarRules::attacks(core).empty());
  EXPECT_EQ(WarRules::next_attack(core), 0);
}

TEST_P(Raids, plunder_what_the_warehouse_does_not_protect) {
  core.map<Plot>("slots").set("depot", Dict{{"level", 1}});
  core.state.set("troops", Dict());
  core.state.set("res", Dict{{"gold", 100000}, {"steel", 4000}});
  land();
  EXPECT_TRUE(latest_letter().view("title").starts_with("Base plundered: "));
  const View<> taken = latest_report().dict("plunder");
  EXPECT_EQ(core.res("gold"), 100000 - taken.num("gold"));
  EXPECT_GT(taken.whole("gold"), 1000);
  EXPECT_LE(taken.whole("gold"), 23750);
  EXPECT_EQ(core.res("steel"), 4000);
}

TEST_P(Raids, are_beaten_by_troops_towers_and_shields) {
  core.state.set("troops", Dict{{"inf_8", 500}, {"tank_8", 500}});
  core.map<Plot>("slots").set("tesla_1", Dict{{"level", 30}});
  land();
  EXPECT_TRUE(latest_letter().view("title").starts_with("Defense held: "));
  const View<BattleReport> report = latest_report();
  for (auto [troop, knocked_out] : report.dict("zapped")) {
    EXPECT_NEAR(knocked_out.num(), report.dict("enemy").num(troop), 1);  // towers stop half at most
  }
  EXPECT_EQ(core.counter("defense_win"), 1);

  const double gold = core.res("gold");
  core.state.set("troops", Dict());
  core.add_item("shield_8h", 1);
  player.run("use_item", {{"item", "shield_8h"}});
  land();
  EXPECT_TRUE(latest_letter().view("title").starts_with("Shield repelled a raid: "));
  EXPECT_EQ(core.res("gold"), gold);

  // It comes while the player is away, who is back when the shield is long gone.
  ASSERT_TRUE(WarRules::launch(core, 60));
  const size_t letters = core.list<Letter>("mail").size();
  player.wait(20 * 3600);
  EXPECT_EQ(core.list<Letter>("mail").size(), letters + 1);
  EXPECT_TRUE(latest_letter().view("title").starts_with("Shield repelled a raid: "));
  EXPECT_EQ(core.res("gold"), gold);
}

// Also for an army of which a part has left since the raid set out.
TEST_P(Raids, end_as_foretold) {
  core.map<Plot>("slots").set("tesla_1", Dict{{"level", 12}});
  int held = 0, fallen = 0;
  for (const double share : {1.0, 0.8, 0.6, 0.4, 0.2, 0.0}) {
    core.state.set("troops", Dict{{"inf_4", 400}, {"tank_4", 300}});
    ASSERT_TRUE(WarRules::launch(core, 60));
    core.state.set("troops",
                   Dict{{"inf_4", to_whole(400 * share)}, {"tank_4", to_whole(300 * share)}});
    const View<Raid> raid = WarRules::attacks(core)[0];
    const int64_t at_home = Battle::army_power(core.map("troops"));
    const int64_t defense = WarRules::defense_power(core, raid);
    const bool holds = WarRules::holds(core, raid);
    player.wait(60);
    EXPECT_EQ(latest_letter().view("title").starts_with("Defense held: "), holds) << share;
    EXPECT_EQ(defense, at_home + Battle::army_power(latest_report().dict("zapped"))) << share;
    ++(holds ? held : fallen);
  }
  EXPECT_GT(held, 0);
  EXPECT_GT(fallen, 0);
}

TEST(WarAlerts, the_lamp_shows_duels_calls_and_raids) {
  GameCore core;
  core.section<War>("war").set("attacks", List{Dict{{"id", 4}, {"arrive", 50}}});
  const auto rows = WarAlerts::blinking(core, {{"c1", "officer", "Rex", "Help!"}}, {"p7", "Nik"});
  ASSERT_EQ(rows.size(), 3u);
  EXPECT_EQ(rows[0].key, "duel:p7");
  EXPECT_EQ(rows[0].text, "Nik challenges you to a duel");
  EXPECT_TRUE(rows[0].quiet);
  EXPECT_EQ(rows[1].call, "c1");
  EXPECT_EQ(rows[2].key, "attack:4");
  EXPECT_EQ(WarAlerts::call_line({"c1", "admin", "Rex", "Help!"}), "Admin: Help!");
  EXPECT_EQ(WarAlerts::call_line({"c1", "officer", "Rex", "Help!"}), "officer Rex: Help!");
}

}  // namespace
}  // namespace kelbrin
