// The player's base: plots, builds, production, troops, hospital, research, items and heroes.
#include <gtest/gtest.h>

#include "content/events.h"
#include "game/catalogue/heroes.h"
#include "game/rules/army_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/bonus.h"
#include "game/rules/game_days.h"
#include "game/rules/hero_rules.h"
#include "game/rules/item_rules.h"
#include "game/rules/research_rules.h"
#include "game/rules/stats.h"
#include "player.h"

namespace kelbrin {
namespace {

// Sets up a player's state by hand, sends commands by name and compares the refusals, prices,
// counters and stored records that follow. Most tests write levels, stocks or timers straight into
// the core, act through player.run and then read the result back through the rule classes. Time
// moves in two ways: core.advance where the clock alone matters, and player.wait where due jobs
// must also be settled, which is why wait(0) follows a job whose end was moved or bought. Expected
// numbers depend on the catalogue and on what a new game starts with, so a balance change there
// shows up here.
constexpr double HOUR = 3600;

// Replaces the whole plot record and bypasses costs, requirements and the queue. The start time is
// set to now so that a producing plot begins empty instead of being credited with the time before
// the call.
void set_level(GameCore& core, std::string_view slot, int level) {
  core.map<Plot>("slots").set(slot, Dict{{"level", level}, {"since", core.now()}});
}

// Adds to the stock instead of setting it, so tests that check a price afterwards must read the
// balance first and compare the difference.
void make_rich(GameCore& core) {
  for (const char* id : {"gold", "steel", "oil", "diamonds"}) core.add_res(id, 1e9);
}

TEST(BaseRules, a_build_goes_through_the_queue) {
  Player player;
  GameCore& core = player.core;
  const CommandResult blocked = player.run("build", {{"slot", "hq"}});
  EXPECT_EQ(blocked.error(), "Requires: Ore Plant Lv. 1");

  // The balance is read before the build because the cost must be taken at once, when the job
  // enters the queue, and not when it ends.
  const double gold = core.res("gold");
  ASSERT_TRUE(player.run("build", {{"slot", "refinery_1"}}));
  EXPECT_EQ(core.res("gold"), gold - 35);
  // The slot that is under construction gets its own message; another slot meets the full queue
  // and also carries the code "queue", by which a caller can tell this refusal apart without
  // reading the text.
  EXPECT_EQ(player.run("build", {{"slot", "refinery_1"}}).error(), "Already building");
  const CommandResult busy = player.run("build", {{"slot", "barracks"}});
  EXPECT_EQ(busy.error(), "All builders are busy");
  EXPECT_EQ(busy.code(), "queue");

  // The build takes three seconds: at 2.9 the level must still be 0, and the last 0.1 completes
  // it. Notices are cleared in between so that the count of one below covers the completion alone.
  player.wait(2.9);
  EXPECT_EQ(BaseRules::level(core, "refinery_1"), 0);
  core.notices.clear();
  player.wait(0.1);
  EXPECT_EQ(BaseRules::level(core, "refinery_1"), 1);
  ASSERT_EQ(core.notices.size(), 1u);
  EXPECT_EQ(core.notices[0].dict().text("text"), "Ore Plant: level 1");
  EXPECT_TRUE(BaseRules::queue_free(core));
  EXPECT_EQ(core.counter("build_done"), 1);
}

TEST(BaseRules, refusals_name_what_is_missing) {
  Player player;
  GameCore& core = player.core;
  EXPECT_EQ(BaseRules::block_reason(core, "tesla_2"), "Unlocks at HQ 12");
  // An unknown slot must be refused with a reason like a locked one, not looked up as if it
  // existed; its unlock level reads as 0.
  EXPECT_EQ(BaseRules::block_reason(core, std::string_view("nowhere")), "Unlocks at HQ 0");
  set_level(core, "hq", 30);
  EXPECT_EQ(BaseRules::block_reason(core, "hq"), "Max level");

  set_level(core, "refinery_1", 9);
  // The fraction checks that shortages are reported in whole units. With steel at 0 the missing
  // 810 is the full steel price, while gold lists just the part the stock does not cover.
  core.map("res").set("gold", 1000.4);
  core.map("res").set("steel", 0);
  const CommandResult poor = player.run("build", {{"slot", "refinery_1"}});
  EXPECT_EQ(poor.code(), "lack");
  EXPECT_EQ(poor["lack"], Value(Dict{{"gold", 300}, {"steel", 810}, {"oil", 470}}));
  // A command without its slot argument leaves no error text, unlike the refusals above, which a
  // player can run into in normal play.
  EXPECT_FALSE(player.run("build").record().has("error"));
}

TEST(BaseRules, second_builder_comes_with_vip_or_boost) {
  Player player;
  GameCore& core = player.core;
  EXPECT_EQ(BaseRules::queue_limit(core), 1);
  core.add_item("builder_48h", 1);
  ASSERT_TRUE(player.run("use_item", {{"item", "builder_48h"}}));
  EXPECT_EQ(BaseRules::queue_limit(core), 2);
  // The boost and the VIP level each grant the second builder, but they do not add up: with both
  // active the limit stays 2. The points are taken away again before the clock moves, so that the
  // last check depends on the boost alone.
  core.section<Profile>("profile").set("vip_points", 300);
  EXPECT_EQ(BaseRules::queue_limit(core), 2);
  core.section<Profile>("profile").set("vip_points", 0);
  // Exactly 48 hours later the boost counts as over; its end moment is no longer part of it.
  core.advance(48 * HOUR);
  EXPECT_EQ(BaseRules::queue_limit(core), 1);
}

TEST(BaseRules, builds_are_cut_short) {
  Player player;
  GameCore& core = player.core;
  make_rich(core);
  set_level(core, "hq", 20);
  set_level(core, "barracks", 15);
  ASSERT_TRUE(player.run("build", {{"slot", "barracks"}}));
  // The edit handle writes through to the job stored in the list, so moving its end changes what
  // the next command sees.
  Edit<Job> job = core.list<Job>("builds")[0];

  // Six minutes left lies outside the free window of five and four minutes lies inside, so the two
  // calls bracket the limit. The refused call must leave the job in place for the second one.
  job.set("end", core.now() + 6 * 60);
  EXPECT_EQ(player.run("build_free", {{"slot", "barracks"}}).error(),
            "Free only in the last 5 min");
  job.set("end", core.now() + 4 * 60);
  EXPECT_TRUE(player.run("build_free", {{"slot", "barracks"}}));
  player.wait(0);
  EXPECT_EQ(BaseRules::level(core, "barracks"), 16);

  ASSERT_TRUE(player.run("build", {{"slot", "barracks"}}));
  // The first job is gone by now, so the new one has to be fetched from the list again instead of
  // through the old handle. One hour left costs 31 diamonds.
  core.list<Job>("builds")[0].set("end", core.now() + HOUR);
  const double diamonds = core.res("diamonds");
  EXPECT_TRUE(player.run("build_diamonds", {{"slot", "barracks"}}));
  EXPECT_EQ(core.res("diamonds"), diamonds - 31);
  player.wait(0);
  EXPECT_EQ(BaseRules::level(core, "barracks"), 17);
  EXPECT_EQ(player.run("build_free", {{"slot", "barracks"}}).error(), "Nothing building");
}

TEST(BaseRules, instant_build_buys_just_what_is_missing) {
  Player player;
  GameCore& core = player.core;
  // The headquarters needs the first plant at level 1, as the refusal in the queue test shows;
  // without this line the instant build would be refused for that reason.
  set_level(core, "refinery_1", 1);
  core.map("res").set("gold", 100);
  core.map("res").set("diamonds", 500);
  const int64_t price = BaseRules::instant_price(core, "hq");
  // The price joins two parts: one diamond for the 50 gold that the stock of 100 does not cover,
  // and two for the build time. The 100 gold in stock is spent first, which is why it must end at
  // 0 below.
  EXPECT_EQ(price, 1 + 2);  // 50 gold, six seconds
  ASSERT_TRUE(player.run("build_instant", {{"slot", "hq"}}));
  EXPECT_EQ(core.res("gold"), 0);
  EXPECT_EQ(core.res("diamonds"), 500 - price);
  player.wait(0);
  EXPECT_EQ(BaseRules::hq(core), 2);

  core.map("res").set("diamonds", 0);
  set_level(core, "barracks", 2);
  // A deep copy, because a snapshot that shared nested records with the running state would change
  // along with it and the comparison would prove nothing.
  const Value before = core.state.deep_copy();
  EXPECT_EQ(player.run("build_instant", {{"slot", "hq"}}).code(), "diamonds");
  // A refused purchase must be all or nothing: no resource taken, no job queued, no counter moved.
  EXPECT_EQ(core.state, before.dict());
}

TEST(BaseRules, production_piles_up_to_its_cap) {
  Player player;
  GameCore& core = player.core;
  set_level(core, "steel_1", 1);
  core.map("res").set("steel", 0);
  core.advance(10 * HOUR);
  // At level 1 the plot makes 260 an hour and holds eight hours' worth, so ten hours give 8 * 260
  // = 2080 and not 2600.
  EXPECT_DOUBLE_EQ(BaseRules::pending(core, "steel_1"), 2080);
  // An upgrade pays what was made at the old rate, without counting as a collection.
  core.list<Job>("builds").add(Dict{{"slot", "steel_1"}, {"to", 2}, {"end", core.now()}});
  // The job was added with its end at the present moment, so a wait of zero seconds is enough to
  // complete the upgrade.
  player.wait(0);
  EXPECT_EQ(core.res("steel"), 2080);
  EXPECT_EQ(core.counter("collect"), 0);

  core.advance(2 * HOUR);
  const CommandResult all = player.run("collect_all");
  // Two hours at the level 2 rate of 325 make 650. The count starts at the upgrade, since the
  // earlier output was paid out then. The counter rises by one for the whole command.
  EXPECT_EQ(all["got"], Value(Dict{{"steel", 650}}));
  EXPECT_EQ(core.counter("collect"), 1);

  // Six seconds at 325 an hour give about 0.54, less than one whole unit. The collection fails
  // without an error text, yet it restarts the plot's count, so pending reads 0 afterwards.
  core.advance(6);  // half a unit: it is lost
  const CommandResult none = player.run("collect", {{"slot", "steel_1"}});
  EXPECT_FALSE(none);
  EXPECT_FALSE(none.record().has("error"));
  EXPECT_EQ(BaseRules::pending(core, "steel_1"), 0);
}

TEST(BaseRules, a_production_order_counts_also_when_it_ended_unseen) {
  Player player;
  GameCore& core = player.core;
  set_level(core, "steel_1", 1);  // 260 an hour
  core.add_item("boost_prod", 1);
  // Collected before the order starts, so that no output from before the boost can mix with what
  // is measured below.
  player.run("collect_all");
  player.run("use_item", {{"item", "boost_prod"}});
  core.advance(4 * HOUR);
  // The order adds 25 percent: 260 becomes 325 an hour.
  EXPECT_DOUBLE_EQ(BaseRules::pending(core, "steel_1"), 4 * 325);
  core.advance(6 * HOUR);
  // Ten hours after the start the order has run out, but the eight hours that filled the plot all
  // fell within it, so the cap is 8 * 325 = 2600. Applying the present rate to the whole span
  // would give 8 * 260 = 2080.
  EXPECT_DOUBLE_EQ(BaseRules::pending(core, "steel_1"), 8 * 325);
  player.run("collect_all");
  core.advance(4 * HOUR);
  // After the collection the new span lies wholly behind the end of the order, so the plain rate
  // of 260 applies.
  EXPECT_DOUBLE_EQ(BaseRules::pending(core, "steel_1"), 4 * 260);
}

TEST(Bonus, sources_add_up) {
  Player player;
  GameCore& core = player.core;
  EXPECT_EQ(Bonus::value(core, "prod_all"), 0);
  set_level(core, "power", 10);
  EXPECT_DOUBLE_EQ(Bonus::value(core, "prod_all"), 0.1);
  core.section<ResearchRecord>("research").own_dict("levels").set("prod_all", 5);
  EXPECT_DOUBLE_EQ(Bonus::value(core, "prod_all"), 0.2);
  core.add_item("boost_prod", 2);
  ASSERT_TRUE(player.run("use_item", {{"item", "boost_prod"}, {"count", 2}}));
  // Using two orders together lengthens the effect and does not strengthen it: the share is 0.25
  // once, and the time left is 2 * 8 = 16 hours.
  EXPECT_DOUBLE_EQ(Bonus::value(core, "prod_all"), 0.45);
  EXPECT_EQ(Bonus::boost_left(core, "prod_all"), 16 * HOUR);
  core.section<Profile>("profile").set("vip_points", 100);
  EXPECT_DOUBLE_EQ(Bonus::value(core, "prod_all"), 0.47);
  core.advance(16 * HOUR);
  // With the order over, its 0.25 drops out and 0.22 from building, research and VIP remains.
  EXPECT_DOUBLE_EQ(Bonus::value(core, "prod_all"), 0.22);

  core.map<HeroRecord>("heroes").set("sokol", Dict{{"level", 1}, {"stars", 3}});
  EXPECT_DOUBLE_EQ(Bonus::value(core, "build_speed"), 0.06);
  // A speed bonus divides the time instead of taking a percentage off it: 106 / 1.06 = 100.
  EXPECT_DOUBLE_EQ(Bonus::duration(core, "build_speed", 106), 100);
}

TEST(GameDays, turn_at_midnight) {
  GameCore core;
  // A tenth of a second before midnight. The time left is compared with a tolerance because 86400
  // - 86399.9 is not exact in floating point.
  core.state.set("clock", 86399.9);
  EXPECT_EQ(GameDays::day(core), 0);
  EXPECT_NEAR(GameDays::day_left(core), 0.1, 1e-6);
  // Days are counted from 1 January 1970, a Thursday. Dates are written day first, so day 20811
  // reads 24.12.
  EXPECT_EQ(Events::WEEKDAYS[GameDays::weekday_of(0)], "Thu"_t);
  EXPECT_EQ(GameDays::date_text(0), "01.01");
  EXPECT_EQ(GameDays::date_text(20811), "24.12");
  core.section<Profile>("profile").set("created", core.now());
  // The first day of an account is 1, not 0. Account days follow midnight and not 24-hour spans,
  // so a single second is enough here to reach day 2.
  EXPECT_EQ(GameDays::account_day(core), 1);
  core.advance(1);
  EXPECT_EQ(GameDays::account_day(core), 2);
}

TEST(ArmyRules, training_takes_what_the_building_allows) {
  Player player;
  GameCore& core = player.core;
  EXPECT_EQ(player.run("train", {{"troop", "tank_1"}}).error(), "Build first: Tank Factory");
  set_level(core, "barracks", 3);
  EXPECT_EQ(player.run("train", {{"troop", "inf_2"}}).error(), "Tier unlocks at building level 4");
  // Malformed ids, tiers out of range and names that are no troop at all must be turned down
  // without an error text and without reaching the catalogue as a bad index.
  for (const char* id : {"inf_-50", "inf_0", "inf_11", "inf", "boss", ""}) {
    const CommandResult result = player.run("train", {{"troop", id}});
    EXPECT_FALSE(result) << id;
    EXPECT_FALSE(result.record().has("error")) << id;
  }

  // An absurd count is cut to what the building takes at this level, 40, instead of overflowing
  // when it is turned into a whole number.
  ASSERT_TRUE(player.run("train", {{"troop", "inf_1"}, {"count", 1e300}}));
  EXPECT_EQ(ArmyRules::training(core, "barracks").whole("count"), 40);
  EXPECT_EQ(player.run("train", {{"troop", "inf_1"}}).error(), "The building is already training");
  player.wait(40);
  // The player begins with 60 of this troop, so the 40 trained bring it to 100; the counter holds
  // the newly trained ones alone.
  EXPECT_EQ(ArmyRules::count(core, "inf_1"), 100);
  EXPECT_EQ(core.counter("trained_inf"), 40);
  ASSERT_TRUE(player.run("train", {{"troop", "inf_1"}, {"count", -5}}));
  // A negative count is raised to one, so a job can never hold a negative number of troops.
  EXPECT_EQ(ArmyRules::training(core, "barracks").whole("count"), 1);
}

TEST(ArmyRules, the_hospital_saves_what_it_has_room_for) {
  Player player;
  GameCore& core = player.core;
  make_rich(core);
  set_level(core, "hospital", 1);  // 600 beds
  core.state.set("troops", Dict{{"inf_1", 500}, {"tank_1", 500}});
  core.state.set("wounded", Dict{{"art_1", 450}});
  // With 450 beds taken, 150 of the 600 are free for 200 losses. They are filled in the order of
  // the list: all 100 infantry, then 50 tanks, and the other 50 tanks are dead.
  const auto casualties = ArmyRules::take_losses(core, {{"inf_1", 100}, {"tank_1", 100}});
  EXPECT_EQ(casualties.wounded, 150);
  EXPECT_EQ(casualties.dead, 50);
  EXPECT_EQ(core.map("wounded"), (Dict{{"art_1", 450}, {"inf_1", 100}, {"tank_1", 50}}));
  // The total leaves out the wounded: 1000 less the 200 losses.
  EXPECT_EQ(ArmyRules::total(core), 800);

  ASSERT_TRUE(player.run("heal"));
  // Healing moves the wounded out of their record at once, which is why a second call finds none
  // although nobody is back yet. They rejoin the troops when the timer ends: 800 + 600 = 1400.
  EXPECT_EQ(ArmyRules::wounded_total(core), 0);
  EXPECT_EQ(player.run("heal").error(), "No wounded");
  player.wait(HOUR);
  EXPECT_EQ(ArmyRules::total(core), 1400);
  EXPECT_EQ(core.counter("healed"), 600);
}

TEST(ArmyRules, the_best_army_is_balanced_then_filled) {
  GameCore core;
  core.state.set("troops", Dict{{"inf_1", 200}, {"inf_3", 100}, {"tank_2", 500}, {"art_1", 50}});
  // Each of the three arms first gets 350 / 3 = 116, best tier first: 100 inf_3 with 16 inf_1, 116
  // tank_2, and all 50 art_1 there are. That makes 282, and the missing 68 come from inf_1, which
  // ends at 84.
  EXPECT_EQ(ArmyRules::best_army(core, 350),
            (Dict{{"inf_3", 100}, {"inf_1", 84}, {"tank_2", 116}, {"art_1", 50}}));
  core.state.set("troops", Dict{{"inf_1", 200}});
  // When one arm is all there is, it fills the whole army instead of stopping at a third.
  EXPECT_EQ(ArmyRules::best_army(core, 150), (Dict{{"inf_1", 150}}));
  EXPECT_TRUE(ArmyRules::best_army(core, 0).empty());
}

TEST(ResearchRules, rows_open_one_after_the_other) {
  Player player;
  GameCore& core = player.core;
  make_rich(core);
  EXPECT_EQ(ResearchRules::block_reason(core, "build_speed"), "Build the Research Center first");
  set_level(core, "lab", 4);
  EXPECT_EQ(ResearchRules::block_reason(core, "train_speed"), "Requires Research Center Lv. 5");
  set_level(core, "lab", 5);
  EXPECT_EQ(ResearchRules::block_reason(core, "train_speed"),
            "Research a node in the row above to Lv. 3");
  EXPECT_EQ(ResearchRules::block_reason(core, "wings"), "No such tech");

  ASSERT_TRUE(player.run("research", {{"node", "build_speed"}}));
  EXPECT_EQ(player.run("research", {{"node", "prod_gold"}}).error(), "The center is busy");
  // A speed bonus of 5 percent is in effect, so the 45 seconds shrink to about 42.86 and the wait
  // of 45 below is long enough.
  EXPECT_NEAR(ResearchRules::active(core).num("total"), 45 / 1.05, 1e-9);
  player.wait(45);
  EXPECT_EQ(ResearchRules::level(core, "build_speed"), 1);
  EXPECT_EQ(core.notices.back().dict().text("text"), "Researched: Construction crews, Lv. 1");
  // The level is written directly to skip two more rounds of research; the third level is what
  // opens the next row.
  core.section<ResearchRecord>("research").own_dict("levels").set("build_speed", 3);
  EXPECT_EQ(ResearchRules::block_reason(core, "train_speed"), "");
}

TEST(ItemRules, speed_ups_are_spent_only_when_they_fit) {
  Player player;
  GameCore& core = player.core;
  set_level(core, "hq", 20);
  for (const char* id : {"speed_1h", "speed_5m", "build_5m", "research_5m"}) core.add_item(id, 9);
  const View<> nothing = {{"item", "speed_5m"}, {"timer", "build:barracks"}};
  EXPECT_EQ(player.run("speed_item", nothing).error(), "Nothing to speed up");

  ASSERT_TRUE(player.run("build", {{"slot", "barracks"}}));
  // The end is fixed by hand so that the arithmetic below does not depend on the real build time:
  // 1000 - 3 * 300 leaves 100 seconds.
  core.list<Job>("builds")[0].set("end", core.now() + 1000);
  EXPECT_EQ(
      player.run("speed_item", {{"item", "research_5m"}, {"timer", "build:barracks"}}).error(),
      "This item speeds up something else");
  // The refusal has to come before the item is taken from the stock.
  EXPECT_EQ(core.item_count("research_5m"), 9);
  ASSERT_TRUE(
      player.run("speed_item", {{"item", "build_5m"}, {"timer", "build:barracks"}, {"count", 3}}));
  EXPECT_EQ(core.item_count("build_5m"), 6);
  // The counter goes up by the number of items used, not by one for the command.
  EXPECT_EQ(core.counter("speedups"), 3);
  // The list holds general items and those for builds, shorter ones first, and leaves out the
  // research items though nine are in stock. The speed_1m entry comes from what a new game already
  // holds.
  EXPECT_DOUBLE_EQ(ItemRules::timer_state(core, "build:barracks").left, 100);
  EXPECT_EQ(ItemRules::speed_items_for(core, "build:barracks"),
            (std::vector<std::string>{"speed_1m", "speed_5m", "build_5m", "speed_1h"}));

  // Healing has its own timer; no training item reaches it.
  core.state.set("healing",
                 Dict{{"troops", Dict{{"inf_1", 5}}}, {"end", core.now() + 500}, {"total", 500}});
  core.add_item("train_5m", 1);
  EXPECT_FALSE(player.run("speed_item", {{"item", "train_5m"}, {"timer", "train:hospital"}}));
  const double diamonds = core.res("diamonds");
  ASSERT_TRUE(player.run("finish_diamonds", {{"timer", "heal"}}));
  EXPECT_EQ(core.res("diamonds"), diamonds - 6);
  player.wait(0);
  EXPECT_TRUE(core.section<Job>("healing").empty());
}

TEST(ItemRules, chests_and_sacks_give_their_contents) {
  Player player;
  GameCore& core = player.core;
  // A fixed seed makes the contents of the chests the same on each run.
  core.state.set("rng", 7);
  // Nobody waits for the chests of a damaged save.
  core.add_item("chest_common", int64_t{1} << 60);
  ASSERT_TRUE(player.run("use_item", {{"item", "chest_common"}, {"count", int64_t{1} << 60}}));
  // Sets the stock outright, so whatever the huge request left over does not count. The exact sums
  // below need a known number of chests.
  core.map("items").set("chest_common", 50);
  const CommandResult opened = player.run("use_item", {{"item", "chest_common"}, {"count", 50}});
  ASSERT_TRUE(opened);
  EXPECT_FALSE(core.map("items").has("chest_common"));
  int64_t rolls = 0;
  const View<> got = opened["got"].dict();
  for (const auto& [id, each] : std::vector<std::pair<const char*, int>>{
           {"gold_1k", 3}, {"steel_1k", 2}, {"oil_1k", 2}, {"speed_5m", 2}, {"speed_1h", 1}}) {
    // Each roll gives one kind of item in a fixed amount. The total of a kind must therefore
    // divide evenly by that amount, and the quotients over all kinds must add up to the 50 chests
    // opened.
    EXPECT_EQ(got.whole(id) % each, 0) << id;
    rolls += got.whole(id) / each;
  }
  EXPECT_EQ(rolls, 50);

  // Read before the oversized request, which must be refused whole and not cut down to the stock:
  // if it paid out anything, the sum after the next use would no longer match.
  const double gold = core.res("gold");
  EXPECT_FALSE(player.run("use_item", {{"item", "gold_1k"}, {"count", 1e18}}));
  const auto sacks = static_cast<double>(core.item_count("gold_1k"));
  ASSERT_TRUE(player.run("use_item", {{"item", "gold_1k"}, {"count", sacks}}));
  EXPECT_EQ(core.res("gold"), gold + 1000 * sacks);
  EXPECT_EQ(player.run("use_item", {{"item", "recruit_token"}}).error(),
            "This item is used in its own section");
}

TEST(ItemRules, missing_resources_have_a_price) {
  Player player;
  // Gold goes at 150 to the diamond, so 15000 costs 100.
  EXPECT_EQ(ItemRules::lack_diamonds({{"gold", 15000}}), 100);
  EXPECT_EQ(ItemRules::lack_diamonds({{"steel", 900}, {"oil", 60}, {"diamonds", 5}}), 11);
  EXPECT_TRUE(player.run("buy_lack"));
  // Amounts near or beyond the range of a 64-bit integer must end in the ordinary refusal for too
  // few diamonds; an overflow to a small or negative price would let them through.
  for (const Value& amount : {Value(1e300), Value(1e17), Value(INT64_MAX)}) {
    EXPECT_EQ(player.run("buy_lack", {{"lack", Dict{{"gold", amount}}}}).code(), "diamonds");
  }
  const double gold = player.core.res("gold");
  // The negative oil must neither lower the price nor be taken from the stock. The 300 gold alone
  // are bought, for two diamonds.
  ASSERT_TRUE(player.run("buy_lack", {{"lack", Dict{{"gold", 300}, {"oil", -1e9}}}}));
  EXPECT_EQ(player.core.res("gold"), gold + 300);
  EXPECT_EQ(player.core.res("diamonds"), 298);
}

TEST(HeroRules, recruiting_uses_the_free_pull_then_tokens_then_diamonds) {
  Player player;
  GameCore& core = player.core;
  const View<> one = {{"mode", "normal"}};
  EXPECT_EQ(player.run("recruit", one).error(), "Build the Recruitment Post first");
  set_level(core, "recruit", 1);
  core.add_item("recruit_token", 2);  // three with the one of a new game
  core.map("res").set("diamonds", 1000);

  ASSERT_TRUE(player.run("recruit", one));
  // The first pull is free, so all three tokens are still there and the wait for the next free one
  // starts at a full day.
  EXPECT_EQ(core.item_count("recruit_token"), 3);
  EXPECT_EQ(HeroRules::free_left(core), 24 * HOUR);
  const int64_t tokens = core.item_count("recruit_token");
  // Asking for 25 pulls is cut to ten. Three are paid with tokens and seven with diamonds at 135
  // each, 945 together; the 55 left cannot pay for another one.
  const CommandResult ten = player.run("recruit", {{"mode", "normal"}, {"times", 25}});
  ASSERT_TRUE(ten);
  EXPECT_EQ(ten["results"].list().size(), 10u);
  EXPECT_EQ(core.res("diamonds"), 1000 - 945);
  EXPECT_EQ(core.item_count("recruit_token"), tokens - 3);
  EXPECT_EQ(player.run("recruit", one).code(), "diamonds");
  EXPECT_EQ(core.counter("recruits"), 11);
}

TEST(HeroRules, every_tenth_special_pull_is_at_least_epic) {
  Player player;
  GameCore& core = player.core;
  set_level(core, "recruit", 1);
  core.add_item("recruit_elite", 1000);
  for (int i = 0; i < 10; ++i) {
    const CommandResult ten = player.run("recruit", {{"mode", "elite"}, {"times", 10}});
    // Batches of exactly ten keep the guaranteed pull at index 9 each time.
    const std::string hero = ten["results"].list()[9].dict().text("hero");
    EXPECT_NE(Heroes::rarity_of(hero), "rare");
    // Without this check a missing hero name could pass the comparison above simply by not being
    // rare.
    EXPECT_FALSE(hero.empty());
  }
}

TEST(HeroRules, experience_stops_at_the_cap_of_the_stars) {
  Player player;
  GameCore& core = player.core;
  core.map<HeroRecord>("heroes").set("grach", Dict{{"level", 19}, {"xp", 0}, {"stars", 1}});
  // One star caps the hero at level 20, so a single level is missing. Four items of 1000 fall
  // short of 4141 and the fifth overshoots: all five are spent, and the surplus of 859 is lost
  // instead of being kept as experience.
  EXPECT_EQ(HeroRules::xp_to_cap(core, "grach"), 4141);
  core.add_item("xp_1k", 9);
  const View<> five = {{"item", "xp_1k"}, {"hero", "grach"}, {"count", 5}};
  EXPECT_EQ(player.run("hero_xp", five)["levels"], Value(1));
  EXPECT_EQ(HeroRules::xp(core, "grach"), 0);
  EXPECT_EQ(core.item_count("xp_1k"), 4);
  const View<> again = {{"item", "xp_1k"}, {"hero", "grach"}};
  EXPECT_EQ(player.run("hero_xp", again).error(), "Level cap: needs a star");
  // At the cap an item is refused before it is spent.
  EXPECT_EQ(core.item_count("xp_1k"), 4);

  EXPECT_EQ(player.run("hero_star", {{"hero", "grach"}}).error(), "Tokens needed: 10");
  HeroRules::give_hero(core, "grach");  // owned already: ten tokens
  ASSERT_TRUE(player.run("hero_star", {{"hero", "grach"}}));
  // The same call that was refused before now works, because the new star has raised the cap.
  EXPECT_TRUE(player.run("hero_xp", again));
}

TEST(HeroRules, the_lineup_holds_three_owned_heroes) {
  Player player;
  GameCore& core = player.core;
  for (const char* hero : {"sokol", "bury", "shkval"}) HeroRules::give_hero(core, hero);
  // New heroes join the lineup by themselves while there is room; the fourth is owned but stays
  // out.
  EXPECT_EQ(HeroRules::squad(core), (List{"grach", "sokol", "bury"}));
  // The list is filtered in order: the second grach is a repeat, 5 is no name and orudin is not
  // owned. The next two fill the three places, and sokol comes too late.
  player.run("squad", {{"heroes", List{"grach", "grach", 5, "orudin", "shkval", "bury", "sokol"}}});
  EXPECT_EQ(HeroRules::squad(core), (List{"grach", "shkval", "bury"}));
  EXPECT_FALSE(HeroRules::give_hero(core, "nobody"));
  EXPECT_FALSE(HeroRules::owned(core, "nobody"));
}

TEST(Stats, power_is_the_sum_of_its_parts) {
  Player player;
  GameCore& core = player.core;
  // The 60 starting troops count 3 each.
  EXPECT_EQ(Stats::power(core), 120 + 60 * 3 + 860);
  core.section<ResearchRecord>("research").own_dict("levels").set("prod_gold", 2);
  // Arrival lies far in the future, so these troops stay on the way. They still count, 55 each,
  // since power must not drop when an army leaves.
  core.list<March>("marches").add(
      Dict{{"phase", "go"}, {"arrive", 1e12}, {"troops", Dict{{"art_10", 2}}}});
  core.state.set("wounded", Dict{{"inf_1", 50}});
  // The 50 wounded add nothing; counted like healthy troops they would bring another 150.
  EXPECT_EQ(Stats::power(core), 1160 + 60 + 110);
  EXPECT_EQ(Stats::parts(core).whole("Troops"), 180 + 110);
}

}  // namespace
}  // namespace kelbrin
