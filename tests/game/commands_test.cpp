// The command table as the server meets it: right, wrong and absurd arguments.
#include <cmath>

#include <gtest/gtest.h>

#include "core/build_facts.h"
#include "core/json.h"
#include "game/catalogue/items.h"
#include "game/catalogue/tech.h"
#include "game/dev_states.h"
#include "game/rules/mail_rules.h"
#include "game/rules/world_map.h"
#include "player.h"

namespace kelbrin {
namespace {

// An argument that makes sense for the command; what is not named here is a plain value of its
// kind.
Value fitting(const Command& command, const CommandArgument& argument) {
  static const View<> USUAL = {{"slot", "refinery_1"},
                               {"troop", "inf_1"},
                               {"node", "build_speed"},
                               {"mode", "normal"},
                               {"item", "gold_1k"},
                               {"hero", "grach"},
                               {"tank", "heavy"},
                               {"timer", "build:hq"},
                               {"tech", "unity"},
                               {"product", "d_100"},
                               {"event", "drill"},
                               {"site", "s1"},
                               {"name", "Ivanov"},
                               {"id", "login"},
                               {"heroes", List{"grach"}},
                               {"lack", Dict{{"gold", 100}}},
                               {"troops", Dict{{"inf_1", 5}}}};
  if (command.name == "hero_xp" && argument.name == "item") return "xp_100";
  if (command.name == "speed_item" && argument.name == "item") return "speed_5m";
  switch (argument.kind) {
    case Value::Kind::REAL:
      return 1;
    case Value::Kind::FLAG:
      return false;
    default:
      return USUAL[argument.name];
  }
}

Dict fitting_args(const Command& command) {
  Dict args;
  for (const CommandArgument& argument : command.args()) {
    args.set(argument.name, fitting(command, argument));
  }
  // A march goes to a site or into a rally.
  if (command.name == "march") args.remove("rally");
  return args;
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
  const Value state = core.state;
  for (const char* section :
       {"res", "items", "troops", "wounded", "slots", "builds", "training", "heroes", "counters"}) {
    expect_sound(state.dict()[section], where + ": " + section);
  }
}

TEST(Commands, ask_for_their_arguments) {
  Player player;
  const View<> before = player.core.state.deep_copy();
  for (const Command& command : GameCommands::list()) {
    for (const CommandArgument& argument : command.args()) {
      const std::string what = std::string(command.name) + " " + std::string(argument.name);
      Dict args = fitting_args(command);
      args.set(argument.name, argument.kind == Value::Kind::TEXT ? Value(7) : Value("seven"));
      const CommandResult wrong = player.run(command.name, args);
      EXPECT_FALSE(wrong.ok()) << what;
      if (!command.for_developers() || DEBUG_BUILD) EXPECT_EQ(wrong.error(), "") << what;
      if (!argument.required) continue;
      args.remove(argument.name);
      EXPECT_FALSE(player.run(command.name, args).ok()) << what;
    }
  }
  EXPECT_EQ(player.core.state, before);
}

TEST(Commands, survive_absurd_numbers_and_ids) {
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
  for (const Command& command : GameCommands::list()) {
    // Developers may change everything.
    if (command.for_developers()) continue;
    for (const CommandArgument& argument : command.args()) {
      for (const Value& absurd : ABSURD) {
        if (absurd.is_text() != (argument.kind == Value::Kind::TEXT)) continue;
        Player player;
        player.core.grant({{"gold", 5000000}, {"steel", 5000000}, {"diamonds", 100000}}, {}, false);
        Dict args = fitting_args(command);
        args.set(argument.name, absurd);
        player.run(command.name, args);
        player.wait(3600);
        expect_sound(player.core, std::string(command.name) + " " + std::string(argument.name));
      }
    }
  }
}

// A damaged save or a careless gift can fill the bag without end.
TEST(Commands, endless_bags_can_be_emptied) {
  for (const Item& item : Items::DEFS) {
    for (const char* target : {"grach", "build:hq"}) {
      Player player;
      player.run("build", {{"slot", "hq"}});
      constexpr int64_t MANY = 1'000'000'000'000'000'000;
      for (int times = 0; times < 12; ++times) player.core.add_item(item.id, MANY);
      EXPECT_GE(player.core.item_count(item.id), MANY) << item.id;
      for (const int64_t count : {MANY, int64_t{1}}) {
        player.run("use_item", {{"item", item.id}, {"count", count}, {"target", target}});
        player.wait(1);
        expect_sound(player.core, std::string(item.id));
        EXPECT_GE(player.core.section<Profile>("profile").whole("vip_points"), 0) << item.id;
      }
    }
  }
}

TEST(Commands, refuse_what_is_not_theirs) {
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

TEST(Commands, developer_commands_need_the_right) {
  Player player;
  const View<> gift = {{"items", Dict{{"gold", 5}}}};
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

TEST(Commands, empty_collection_says_nothing) {
  Player player;
  const CommandResult result = player.run("collect", {{"slot", "refinery_1"}});
  EXPECT_EQ(result.record(), (Dict{{"ok", false}, {"amount", 0}}));
}

TEST(Commands, newcomers_get_a_name_like_everybody) {
  ManualClock time(1'700'001'234);
  const ClockInUse in_use{time};
  EXPECT_EQ(GameCommands::new_state().dict("profile").text("name"), "General-1234");
}

TEST(Commands, only_the_name_of_a_newcomer_follows_the_language) {
  Player player;
  player.core.section<Profile>("profile").set("created", 1'700'001'234.5);
  const auto name = [&] { return player.core.section<Profile>("profile").text("name"); };
  messages().add_language("ru", {{"General-%04d", "Генерал-%04d"}});
  messages().set_language("ru");
  GameCommands::translate_name(player.core);
  EXPECT_EQ(name(), "Генерал-1234");
  messages().set_language("en");
  player.core.section<QuestRecord>("quests").set("main", 1);
  GameCommands::translate_name(player.core);
  EXPECT_EQ(name(), "Генерал-1234");
  player.core.section<QuestRecord>("quests").set("main", 0);
  player.run("rename", {{"name", "Гром"}});
  GameCommands::translate_name(player.core);
  EXPECT_EQ(name(), "Гром");
}

TEST(Commands, renaming_is_free_once) {
  Player player;
  EXPECT_EQ(player.run("rename", {{"name", "  Яя  "}}).error(), "Name must be 3 to 16 characters");
  EXPECT_FALSE(player.run("rename", {{"name", "Семнадцать букв!!"}}).ok());
  EXPECT_TRUE(player.run("rename", {{"name", " Шестнадцать букв "}}).ok());
  EXPECT_EQ(player.core.section<Profile>("profile").text("name"), "Шестнадцать букв");
  EXPECT_EQ(player.run("rename", {{"name", "Ivan"}}).error(), "Requires the \"Name change\" item");
  player.core.add_item("rename", 1);
  EXPECT_TRUE(player.run("rename", {{"name", " Шестнадцать букв "}}).ok());
  EXPECT_EQ(player.core.item_count("rename"), 1) << "it is the same name";
  EXPECT_TRUE(player.run("rename", {{"name", "Ivan"}}).ok());
  EXPECT_EQ(player.core.item_count("rename"), 0);
}

TEST(Commands, presets_keep_the_name) {
  if (!DEBUG_BUILD) GTEST_SKIP();
  Player player;
  player.run("rename", {{"name", "Ivan"}});
  EXPECT_TRUE(player.run("dev_preset", {{"preset", "mid"}}).ok());
  EXPECT_EQ(player.core.section<Profile>("profile").text("name"), "Ivan");
  EXPECT_EQ(player.core.state["slots"].at_path("hq.level").whole(), 12);
  EXPECT_TRUE(player.run("dev_finish").ok());
  EXPECT_EQ(player.core.state["slots"].at_path("hq.level").whole(), 13);
  EXPECT_TRUE(player.run("dev_preset").ok());
  EXPECT_EQ(player.core.section<Profile>("profile").text("name"), "Ivan");
  EXPECT_EQ(player.core.list<Letter>("mail").size(), 1u);
  player.run("dev_arena", {{"open", true}, {"bot", 99}});
  EXPECT_EQ(player.core.section<Arena>("arena").whole("bot"), 20);
}

// A day in the middle of the game that uses every command once, each with success.
TEST(Commands, all_lead_to_their_rules) {
  Player player;
  GameCore& core = player.core;
  core.state = DevStates::mid_game();
  core.grant({{"shard_grach", 90}, {"shard_bury", 10}, {"build_1h", 5}, {"diamonds", 50000}}, {},
             false);
  core.map("wounded").set("inf_1", 50);
  MailRules::send(core, "Gift"_t, ""_t, {{"gold", 5}});
  MailRules::send(core, "Letter"_t, ""_t);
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

// Whatever a client makes up, no saved game grows by it.
TEST(Commands, nothing_made_up_stays) {
  Player player;
  GameCore& core = player.core;
  core.state = DevStates::mid_game();
  core.grant({{"build_1h", 900}, {"gold_1k", 900}, {"xp_100", 900}, {"diamonds", 900'000}}, {},
             false);
  const std::string camp = WorldMap::nearest(core, {WorldSite::Kind::CAMP}).front()->id;
  const View<> GOOD{
      {"slot", "hq"},     {"timer", "build:hq"},         {"troop", "inf_4"},
      {"hero", "grach"},  {"heroes", List{"grach"}},     {"troops", Dict{{"inf_4", 9}}},
      {"site", camp},     {"tank", Tech::kinds().at(0)}, {"item", "gold_1k"},
      {"mode", "normal"}, {"node", "build_speed"},       {"product", "b_start"},
      {"tech", "unity"},  {"lack", Dict{{"gold", 9}}},   {"id", "hq"}};
  const std::string word = "made up";
  for (const Command& command : GameCommands::list()) {
    if (command.for_developers() || command.name == "rename") continue;
    for (const CommandArgument& changed : command.args()) {
      Dict args;
      for (const CommandArgument& one : command.args())
        args.set(one.name, GOOD.has(one.name) ? GOOD[one.name] : Value(0));
      switch (changed.kind) {
        case Value::Kind::TEXT:
          args.set(changed.name, word);
          break;
        case Value::Kind::LIST:
          args.set(changed.name, List{word, "grach", List{word}});
          break;
        case Value::Kind::DICT:
          args.set(changed.name, Dict{{word, 0}, {"inf_4", 9}, {"gold", 9}, {word + "!", -1}});
          break;
        default:
          args.set(changed.name, 1e18);
      }
      player.run(command.name, args);
      player.wait(1);
      EXPECT_EQ(to_json(core.state).find(word), std::string::npos)
          << command.name << " keeps " << changed.name;
    }
  }
  EXPECT_TRUE(player.run("tip_seen", {{"id", word}}).ok());
  EXPECT_TRUE(player.run("tip_seen").ok());
}

// The first minutes as a player lives them.
TEST(Commands, first_steps) {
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
  EXPECT_EQ(player.core.map("troops").whole("inf_1"), 80);
  EXPECT_TRUE(player.run("quest_claim").ok());
  EXPECT_TRUE(player.run("build", {{"slot", "hq"}}).ok());
  EXPECT_TRUE(player.run("mail_claim_all").ok());
}

}  // namespace
}  // namespace kelbrin
