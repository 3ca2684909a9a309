// The catalogue: formulas against known values, and tables that name each other.
#include <map>

#include <gtest/gtest.h>

#include "game/catalogue/bots.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/catalogue/guide.h"
#include "game/catalogue/heroes.h"
#include "game/catalogue/items.h"
#include "game/catalogue/march_skins.h"
#include "game/catalogue/quests.h"
#include "game/catalogue/research.h"
#include "game/catalogue/resources.h"
#include "game/catalogue/shop.h"
#include "game/catalogue/tech.h"
#include "game/catalogue/tips.h"
#include "game/catalogue/troops.h"
#include "game/time_text.h"

namespace kelbrin {
namespace {

TEST(Tables, numbers_are_short) {
  const std::pair<double, const char*> CASES[] = {{999, "999"}, {1000, "1K"},     {1500, "1.5K"},
                                                  {1999, "2K"}, {123456, "123K"}, {-1500, "-1.5K"},
                                                  {0.7, "0"},   {2.5e9, "2.5B"},  {1e6, "1M"}};
  for (const auto& [number, text] : CASES) EXPECT_EQ(Res::short_text(number), text);
  EXPECT_EQ(Res::cost_text({{"diamonds", 2}, {"gold", 1300}, {"steel", 0}}),
            "1.3K\u00A0gold · 2\u00A0diamonds");
  messages().load_packaged();
  messages().set_language("ru");
  EXPECT_EQ(Res::short_text(-1500), "-1,5К");
  EXPECT_EQ(Res::short_text(2e6), "2М");
  messages().set_language("en");
}

TEST(Tables, amounts_keep_two_digits) {
  const std::pair<double, int64_t> CASES[] = {{99.5, 100},      {125, 130},     {1049, 1000},
                                              {1050, 1100},     {12345, 12000}, {0.4, 0},
                                              {9.99e5, 1000000}};
  for (const auto& [value, nice] : CASES) EXPECT_EQ(Buildings::nice(value), nice) << value;
}

TEST(Tables, buildings_cost_and_last) {
  struct Case {
    const char* type;
    int64_t level;
    Dict cost;
    double seconds;
    int64_t power;
  };
  const Case CASES[] = {
      {"hq", 1, {{"gold", 100}}, 5, 120},
      {"hq", 2, {{"gold", 150}}, 6, 480},
      {"hq", 4, {{"gold", 340}, {"steel", 200}}, 13, 1920},
      {"hq", 8, {{"gold", 1700}, {"steel", 1000}, {"oil", 600}}, 59, 7680},
      {"hq", 20, {{"gold", 220000}, {"steel", 130000}, {"oil", 78000}}, 5727, 48000},
      {"hq", 30, {{"gold", 13000000}, {"steel", 7700000}, {"oil", 4500000}}, 259001, 108000},
      {"refinery", 1, {{"gold", 35}}, 3, 20},
      {"refinery", 10, {{"gold", 1300}, {"steel", 810}, {"oil", 470}}, 57, 2000},
      {"barracks", 1, {{"gold", 50}}, 3.5, 40},
  };
  for (const Case& one : CASES) {
    EXPECT_EQ(Buildings::cost(one.type, one.level), one.cost) << one.type << one.level;
    EXPECT_EQ(Buildings::build_seconds(one.type, one.level), one.seconds) << one.type << one.level;
    EXPECT_EQ(Buildings::power(one.type, one.level), one.power) << one.type << one.level;
  }
  EXPECT_EQ(Buildings::rate("refinery", 30), 258494);
  EXPECT_EQ(Buildings::protected_amount(10), 53000);
  EXPECT_EQ(Buildings::tesla_defense(10), 11000);
  EXPECT_EQ(Buildings::recruit_hours(10), 19);
  // Whatever a damaged state claims.
  for (int64_t level : {INT64_MIN, INT64_MAX}) {
    EXPECT_GE(Buildings::batch(level), 0);
    EXPECT_GE(Buildings::march_size(level), 0);
    EXPECT_GE(Buildings::help_limit(level), 0);
  }
}

TEST(Tables, headquarters_ask_for_buildings_that_exist) {
  // By target level from 2 on, with research and heroes switched off, and where these change it.
  const char* WANTED[] = {"refinery_1", "barracks",  "steel_1", "hospital", "factory", "comms",
                          "factory",    "command",   "power",   "barracks", "factory", "factory",
                          "comms",      "artillery", "command", "hospital", "radar",   "radar",
                          "depot",      "barracks",  "factory", "factory",  "comms",   "artillery",
                          "command",    "hospital",  "radar",   "radar",    "depot"};
  const std::map<int64_t, const char*> SWITCHED = {
      {8, "lab"}, {12, "lab"}, {18, "recruit"}, {22, "lab"}, {28, "recruit"}};
  EXPECT_TRUE(Buildings::needs("hq", 1).empty());
  for (int64_t level = 2; level <= 30; ++level) {
    const auto needs = Buildings::needs("hq", level);
    ASSERT_EQ(needs.size(), level >= 20 ? 2u : 1u) << level;
    const auto other = SWITCHED.find(level);
    const bool on = other != SWITCHED.end() && Features::slot(std::string_view(other->second));
    EXPECT_EQ(needs[0].slot, on ? other->second : WANTED[level - 2]) << level;
    EXPECT_EQ(needs[0].level, level - 1);
    if (level >= 20) EXPECT_EQ(needs[1].slot, "power");
  }
  EXPECT_TRUE(Buildings::needs("refinery_1", 1).empty());
  EXPECT_EQ(Buildings::needs("refinery_1", 5)[0].slot, "hq");
  for (const BuildingSlot& slot : Buildings::SLOTS)
    EXPECT_TRUE(Buildings::def(slot.type)) << slot.id;
}

TEST(Tables, switches_hide_what_they_govern) {
  const bool shop = Features::on("shop"), research = Features::on("research");
  const std::pair<const char*, bool> TARGETS[] = {
      {"screen.store:supply", shop}, {"screen.research", research}, {"screen.mail", true},
      {"slot:lab", research},        {"slot:refinery_1", true},     {"", true}};
  for (const auto& [target, on] : TARGETS) EXPECT_EQ(Features::target(target), on) << target;
  EXPECT_TRUE(Features::on(std::string_view("something else")));
}

TEST(Tables, troops_cost) {
  EXPECT_EQ(Troops::batch_cost("tank_3", 100),
            (Dict{{"gold", 4531}, {"steel", 2091}, {"oil", 1046}}));
  EXPECT_EQ(Troops::batch_cost("tank_3", 1), (Dict{{"gold", 46}, {"steel", 21}, {"oil", 11}}));
  EXPECT_EQ(Troops::heal_cost("art_10", 100),
            (Dict{{"gold", 7300}, {"steel", 3042}, {"oil", 1521}}));
  EXPECT_NEAR(Troops::heal_seconds("art_10", 100), 335.3, 0.05);
  EXPECT_NEAR(Troops::stats("inf_10").hp, 309.6, 0.05);
  EXPECT_FALSE(Troops::cost("inf_3").has("oil"));
  EXPECT_EQ(Troops::name_of("inf_11"), "inf_11");
  EXPECT_EQ(Troops::name_of("tank_1"), "\"Hedgehog\" armored car");
  EXPECT_FALSE(Troops::known("inf_-50"));
  for (std::string_view troop : Troops::all_ids()) {
    EXPECT_EQ(Troops::id_of(Troops::class_of(troop), Troops::tier_of(troop)), troop);
  }
  for (std::string_view cls : Troops::CLASSES) {
    EXPECT_EQ(Troops::beats(Troops::beats(Troops::beats(cls))), cls);
    EXPECT_EQ(Buildings::trains(Buildings::type_of(Troops::building(cls))), cls);
  }
}

TEST(Tables, research_costs_and_tells) {
  EXPECT_EQ(Research::cost("build_speed", 10), (Dict{{"gold", 34000}}));
  EXPECT_EQ(Research::cost("tesla_tech", 10),
            (Dict{{"gold", 170000}, {"steel", 86000}, {"oil", 52000}}));
  EXPECT_EQ(Research::seconds("march_size", 10), 6971);
  const std::tuple<const char*, int64_t, const char*> TEXTS[] = {{"build_speed", 3, "+6%"},
                                                                 {"all_atk", 1, "+1.5%"},
                                                                 {"march_size", 2, "+200"},
                                                                 {"store_hours", 2, "+2h"}};
  for (const auto& [node, level, text] : TEXTS) EXPECT_EQ(Research::value_text(node, level), text);
  size_t nodes = 0;
  for (std::string_view branch : Research::BRANCHES) nodes += Research::in_branch(branch).size();
  EXPECT_EQ(nodes, Research::NODES.size());
  EXPECT_TRUE(Research::in_branch("peace").empty());
}

TEST(Tables, items_say_what_they_do) {
  const std::tuple<const char*, const char*, const char*> CASES[] = {
      {"speed_24h", "Speedup 24h", "Cuts any timer by 1d."},
      {"build_8h", "Build speedup 8h", "Cuts building by 8h."},
      {"gold_10k", "Gold 10K", "10K gold to the base warehouse."},
      {"vip_100", "VIP points 100", "100 VIP points."},
      {"rename", "Name change", "A new name for your general."},
      {"shard_grach", "Tokens: Ivan Grach",
       "Hero tokens: saved for stars; the first ten unlock the hero."},
      {"no_such", "no_such", ""}};
  for (const auto& [id, name, about] : CASES) {
    EXPECT_EQ(Items::name_of(id), name);
    EXPECT_EQ(Items::about(id).value(), about);
  }
  EXPECT_EQ(Items::icon_path("train_1h"), "items/train/icon.png");
  EXPECT_EQ(Items::icon_path("gold_1m"), "ui/hud_icons/resource_gold.png");
  EXPECT_EQ(Items::grade_of("shard_orudin"), 4);
  EXPECT_EQ(Items::use_of("shard_orudin").target, "orudin");
  for (const char* table : {"common", "rare", "hero"}) {
    double sum = 0;
    for (const auto& [bundle, percent] : Items::chest_odds(table)) sum += percent;
    EXPECT_DOUBLE_EQ(sum, 100);
  }
}

TEST(Tables, heroes_grow) {
  int64_t to_first_cap = 0;
  for (int64_t level = 1; level < 20; ++level) to_first_cap += Heroes::xp_to_next(level);
  EXPECT_EQ(to_first_cap, 33567);
  EXPECT_DOUBLE_EQ(Heroes::command_pct("grach", 1, 1), 0.042);
  EXPECT_NEAR(Heroes::command_pct("orudin", 60, 5), 0.5184, 1e-9);
  EXPECT_DOUBLE_EQ(Heroes::special_pct("stuzhin", 5), 0.18);
  EXPECT_DOUBLE_EQ(Heroes::battle_mult("orudin", 5), 1.28);
  EXPECT_EQ(Heroes::power("orudin", 60, 5), 13680);
  EXPECT_EQ(Heroes::star_cost(4), 80);
  EXPECT_EQ(Heroes::star_cost(5), 0);
  EXPECT_EQ(Heroes::level_cap(7), 60);
  for (const Hero& hero : Heroes::DEFS) {
    EXPECT_FALSE(Heroes::special_name(hero.special.key).empty()) << hero.id;
    EXPECT_FALSE(Heroes::stat_name(hero.command.stat).empty()) << hero.id;
  }
}

TEST(Tables, quests_go_on_for_ever) {
  EXPECT_EQ(Quests::main_quest(37).title, "Clear conquest stage 20"_t);
  EXPECT_EQ(Quests::main_quest(38).title, "Upgrade HQ to Lv. 11");
  EXPECT_EQ(Quests::main_quest(38).reward.bundle(), (Dict{{"gold", 42000}, {"diamonds", 210}}));
  EXPECT_EQ(Quests::main_quest(39).goal.value, 30);
  EXPECT_EQ(Quests::main_quest(76).reward.bundle(), (Dict{{"gold", 25000000}, {"diamonds", 400}}));
  EXPECT_EQ(Quests::main_quest(1000).goal.value, 30);
  EXPECT_GT(Quests::main_quest(INT64_MAX).goal.value, 0);
}

// Everything that is given away or sold must be something.
TEST(Tables, rewards_exist) {
  const auto expect = [](const Amounts& amounts) {
    for (const Amount& amount : amounts) {
      const bool hero = amount.id.starts_with("hero:") && Heroes::def(amount.id.substr(5));
      EXPECT_TRUE(hero || Res::known(amount.id) || Items::exists(amount.id)) << amount.id;
      EXPECT_GT(amount.count, 0);
    }
  };
  for (int64_t i = 0; i < Quests::MAIN_COUNT + 2; ++i) {
    const Quest quest = Quests::main_quest(i);
    expect(quest.reward);
    EXPECT_TRUE(quest.tip.empty() || Tips::has(quest.tip)) << quest.tip;
    if (quest.goal.kind == QuestGoal::Kind::SLOT) EXPECT_TRUE(Buildings::slot(quest.goal.target));
  }
  for (const DailyChest& chest : Quests::DAILY_CHESTS) expect(chest.reward);
  for (const ShopBundle& bundle : Shop::BUNDLES) expect(bundle.items);
  for (const SupplyOffer& offer : Shop::SUPPLY) EXPECT_TRUE(Items::def(offer.item)) << offer.item;
  for (const MerchantGoods& goods : Shop::MERCHANT_POOL) EXPECT_TRUE(Items::exists(goods.item));
  for (const char* table : {"common", "rare", "hero"}) {
    for (const ChestRow& row : Items::chest(table)) expect(row.bundle);
  }
}

TEST(Tables, vip_pays) {
  EXPECT_EQ(Shop::vip_chest(0), Dict());
  EXPECT_EQ(Shop::vip_chest(2), (Dict{{"speed_5m", 4}, {"gold_10k", 1}}));
  EXPECT_EQ(Shop::vip_chest(12), (Dict{{"speed_5m", 14},
                                       {"gold_10k", 6},
                                       {"xp_1k", 4},
                                       {"recruit_token", 1},
                                       {"diamonds", 200}}));
  EXPECT_EQ(Shop::vip_perk(15, "free_minutes"), 25);
  EXPECT_EQ(Shop::vip_perk(-1, "prod_all"), 0);
  EXPECT_EQ(Shop::vip_perk(5, "all_def"), 0);
}

TEST(Tables, bots_are_the_same_people_everywhere) {
  EXPECT_EQ(Bots::unit(0, 0), 0);
  EXPECT_NEAR(Bots::unit(1, 2), 0.555873, 1e-6);
  EXPECT_NEAR(Bots::unit(1, 43), 0.997510, 1e-6);
  const BotMember eagle = Bots::member(0, 0, 0, {});
  EXPECT_EQ(eagle.name, "Eagle");
  EXPECT_EQ(eagle.rank, "R5");
  EXPECT_EQ(eagle.power, 60000);
  EXPECT_TRUE(eagle.online);
  EXPECT_EQ(Bots::member(1, 0, 0, {}).name, "Flint");
  EXPECT_EQ(Bots::member(1, 0, 0, {}).power, 96000);
  // They grow with the player's own game, not with the calendar.
  EXPECT_EQ(Bots::member(0, 1, 0, {.today = 20000}).power, Bots::member(0, 1, 0, {}).power);
  EXPECT_GT(Bots::member(0, 1, 0, {.played = 90}).power, Bots::member(0, 1, 0, {}).power);
  const std::tuple<const char*, const char*, int64_t> GENERALS[] = {
      {"Frost", "HWK", 17}, {"Hawk", "RDN", 25}, {"Pine", "STL", 10}};
  for (int64_t i = 0; i < 3; ++i) {
    const BotGeneral general = Bots::general(i, 0);
    EXPECT_EQ(std::tuple(general.name, general.tag, general.level), GENERALS[i]);
  }
  EXPECT_EQ(Bots::alliance_name(10), "Northern Storm");
  EXPECT_EQ(Bots::alliance_tag(-1), "FRT");
}

TEST(Tables, help_is_there) {
  EXPECT_EQ(Tips::card("hq").icon, "base/art/buildings/hq_t0.png");
  EXPECT_EQ(Tips::card("collect").icon, "ui/hud_icons/resource_gold.png");
  EXPECT_TRUE(Tips::card("nothing").title.empty());
  for (const Tip& tip : Tips::CARDS) EXPECT_FALSE(tip.text.empty()) << tip.id;
  for (const PageName page :
       std::initializer_list<PageName>{"screen.troops", "screen.profile", "screen.hunt"}) {
    EXPECT_TRUE(Guide::has(Guide::topic_of_screen(page))) << std::string_view(page);
  }
  EXPECT_FALSE(Guide::has("nothing"));
}

TEST(Tables, tanks_help_squads) {
  const std::vector<std::string> kinds = Tech::kinds();
  ASSERT_FALSE(kinds.empty());
  EXPECT_FALSE(Tech::name_of(kinds[0]).empty());
  EXPECT_EQ(Tech::name_of("no_such"), Tech::name_of(kinds[0]));
  EXPECT_EQ(Tech::bonus("", "march_speed"), 0);
  EXPECT_TRUE(Tech::expedition_rows("").empty());
  EXPECT_EQ(MarchSkins::of("no_such").id, "armor");
  EXPECT_EQ(MarchSkins::vehicles("alliance", 5000), 1);
}

TEST(Tables, times_are_short) {
  const std::pair<double, const char*> DURATIONS[] = {
      {0, "0s"},       {-5, "0s"},       {59.2, "1m"}, {3660, "1h 1m"},
      {3661, "1h 1m"}, {90000, "1d 1h"}, {86459, "1d"}};
  for (const auto& [seconds, text] : DURATIONS) EXPECT_EQ(duration_text(seconds), text);
  EXPECT_EQ(clock_text(3725), "01:02:05");
  EXPECT_EQ(clock_text(86399.5), "1d");
}

}  // namespace
}  // namespace kelbrin
