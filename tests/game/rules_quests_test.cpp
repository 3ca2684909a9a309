// What the player works towards: quests, missions, events; and what comes by mail and from the
// store.

#include <gtest/gtest.h>

#include "content/modules.h"
#include "core/files.h"
#include "core/json.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"
#include "game/catalogue/research.h"
#include "game/rules/arena_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/event_rules.h"
#include "game/rules/game_days.h"
#include "game/rules/mail_rules.h"
#include "game/rules/quest_rules.h"
#include "game/rules/shop_rules.h"
#include "game/rules/vip_rules.h"
#include "player.h"

namespace kelbrin {
namespace {

constexpr double DAY = 86400;

TEST(QuestRules, the_chain_passes_over_what_is_switched_off) {
  Player player;
  GameCore& core = player.core;
  EXPECT_EQ(QuestRules::current(core)->title, "Build Ore Plant"_t);
  EXPECT_EQ(QuestRules::main_slot(core), "refinery_1");
  EXPECT_EQ(player.run("quest_claim").error(), "Quest not complete yet");
  core.map<Plot>("slots").set("refinery_1", Dict{{"level", 1}});
  EXPECT_TRUE(QuestRules::has_claimable(core));
  ASSERT_TRUE(player.run("quest_claim"));
  EXPECT_EQ(core.rewards.back().title.text(), "Quest complete");
  EXPECT_EQ(QuestRules::current(core)->title, "Collect gold from the plant"_t);

  core.section<QuestRecord>("quests").set("main", 22);
  core.map<Plot>("slots").set("hq", Dict{{"level", 5}});
  ASSERT_TRUE(player.run("quest_claim"));
  EXPECT_EQ(QuestRules::current(core)->title,
            Features::on("research") ? "Build Research Center"_t : "Build Oil Rig"_t);
}

TEST(QuestRules, high_stages_block_nobody_and_the_last_headquarters_pay_once) {
  Player player;
  GameCore& core = player.core;
  // Stage 40 would come next.
  core.section<QuestRecord>("quests").set("main", 41);
  EXPECT_EQ(QuestRules::main_slot(core), "hq");
  EXPECT_EQ(QuestRules::current(core)->goal.value, 13);

  core.map<Plot>("slots").set("hq", Dict{{"level", 30}});
  int claimed = 0;
  while (claimed < 100 && player.run("quest_claim")) ++claimed;
  EXPECT_EQ(claimed, 18);
  EXPECT_EQ(QuestRules::main_slot(core), "");
  EXPECT_FALSE(QuestRules::current(core));
  core.section<QuestRecord>("quests").set("main", 1000);
  EXPECT_FALSE(QuestRules::current(core));
}

TEST(QuestRules, missions_open_chests_until_midnight) {
  Player player;
  GameCore& core = player.core;
  EXPECT_TRUE(player.run("daily_claim", {{"id", "login"}}));
  EXPECT_EQ(player.run("daily_claim", {{"id", "login"}}).error(), "Already claimed");
  EXPECT_EQ(player.run("daily_claim", {{"id", "train"}}).error(), "Mission not complete");
  EXPECT_EQ(player.run("daily_claim", {{"id", "sleep"}}).error(), "No such mission");
  core.count("trained", 100);
  core.count("build_started", 2);
  EXPECT_TRUE(player.run("daily_claim", {{"id", "train"}}));
  EXPECT_TRUE(player.run("daily_claim", {{"id", "build"}}));
  EXPECT_TRUE(player.run("daily_chest", {{"index", 0}}));
  EXPECT_TRUE(player.run("daily_chest", {{"index", 1}}));
  EXPECT_EQ(player.run("daily_chest", {{"index", 2}}).error(), "Points needed: 60");
  for (const int index : {0, -1, 5}) {
    EXPECT_EQ(player.run("daily_chest", {{"index", index}}).error(), "Chest unavailable");
  }

  core.advance(DAY);
  EXPECT_EQ(QuestRules::daily_points(core), 0);
  EXPECT_EQ(QuestRules::daily_count(core, "trained"), 0);
  EXPECT_TRUE(player.run("daily_claim", {{"id", "login"}}));
}

// Else the best chests would stay shut for good.
TEST(QuestRules, missions_that_nobody_can_do_again_count_as_done) {
  Player player;
  GameCore& core = player.core;
  const auto claim = [&player](const char* id) { return player.run("daily_claim", {{"id", id}}); };
  for (const BuildingSlot& slot : Buildings::SLOTS)
    core.map<Plot>("slots").set(slot.id, Dict{{"level", Buildings::MAX_LEVEL}});
  Dict levels = core.section<ResearchRecord>("research").own_dict("levels");
  for (const ResearchNode& node : Research::NODES) levels.set(node.id, node.max);

  // One level is left of each.
  core.map<Plot>("slots").own("depot").set("level", Buildings::MAX_LEVEL - 1);
  levels.set("build_speed", 9);
  EXPECT_FALSE(claim("build"));
  EXPECT_FALSE(claim("research"));
  core.state.set("res", Dict{{"gold", 1e12}, {"steel", 1e12}, {"oil", 1e12}});
  ASSERT_TRUE(player.run("build", {{"slot", "depot"}}));
  ASSERT_TRUE(player.run("research", {{"node", "build_speed"}}));
  EXPECT_TRUE(claim("build"));  // nothing more can be started
  EXPECT_FALSE(claim("research"));

  player.wait(1000 * DAY);
  player.wait(DAY);
  EXPECT_TRUE(claim("build"));
  EXPECT_TRUE(claim("research"));
  EXPECT_FALSE(claim("train"));
}

TEST(MailRules, letters_are_read_claimed_and_put_away) {
  Player player;
  GameCore& core = player.core;  // holds the welcome letter, number 1
  MailRules::send(core, "Report"_t, "…"_t, {}, "report", Edit<BattleReport>{{"win", true}});
  EXPECT_EQ(MailRules::unread(core), 2);
  EXPECT_EQ(player.run("mail_delete", {{"id", 1}}).error(), "Claim the attachment first");
  const double diamonds = core.res("diamonds");
  ASSERT_TRUE(player.run("mail_claim", {{"id", 1.0}}));
  EXPECT_EQ(core.res("diamonds"), diamonds + 200);
  EXPECT_EQ(player.run("mail_claim", {{"id", 1}}).error(), "Nothing to claim");

  EXPECT_TRUE(player.run("mail_delete_all"));
  EXPECT_EQ(MailRules::unread(core), 0);
  EXPECT_TRUE(MailRules::archived(MailRules::find(core, 2)));
  EXPECT_TRUE(player.run("mail_delete", {{"id", 1}}));
  EXPECT_EQ(player.run("mail_read", {{"id", 1}}).error(), "No such mail");
  EXPECT_TRUE(player.run("mail_delete_all", {{"archive", true}}));
  EXPECT_TRUE(core.list<Letter>("mail").empty());
  EXPECT_EQ(MailRules::send(core, "Next"_t, ""_t), 3);
}

TEST(MailRules, a_full_box_drops_the_oldest_letter_that_is_done) {
  Player player;
  GameCore& core = player.core;
  for (int i = 2; i <= 60; ++i) MailRules::send(core, "Supplies"_t, ""_t, {{"gold", 10}});
  player.run("mail_claim", {{"id", 30}});
  MailRules::send(core, "One too many"_t, ""_t);
  EXPECT_EQ(core.list<Letter>("mail").size(), 60u);
  EXPECT_TRUE(MailRules::find(core, 30).empty());
  MailRules::send(core, "Another"_t, ""_t, {{"gold", 10}});
  EXPECT_TRUE(MailRules::find(core, 1).empty());

  core.rewards.clear();
  player.run("mail_claim_all");
  ASSERT_EQ(core.rewards.size(), 1u);
  EXPECT_EQ(core.rewards[0].items, (Dict{{"gold", 590}}));
}

TEST(ShopRules, test_purchases_give_their_contents) {
  Player player;
  GameCore& core = player.core;
  core.map("res").set("diamonds", 0);
  ASSERT_TRUE(player.run("purchase", {{"product", "d_550"}})["test"].flag());
  EXPECT_EQ(core.res("diamonds"), 600);
  player.run("purchase", {{"product", "d_550"}});
  EXPECT_EQ(core.res("diamonds"), 1150);
  EXPECT_EQ(VipRules::level(core), 1);

  EXPECT_TRUE(player.run("purchase", {{"product", "b_start"}}));
  EXPECT_EQ(player.run("purchase", {{"product", "b_start"}}).error(), "Pack already bought");
  EXPECT_TRUE(core.map<HeroRecord>("heroes").has("sokol"));
  EXPECT_EQ(core.rewards.back().items.has("hero:sokol"), Features::on("heroes"))
      << "as little as the pack's card tells of him";
  EXPECT_TRUE(player.run("purchase", {{"product", "b_daily"}}));
  EXPECT_FALSE(player.run("purchase", {{"product", "b_daily"}}));
  core.advance(DAY);
  EXPECT_TRUE(player.run("purchase", {{"product", "b_daily"}}));
  EXPECT_EQ(player.run("purchase", {{"product", "moon"}}).error(), "No such item");
}

TEST(ShopRules, supplies_cost_what_they_say) {
  Player player;
  GameCore& core = player.core;
  const double diamonds = core.res("diamonds");
  EXPECT_TRUE(player.run("supply_buy", {{"index", 0}, {"count", 4}}));
  EXPECT_EQ(core.res("diamonds"), diamonds - 60);
  for (const double count : {1e17, 1e18, 1e300}) {
    EXPECT_EQ(player.run("supply_buy", {{"index", 0}, {"count", count}}).code(), "diamonds")
        << count;
  }
  EXPECT_EQ(player.run("supply_buy", {{"index", 16}}).error(), "No such item");
  EXPECT_EQ(core.res("diamonds"), diamonds - 60);
}

// "recruit_token 98": what the merchant of one period offers, and after restocks also the same from
// a record that went through a file.
TEST(ShopRules, the_merchant_draws_the_same_offers_everywhere) {
  GameCore core;
  core.state.set("clock", 61458.0 * 28800);
  core.add_res("diamonds", 1e6);
  const auto offers = [&core] {
    std::string text;
    for (const auto& offer : ShopRules::merchant_offers(core)) {
      text += std::string(offer.goods->item) + " " + std::to_string(offer.price) + ", ";
    }
    return text;
  };
  EXPECT_EQ(offers(),
            "recruit_token 98, train_1h 48000, chest_rare 160, xp_1k 24000, speed_5m 8400, "
            "shard_taranov 420, boost_prod 250, shard_shkval 480, ");
  EXPECT_TRUE(ShopRules::merchant_refresh(core));
  EXPECT_EQ(offers(),
            "boost_prod 175, oil_10k 32000, recruit_token 112, speed_1h 120, shard_taranov 600, "
            "chest_rare 160, shard_gulko 600, xp_1k 24000, ");
  EXPECT_EQ(ShopRules::merchant_refresh_price(core), 50);

  EXPECT_EQ(ShopRules::merchant_refresh(core, 0).error(), "The stock has changed");
  EXPECT_EQ(ShopRules::merchant_buy(core, 0, "recruit_token", 98).error(), "The stock has changed");
  EXPECT_EQ(ShopRules::merchant_buy(core, 0, "boost_prod", 98).error(), "The stock has changed");
  EXPECT_TRUE(ShopRules::merchant_buy(core, 0, "boost_prod", 175));
  EXPECT_EQ(ShopRules::merchant_buy(core, 0).error(), "Already bought");
  EXPECT_EQ(ShopRules::merchant_buy(core, 1).error(), "Not enough: gold");
  for (int i = 0; i < 9; ++i) ShopRules::merchant_refresh(core);
  const std::string before = offers();
  core.state = *parse_json_dict(to_json(core.state));
  EXPECT_EQ(offers(), before);
  EXPECT_EQ(ShopRules::merchant_left(core), 28800);
  core.advance(28800);
  EXPECT_EQ(ShopRules::merchant_refresh_price(core), 0);
}

TEST(VipRules, levels_come_with_points) {
  Player player;
  GameCore& core = player.core;
  EXPECT_EQ(player.run("vip_chest").error(), "VIP chest already claimed today");
  VipRules::add_points(core, 99);
  EXPECT_EQ(VipRules::level(core), 0);
  core.notices.clear();
  VipRules::add_points(core, 1000);
  EXPECT_EQ(VipRules::level(core), 3);
  EXPECT_EQ(core.notices, (std::vector<Value>{I18n::note("VIP %d!"_t, {3})}));
  EXPECT_TRUE(player.run("vip_chest"));
  EXPECT_FALSE(player.run("vip_chest"));
  VipRules::add_points(core, INT64_MAX / 2);
  EXPECT_EQ(VipRules::level(core), 12);
  EXPECT_EQ(VipRules::next_points(core), 400000);
}

// Events of the test's own, read like packaged ones.
class EventRulesTest : public testing::Test {
 protected:
  void SetUp() override {
    const Folder files = user_files().inner("packaged");
    Dict index;
    const auto add = [&](const char* id, std::string data) {
      std::replace(data.begin(), data.end(), '\'', '"');
      EXPECT_FALSE(files.write(
          "events/" + std::string(id) + "/module.json",
          R"({"name": "Days", "about": "a", "how": "h", "icon": "i.png", )" + data + "}"));
      index.set("events/" + std::string(id), Dict{{"hash", id}});
    };
    add("weekend",
        "'block': 'points', 'schedule': {'weekdays': [6, 0]}, 'points': {'build_done': 5}, "
        "'goals': [[10, {'speed_5m': 1}], [40, {'gold': 7}]]");
    add("themes",
        "'block': 'daily_themes', 'schedule': {'weekdays': [0, 1, 2, 3, 4, 5, 6]}, "
        "'themes': {'6': {'name': 'Sat', 'points': {'trained': 1, 'recruit_elite': 9}}}, "
        "'goals': [[10, {'gold': 1}]]");
    add("login",
        "'block': 'login_streak', 'schedule': {'weekdays': [1]}, "
        "'rewards': [{'gold': 1}, {'gold': 2}, {'gold': 3}]");
    EXPECT_FALSE(files.write("data/modules_index.json", to_json(Dict{{"modules", index}})));
    set_file_roots(files.root(), user_files().root());
    Modules::rescan();
    ASSERT_EQ(Events::list().size(), 3u);
    core.state.set("clock", 2 * DAY);  // 3 January 1970, a Saturday
  }
  void TearDown() override {
    set_file_roots(TEST_ASSETS, user_files().root());
    Modules::rescan();
  }
  GameCore core;
};

TEST_F(EventRulesTest, points_count_for_one_run) {
  core.count("build_done", 3);
  EXPECT_EQ(EventRules::points(core, "weekend"), 15);
  EXPECT_EQ(EventRules::claimable(core, "weekend"), 1);
  EXPECT_EQ(EventRules::claim(core, "weekend", 1).error(), "Not reached yet");
  EXPECT_EQ(EventRules::claim(core, "weekend", 2).error(), "No such reward");
  core.advance(DAY);  // Sunday belongs to the same run
  EXPECT_EQ(EventRules::run_end(core, "weekend"), 4 * DAY);
  EXPECT_TRUE(EventRules::claim(core, "weekend", 0));
  EXPECT_EQ(EventRules::claim(core, "weekend", 0).error(), "Already claimed");

  core.advance(DAY);
  EXPECT_EQ(EventRules::claim(core, "weekend", 0).error(), "The event is not running");
  EXPECT_EQ(EventRules::points(core, "weekend"), 0);
  EXPECT_EQ(EventRules::next_start(core, "weekend"), 9 * DAY);
  EXPECT_FALSE(EventRules::claim(core, "made_up", 0));
  EXPECT_FALSE(core.map<EventRun>("events").has("made_up"));
}

TEST_F(EventRulesTest, themes_score_on_their_day) {
  core.count("trained", 8);
  EventRules::on_recruit(core, "elite", 1);
  EXPECT_EQ(EventRules::points(core, "themes"), 17);
  core.advance(DAY);
  core.count("trained", 8);
  EXPECT_EQ(EventRules::points(core, "themes"), 0);
  EXPECT_EQ(EventRules::next_start(core, "themes"), 0);
}

TEST_F(EventRulesTest, login_rewards_go_round_and_round) {
  double gold = 0;
  for (const auto& [day, reward] : {std::pair(10, 1), {12, 2}, {13, 3}, {20, 1}}) {
    core.state.set("clock", day * DAY + 5);
    EXPECT_TRUE(EventRules::has_claimable(core));
    ASSERT_TRUE(EventRules::claim_login(core));
    EXPECT_EQ(core.res("gold"), gold += reward);
    EXPECT_EQ(EventRules::claim_login(core).error(), "Already claimed today");
    EXPECT_EQ(EventRules::login_state(core).index, reward - 1);
  }
}

TEST(ArenaRules, stars_follow_the_foe) {
  struct Row {
    int64_t difference, win, loss;
  };
  for (const Row& row : {Row{0, 10, -5},
                         {100, 15, -2},
                         {200, 18, -1},
                         {400, 20, -1},
                         {-100, 5, -8},
                         {-400, 2, -10}}) {
    EXPECT_EQ(ArenaRules::change(500, 500 + row.difference, true), row.win) << row.difference;
    EXPECT_EQ(ArenaRules::change(500, 500 + row.difference, false), row.loss) << row.difference;
  }
  EXPECT_EQ(ArenaRules::bot_name(1), "Steel Hawk");
  EXPECT_EQ(ArenaRules::bot_name(18), "Iron Blizzard");
  EXPECT_EQ(ArenaRules::bot_stars(12), 579);
  EXPECT_EQ(ArenaRules::bot_number(ArenaRules::bot_id(12)), 12);
  EXPECT_EQ(ArenaRules::bot_number("player_12"), 0);
}

TEST(ArenaRules, the_ladder_leads_to_the_players) {
  GameCore core;
  EXPECT_EQ(ArenaRules::settle(core, true, 0, 1), 10);
  EXPECT_EQ(ArenaRules::next_bot(core), 2);
  core.section<Arena>("arena").set("stars", 3);
  EXPECT_EQ(ArenaRules::settle(core, false, 53, 2), -3);
  EXPECT_EQ(ArenaRules::next_bot(core), 2);
  EXPECT_EQ(ArenaRules::tries_left(core), 5);

  ArenaRules::settle(core, true, 1000, 20);
  EXPECT_FALSE(ArenaRules::on_ladder(core));
  for (int i = 0; i < 6; ++i) ArenaRules::settle(core, true, 20);
  EXPECT_EQ(ArenaRules::tries_left(core), 0);
  core.advance(DAY);
  EXPECT_EQ(ArenaRules::tries_left(core), 5);
}

}  // namespace
}  // namespace kelbrin
