// The command table as the server meets it: right, wrong and absurd arguments.
#include <cmath>

#include <gtest/gtest.h>

#include "core/build_facts.h"
#include "game/catalogue/tech.h"
#include "game/dev_states.h"
#include "game/rules/mail_rules.h"
#include "game/rules/world_map.h"
#include "player.h"

namespace kelbrin {
namespace {

struct Known {
  const char* name;
  Dict args;  // every argument, in a kind that fits
  std::vector<const char*> required = {};
};

// Developer commands are left out: they are meant to change everything.
const std::vector<Known>& commands() {
  static const std::vector<Known> ALL = {
      {"build", {{"slot", "refinery_1"}}, {"slot"}},
      {"build_free", {{"slot", "hq"}}, {"slot"}},
      {"build_diamonds", {{"slot", "hq"}}, {"slot"}},
      {"build_instant", {{"slot", "barracks"}}, {"slot"}},
      {"collect", {{"slot", "refinery_1"}}, {"slot"}},
      {"collect_all", {}},
      {"train", {{"troop", "inf_1"}, {"count", 5}}, {"troop"}},
      {"heal", {}},
      {"research", {{"node", "build_speed"}}, {"node"}},
      {"recruit", {{"mode", "normal"}, {"times", 1}}, {"mode"}},
      {"hero_xp", {{"item", "xp_100"}, {"hero", "grach"}, {"count", 1}}, {"item", "hero"}},
      {"hero_star", {{"hero", "grach"}}, {"hero"}},
      {"hero_unlock", {{"hero", "sokol"}}, {"hero"}},
      {"squad", {{"heroes", List{"grach"}}}},
      {"arena_tank", {{"tank", "heavy"}}},
      {"use_item", {{"item", "gold_1k"}, {"count", 1}, {"target", ""}}, {"item"}},
      {"speed_item",
       {{"item", "speed_5m"}, {"timer", "build:hq"}, {"count", 1}},
       {"item", "timer"}},
      {"finish_diamonds", {{"timer", "build:hq"}}, {"timer"}},
      {"buy_lack", {{"lack", Dict{{"gold", 100}}}}},
      {"conquest_fight", {}},
      {"conquest_collect", {}},
      {"quest_claim", {}},
      {"daily_claim", {{"id", "login"}}, {"id"}},
      {"daily_chest", {{"index", 0}}, {"index"}},
      {"alliance_join", {{"index", 0}}},
      {"alliance_leave", {}},
      {"alliance_help_request", {{"timer", "build:hq"}}, {"timer"}},
      {"alliance_help_all", {}},
      {"alliance_donate", {{"tech", "unity"}}, {"tech"}},
      {"alliance_gifts", {}},
      {"alliance_store", {{"index", 0}}, {"index"}},
      {"purchase", {{"product", "d_100"}}, {"product"}},
      {"supply_buy", {{"index", 0}, {"count", 1}}, {"index"}},
      {"merchant_buy", {{"index", 0}}, {"index"}},
      {"merchant_refresh", {}},
      {"vip_chest", {}},
      {"event_claim", {{"event", "drill"}, {"index", 0}}, {"event", "index"}},
      {"login_claim", {}},
      {"tip_seen", {{"id", "hq"}}},
      {"mail_read", {{"id", 1}}, {"id"}},
      {"mail_claim", {{"id", 1}}, {"id"}},
      {"mail_claim_all", {}},
      {"mail_delete", {{"id", 1}}, {"id"}},
      {"mail_delete_all", {{"archive", false}}},
      {"march", {{"site", "s1"}, {"troops", Dict{{"inf_1", 5}}}, {"heroes", List{}}, {"tank", ""}}},
      {"march_recall", {{"id", 1}}, {"id"}},
      {"rename", {{"name", "Ivanov"}}, {"name"}},
      {"avatar", {{"index", 2}}, {"index"}},
  };
  return ALL;
}

// Nothing that is counted may be negative, endless or no number.
void expect_sound(const Value& value, const std::string& where) {
  if (value.is_number()) {
    EXPECT_TRUE(std::isfinite(value.num())) << where;
    EXPECT_GE(value.num(), 0) << where;
  } else if (value.is_dict()) {
    for (auto [key, inner] : value.dict()) expect_sound(inner, where + "." + std::string(key));
  } else if (value.is_list()) {
    for (const Value& inner : value.list()) expect_sound(inner, where + "[]");
  }
}
void expect_sound(const GameCore& core, const std::string& where) {
  for (const char* section :
       {"res", "items", "troops", "wounded", "slots", "builds", "training", "heroes"}) {
    expect_sound(core.state[section], where + ": " + section);
  }
}

TEST(Commands, AskForTheirArguments) {
  Player player;
  const Dict before = player.core.state.deep_copy();
  for (const Known& command : commands()) {
    for (const char* name : command.required) {
      Dict args = command.args.copy();
      args.remove(name);
      const CommandResult without = player.run(command.name, args);
      EXPECT_FALSE(without.ok()) << command.name << " without " << name;
      EXPECT_EQ(without.error(), "") << command.name;
    }
    for (auto [name, value] : command.args) {
      if (std::string_view(command.name) == "march") continue;  // takes what makes sense
      Dict args = command.args.copy();
      args.set(name, value.is_text() ? Value(7) : Value("seven"));
      EXPECT_FALSE(player.run(command.name, args).ok()) << command.name << " with a wrong " << name;
    }
  }
  EXPECT_EQ(player.core.state, before);
}

TEST(Commands, SurviveAbsurdNumbersAndIds) {
  const Value ABSURD[] = {1e300,
                          -1e300,
                          -1,
                          0,
                          1e18,
                          INT64_MAX,
                          INT64_MIN,
                          0.5,
                          std::nan(""),
                          INFINITY,
                          "",
                          "../..",
                          "inf_-50",
                          "shard_",
                          "hero:",
                          "%s%d",
                          std::string(5000, 'x')};
  for (const Known& command : commands()) {
    for (auto [name, fitting] : command.args) {
      for (const Value& absurd : ABSURD) {
        if (absurd.is_text() != fitting.is_text()) continue;
        Player player;
        player.core.grant({{"gold", 5000000}, {"steel", 5000000}, {"diamonds", 100000}}, {}, false);
        Dict args = command.args.copy();
        args.set(name, absurd);
        player.run(command.name, args);
        player.wait(3600);
        expect_sound(player.core, std::string(command.name) + " " + std::string(name));
      }
    }
  }
}

TEST(Commands, RefuseWhatIsNotTheirs) {
  Player player;
  const CommandResult unknown = player.run("fly", {{"to", "moon"}});
  EXPECT_FALSE(unknown.ok());
  EXPECT_EQ(unknown.error(), "Unknown command: fly");
  EXPECT_EQ(unknown["error_key"], Value("Unknown command: %s"));
  EXPECT_EQ(unknown["error_args"], Value(List{"fly"}));
  EXPECT_EQ(player.run("alliance_kick", {{"who", 3}}).error(), "Only available online");
  EXPECT_EQ(player.run("alliance_leave").error(), "You're not in an alliance");
  EXPECT_EQ(player.run("arena_tank").error(), "No such tank");
}

TEST(Commands, DeveloperCommandsNeedTheRight) {
  Player player;
  const Dict gift = {{"items", Dict{{"gold", 5}}}};
  const double gold = player.core.res("gold");
  if (!DEBUG_BUILD) {
    EXPECT_EQ(player.run("dev_grant", gift).error(), "Debug build only");
    EXPECT_EQ(player.core.res("gold"), gold);
    return;
  }
  EXPECT_TRUE(player.run("dev_grant", gift).ok());
  EXPECT_EQ(player.core.res("gold"), gold + 5);
  player.core.shared_world = true;
  player.core.who = "p1";
  EXPECT_FALSE(player.run("dev_grant", gift).ok());
  EXPECT_EQ(player.core.res("gold"), gold + 5);
  player.core.admin = true;
  EXPECT_TRUE(player.run("dev_grant", gift).ok());
}

TEST(Commands, EmptyCollectionSaysNothing) {
  Player player;
  const CommandResult result = player.run("collect", {{"slot", "refinery_1"}});
  EXPECT_EQ(result.record(), (Dict{{"ok", false}, {"amount", 0}}));
}

TEST(Commands, RenamingIsFreeOnce) {
  Player player;
  EXPECT_EQ(player.run("rename", {{"name", "  Яя  "}}).error(), "Name must be 3 to 16 characters");
  EXPECT_FALSE(player.run("rename", {{"name", "Семнадцать букв!!"}}).ok());
  EXPECT_TRUE(player.run("rename", {{"name", " Шестнадцать букв "}}).ok());
  EXPECT_EQ(player.core.section("profile").text("name"), "Шестнадцать букв");
  EXPECT_EQ(player.run("rename", {{"name", "Ivan"}}).error(), "Requires the \"Name change\" item");
  player.core.add_item("rename", 1);
  EXPECT_TRUE(player.run("rename", {{"name", "Ivan"}}).ok());
  EXPECT_EQ(player.core.item_count("rename"), 0);
}

TEST(Commands, PresetsKeepTheName) {
  if (!DEBUG_BUILD) GTEST_SKIP();
  Player player;
  player.run("rename", {{"name", "Ivan"}});
  EXPECT_TRUE(player.run("dev_preset", {{"preset", "mid"}}).ok());
  EXPECT_EQ(player.core.section("profile").text("name"), "Ivan");
  EXPECT_EQ(player.core.state["slots"].at_path("hq.level").whole(), 12);
  EXPECT_TRUE(player.run("dev_finish").ok());
  EXPECT_EQ(player.core.state["slots"].at_path("hq.level").whole(), 13);
  EXPECT_TRUE(player.run("dev_preset").ok());
  EXPECT_EQ(player.core.section("profile").text("name"), "Ivan");
  EXPECT_EQ(player.core.list("mail").size(), 1u);
  player.run("dev_arena", {{"open", true}, {"bot", 99}});
  EXPECT_EQ(player.core.section("arena").whole("bot"), 20);
}

// A day in the middle of the game that uses every command once, each with success.
TEST(Commands, AllLeadToTheirRules) {
  Player player;
  GameCore& core = player.core;
  core.state = DevStates::mid_game();
  core.grant({{"shard_grach", 90}, {"shard_bury", 10}, {"build_1h", 5}, {"diamonds", 50000}}, {},
             false);
  core.section("wounded").set("inf_1", 50);
  MailRules::send(core, "Gift", "", {{"gold", 5}});
  MailRules::send(core, "Letter", "");
  const std::string camp = WorldMap::nearest(core, {WorldSite::Kind::CAMP}).front()->id;

  struct Step {
    const char* command;
    Dict args = {};
    double wait = 0;  // seconds of game time afterwards
  };
  const Step STEPS[] = {
      {"speed_item", {{"item", "build_1h"}, {"timer", "build:hq"}}},
      {"alliance_help_request", {{"timer", "build:hq"}}},
      {"build_diamonds", {{"slot", "hq"}}, 1},
      {"build", {{"slot", "refinery_1"}}},
      {"finish_diamonds", {{"timer", "build:refinery_1"}}, 1},
      {"build_instant", {{"slot", "steel_1"}}, 1},
      {"collect", {{"slot", "derrick_1"}}},
      {"collect_all", {}, 600},
      {"train", {{"troop", "inf_4"}, {"count", 110}}},
      {"heal"},
      {"research", {{"node", "build_speed"}}},
      {"recruit", {{"mode", "normal"}}},
      {"hero_xp", {{"item", "xp_100"}, {"hero", "orudin"}}},
      {"hero_star", {{"hero", "grach"}}},
      {"hero_unlock", {{"hero", "bury"}}},
      {"squad", {{"heroes", List{"grach", "sokol"}}}},
      {"arena_tank", {{"tank", Tech::kinds().at(0)}}},
      {"use_item", {{"item", "gold_1k"}, {"count", 2}}},
      {"buy_lack", {{"lack", Dict{{"gold", 100}}}}},
      {"conquest_fight"},
      {"conquest_collect"},
      {"quest_claim"},
      {"daily_claim", {{"id", "login"}}},
      {"daily_claim", {{"id", "build"}}},
      {"daily_claim", {{"id", "recruit"}}},
      {"daily_chest", {{"index", 0}}},
      {"alliance_help_all"},
      {"alliance_donate", {{"tech", "unity"}}, 7300},
      {"alliance_gifts"},
      {"alliance_store", {{"index", 0}}},
      {"alliance_leave"},
      {"alliance_join", {{"index", 3}}},
      {"purchase", {{"product", "b_start"}}},
      {"supply_buy", {{"index", 6}, {"count", 2}}},
      {"merchant_buy", {{"index", 0}}},
      {"merchant_refresh"},
      {"vip_chest"},
      {"login_claim"},
      {"tip_seen", {{"id", "hq"}}},
      {"mail_read", {{"id", 2}}},
      {"mail_claim", {{"id", 1}}},
      {"mail_delete", {{"id", 1}}},
      {"mail_claim_all"},
      {"mail_delete_all"},
      {"march", {{"site", camp}, {"troops", Dict{{"inf_4", 300}}}, {"tank", Tech::kinds().at(0)}}},
      {"march_recall", {{"id", 1}}},
      {"rename", {{"name", "Ivanov"}}},
      {"avatar", {{"index", 2}}},
  };
  for (const Step& step : STEPS) {
    const CommandResult result = player.run(step.command, step.args);
    EXPECT_TRUE(result.ok()) << step.command << ": " << result.error();
    player.wait(step.wait);
  }
  expect_sound(core, "after the day");
}

// The first minutes as a player lives them.
TEST(Commands, FirstSteps) {
  Player player;
  EXPECT_TRUE(player.run("build", {{"slot", "refinery_1"}}).ok());
  EXPECT_EQ(player.run("build", {{"slot", "barracks"}}).code(), "queue");
  player.wait(10);
  EXPECT_TRUE(player.run("quest_claim").ok());
  player.wait(600);
  EXPECT_GT(player.run("collect", {{"slot", "refinery_1"}})["amount"].whole(), 0);
  EXPECT_TRUE(player.run("quest_claim").ok());
  EXPECT_TRUE(player.run("build", {{"slot", "barracks"}}).ok());
  EXPECT_TRUE(player.run("build_free", {{"slot", "barracks"}}).ok());
  player.wait(0);
  EXPECT_TRUE(player.run("quest_claim").ok());
  EXPECT_TRUE(player.run("train", {{"troop", "inf_1"}, {"count", 20}}).ok());
  EXPECT_TRUE(player.run("speed_item", {{"item", "speed_1m"}, {"timer", "train:barracks"}}).ok());
  player.wait(1);
  EXPECT_EQ(player.core.section("troops").whole("inf_1"), 80);
  EXPECT_TRUE(player.run("quest_claim").ok());
  EXPECT_TRUE(player.run("build", {{"slot", "hq"}}).ok());
  EXPECT_TRUE(player.run("mail_claim_all").ok());
}

}  // namespace
}  // namespace kelbrin
