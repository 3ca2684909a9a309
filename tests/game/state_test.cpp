// The primitives through which rules change a player's state.
#include <gtest/gtest.h>

#include "player.h"

namespace kelbrin {
namespace {

constexpr double DAY = 86400;

TEST(State, rolls_repeat_from_the_stored_seed) {
  GameCore core;
  EXPECT_DOUBLE_EQ(core.rand(), 1103527590 / 2147483648.0);
  EXPECT_DOUBLE_EQ(core.rand(), 377401575 / 2147483648.0);

  GameCore loaded;
  loaded.state = core.state.deep_copy();
  for (int i = 0; i < 100; ++i) {
    const int64_t roll = core.rand_int(-2, 3);
    EXPECT_EQ(roll, loaded.rand_int(-2, 3));
    EXPECT_GE(roll, -2);
    EXPECT_LE(roll, 3);
  }
}

TEST(State, weighted_picks_follow_the_weights) {
  struct Row {
    double weight;
    int id;
  };
  const std::vector<Row> rows = {{1, 0}, {0, 1}, {3, 2}};
  GameCore core;
  int seen[3] = {};
  for (int i = 0; i < 4000; ++i) ++seen[core.pick_weighted(rows).id];
  EXPECT_NEAR(seen[0], 1000, 100);
  EXPECT_EQ(seen[1], 0);
  const std::vector<Row> weightless = {{0, 7}, {0, 8}};
  EXPECT_EQ(core.pick_weighted(weightless).id, 8);
}

TEST(State, payment_is_all_or_nothing) {
  GameCore core;
  core.add_res("gold", 99.99995);
  core.add_res("steel", 5);
  EXPECT_FALSE(core.pay({{"gold", 50}, {"steel", 6}}));
  EXPECT_DOUBLE_EQ(core.res("gold"), 99.99995);
  EXPECT_EQ(core.lack({{"gold", 100.49}, {"steel", 7.5}}), (Dict{{"gold", 1}, {"steel", 3}}));
  EXPECT_TRUE(core.lack({{"gold", 100}}).empty());
  EXPECT_TRUE(core.pay({{"gold", 100}}));  // the rest of a rounding is forgiven
  EXPECT_EQ(core.res("gold"), 0);
}

TEST(State, rewards_reach_their_place) {
  Player player;
  GameCore& core = player.core;
  const double gold = core.res("gold");
  const View<> bundle = {
      {"gold", 2.7}, {"hero:sokol", 3}, {"chest_rare", 2}, {"speed_8h", 0}, {"oil", -5}};
  core.grant(bundle, "Found"_t);
  EXPECT_EQ(core.res("gold"), gold + 2);
  EXPECT_EQ(core.res("oil"), 0);
  EXPECT_TRUE(core.map<HeroRecord>("heroes").has("sokol"));
  EXPECT_EQ(core.item_count("shard_sokol"), 0);  // once, whatever the amount
  EXPECT_EQ(core.item_count("chest_rare"), 2);
  EXPECT_FALSE(core.map("items").has("speed_8h"));
  ASSERT_EQ(core.rewards.size(), 1u);
  EXPECT_EQ(core.rewards[0].title.text(), "Found");
  EXPECT_EQ(core.rewards[0].items, bundle);
  core.grant({}, "Nothing"_t);
  core.grant({{"gold", 1}}, "Silent"_t, false);
  EXPECT_EQ(core.rewards.size(), 1u);
}

TEST(State, empty_item_stacks_disappear) {
  GameCore core;
  core.add_item("rename", 2);
  core.add_item("rename", -2);
  EXPECT_FALSE(core.map("items").has("rename"));
}

TEST(State, counters_know_today_and_ever) {
  Player player;
  player.core.count("collect", 2);
  player.core.advance(DAY);
  player.core.count("collect", 3);
  EXPECT_EQ(player.core.counter("collect"), 5);
  EXPECT_EQ(player.core.section<DailyRecord>("daily").dict("counters").whole("collect"), 3);
}

TEST(State, topics_keep_their_first_place) {
  GameCore core;
  for (const char* topic : {"res", "mail", "res"}) core.touch(topic);
  EXPECT_EQ(core.dirty, (std::vector<std::string>{"res", "mail"}));
  core.state.set("clock", 100);
  core.advance(-5);
  EXPECT_EQ(core.now(), 100);
}

TEST(State, wrong_kinds_read_as_empty) {
  GameCore core;
  core.state = Dict{{"res", List{1, 2}}, {"items", "many"}, {"clock", "late"}, {"rng", Dict{}}};
  EXPECT_EQ(core.res("gold"), 0);
  EXPECT_EQ(core.item_count("rename"), 0);
  EXPECT_EQ(core.now(), 0);
  core.add_res("gold", 5);
  EXPECT_EQ(core.state["res"], Value(Dict{{"gold", 5}}));
  core.rand();
  EXPECT_TRUE(core.state["rng"].is_number());
}

}  // namespace
}  // namespace kelbrin
