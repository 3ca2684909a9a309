// The running game: time, saving, damaged saves, commands offline and online.
#include <gtest/gtest.h>
#include <sys/wait.h>

#include "core/clock.h"
#include "core/files.h"
#include "core/json.h"
#include "core/log.h"
#include "core/side_files.h"
#include "fast_clock.h"
#include "game/commands.h"
#include "game/dev_states.h"
#include "game/game.h"
#include "game/i18n.h"
#include "game/lang.h"
#include "game/remote_settings.h"
#include "game/rules/stats.h"
#include "replaced.h"
#include "wait.h"

// A disk that can be busy until nobody waits for it any more, or for ever.
static std::atomic<bool> disk_busy = false;
extern "C" int fsync(int) {
  for (int i = 0; i < 5000 && disk_busy; ++i) usleep(1000);
  return 0;
}

namespace kelbrin {
namespace {

constexpr double DAY = 86400;

class Service : public testing::Test {
 protected:
  Service() {
    sink = replace_log_sink([](LogLevel, std::string_view) {});
    path = user_files().full_path("save.json");
  }
  ~Service() override { replace_log_sink(sink); }

  // Frames of a tenth of a second.
  void play(Game& game, double seconds) {
    for (int i = 0; i < seconds * 10; ++i) {
      time.advance(0.1);
      game.frame(0.1);
    }
  }
  Dict saved() {
    return parse_json_dict(user_files().read("save.json").value_or("")).value_or(Dict());
  }

  std::string path;
  ManualClock time;
  ClockInUse in_use{time};
  LogSink sink;
};

class Listener : public Owner {
 public:
  explicit Listener(Game& game) {
    game.changed.connect(*this, [this](std::string topic) { heard.push_back(topic); });
    game.notice.connect(*this, [this](std::string text) { heard.push_back("! " + text); });
    game.rewarded.connect(
        *this, [this](const Text& title, const View<>&) { heard.push_back("+ " + title.value()); });
    game.news_posted.connect(
        *this, [this](const View<>& item) { heard.push_back("* " + item.text("title")); });
  }
  std::vector<std::string> heard;
};

TEST_F(Service, news_from_while_it_was_closed_wait_for_somebody) {
  {
    Game game({false, path});
    Dict state = game.core.state.copy();
    state.set("marches", List{Dict{{"id", 1},
                                   {"kind", "field"},
                                   {"site", "?"},
                                   {"phase", "back"},
                                   {"troops", Dict{{"inf_1", 5}}},
                                   {"back", game.now() + 60}}});
    game.load_state(state);
  }
  time.advance(3600);
  Game game({false, path});
  play(game, 1);
  Listener listener(game);
  play(game, 1);
  EXPECT_EQ(std::ranges::count(listener.heard, "* Squad returned"), 1);
}

TEST_F(Service, closed_games_catch_up_for_thirty_days) {
  double clock_before = 0;
  {
    Game game({false, path});
    EXPECT_TRUE(game.act("build", {{"slot", "refinery_1"}}).ok());
    clock_before = game.now();
    game.suspend();
  }
  time.advance(40 * DAY);
  Game game({false, path});
  EXPECT_DOUBLE_EQ(game.now() - clock_before, 30 * DAY);
  EXPECT_EQ(game.core.state["slots"].at_path("refinery_1.level").whole(), 1);
  EXPECT_GT(game.power(), 0);
}

TEST_F(Service, the_clock_follows_real_time) {
  Game game({false, path});
  const double start = game.now();
  game.speed = 10;
  play(game, 1);
  EXPECT_NEAR(game.now() - start, 10, 1e-4);
  game.speed = 1;
  time.advance(-3600);  // somebody set the system clock back
  game.frame(0.1);
  EXPECT_NEAR(game.now() - start, 10, 1e-4);
  time.advance(5);
  game.resume();
  EXPECT_NEAR(game.now() - start, 15, 1e-4);
}

TEST_F(Service, the_device_does_not_tell_a_server_the_time) {
  FastClock device;
  const ClockInUse in_use(device);
  Game game({.online = true, .save_path = path});
  const double start = game.now();
  device.skip(3600);  // somebody set the system clock
  game.frame(0.1);
  EXPECT_NEAR(game.now() - start, 0, 1);
  device.sleep(600);
  game.frame(0.1);
  EXPECT_NEAR(game.now() - start, 600, 1);
  for (const auto [earliest, latest, shown] : {std::tuple{700, 800, 700}, {100, 200, 100}}) {
    game.set_clock_within(start + earliest, start + latest);
    EXPECT_NEAR(game.now() - start, shown, 1);
  }
}

TEST_F(Service, saves_follow_the_last_change) {
  Game game({false, path});
  play(game, 3);  // the new game itself
  game.save();
  ASSERT_FALSE(user_files().remove("save.json"));
  game.act("avatar", {{"index", 2}});
  play(game, 1.5);
  game.act("avatar", {{"index", 3}});
  play(game, 1.8);
  EXPECT_FALSE(user_files().exists("save.json"));
  disk_busy = true;
  play(game, 0.4);
  EXPECT_TRUE(saved().empty()) << "frames wait for the disk";
  disk_busy = false;
  EXPECT_TRUE(wait_until([this] { return !saved().empty(); }, [] { usleep(1000); }));
  EXPECT_EQ(saved()["profile"].at_path("avatar").whole(), 3);
}

// A kill in the middle of a streak costs ten seconds at most.
TEST_F(Service, busy_play_is_saved_meanwhile) {
  Game game({false, path});
  game.save();
  for (int second = 1; second < 35; ++second) {
    game.act("avatar", {{"index", second}});
    play(game, 1);
    EXPECT_TRUE(wait_until([&] { return !game.file.busy(); }, [] { usleep(1000); }));
    EXPECT_GE(saved()["profile"].at_path("avatar").whole(), second - 11);
  }
}

TEST_F(Service, saved_games_come_back_as_they_were) {
  Game game({false, path});
  game.act("build", {{"slot", "refinery_1"}});
  game.act("use_item", {{"item", "chest_common"}});
  play(game, 10);
  game.save();
  EXPECT_EQ(saved(), game.core.state);
  Game loaded({false, path});
  EXPECT_EQ(to_json(loaded.core.state), to_json(game.core.state));
}

TEST_F(Service, unreadable_saves_are_kept_aside) {
  int count = 0;
  for (const char* text :
       {"{\"v\": 1, \"res\": {", "[1, 2]", "{\"v\": 2, \"clock\": 5}", "{}", ""}) {
    ASSERT_FALSE(user_files().write("save.json", text));
    Game game({false, path});
    EXPECT_EQ(game.core.res("gold"), 3000) << text;
    const std::string aside = ++count == 1 ? ".bad" : ".bad" + std::to_string(count);
    EXPECT_EQ(user_files().read("save.json" + aside).value_or("none"), text);
    EXPECT_EQ(game.file.trouble().aside, path + aside);
    EXPECT_EQ(game.file.trouble().newer, count == 3);
    game.save();
    EXPECT_EQ(saved().whole("v"), 1);
  }
}

// Folders and devices stay what they are, and so do links.
TEST_F(Service, only_files_are_moved_and_replaced) {
  ASSERT_FALSE(user_files().write("folder/inside", "mine"));
  for (const std::string& place : {user_files().full_path("folder"), std::string("/dev/null")}) {
    Game game({false, place});
    game.save();
    EXPECT_EQ(game.file.trouble().unsaved.reason(), place + ": not a file");
    EXPECT_EQ(game.file.trouble().aside, "");
    if (place == "/dev/null") continue;
    EXPECT_EQ(user_files().read("folder/inside").value_or(""), "mine");
    ASSERT_FALSE(user_files().remove_tree("folder"));
    game.save();
    EXPECT_FALSE(game.file.trouble().unsaved);
  }

  const std::string link = user_files().full_path("link.json");
  ASSERT_EQ(symlink("save.json", link.c_str()), 0);
  ASSERT_FALSE(user_files().write("save.json", "broken"));
  Game game({false, link});
  game.save();
  EXPECT_EQ(user_files().read("save.json.bad").value_or(""), "broken");
  EXPECT_EQ(saved().whole("v"), 1);
  char target[32] = {};
  EXPECT_GT(readlink(link.c_str(), target, sizeof(target) - 1), 0);
  EXPECT_STREQ(target, "save.json");
}

TEST_F(Service, a_game_is_open_in_one_program) {
  int ready[2], over[2];
  ASSERT_TRUE(pipe(ready) == 0 && pipe(over) == 0);
  char sign = 0;
  const pid_t other = fork();
  if (other == 0) {
    close(over[1]);
    const SaveFile file(path);
    const bool told = write(ready[1], &sign, 1) == 1 && read(over[0], &sign, 1) == 0;
    _exit(told ? 0 : 1);
  }
  ASSERT_EQ(read(ready[0], &sign, 1), 1);
  {
    Game game({false, path});
    EXPECT_TRUE(game.file.trouble().open_elsewhere);
    game.save();
    EXPECT_FALSE(user_files().exists("save.json"));
  }
  close(over[1]);
  int state = 1;
  waitpid(other, &state, 0);
  EXPECT_EQ(state, 0);
  EXPECT_FALSE(Game({false, path}).file.trouble().open_elsewhere);
}

// Calls with the path of every value of a record, containers included.
void for_each_path(const Value& value, const std::string& path,
                   const std::function<void(const std::string&)>& call) {
  if (!path.empty()) call(path);
  if (value.is_dict()) {
    for (auto [key, inner] : value.dict()) {
      for_each_path(inner, path.empty() ? std::string(key) : path + "." + std::string(key), call);
    }
  } else if (value.is_list()) {
    for (size_t i = 0; i < value.list().size(); ++i) {
      for_each_path(value.list()[static_cast<int64_t>(i)], path + "." + std::to_string(i), call);
    }
  }
}

// A save that parses but holds anything anywhere must neither end the program nor the game.
TEST_F(Service, saves_full_of_wrong_values_can_be_played) {
  GameCore rich;
  rich.state = DevStates::mid_game();
  rich.grant({{"hero:sokol", 1}, {"boost_prod", 2}, {"shield_8h", 1}}, {}, false);
  const std::pair<const char*, View<>> COMMANDS[] = {
      {"train", {{"troop", "inf_3"}}},
      {"use_item", {{"item", "boost_prod"}}},
      {"march", {{"site", "s1"}, {"troops", Dict{{"inf_4", 500}}}, {"heroes", List{"orudin"}}}},
      {"march", {{"site", "s2"}, {"troops", Dict{{"tank_4", 100}}}}},
      {"collect_all", {}},
      {"build", {{"slot", "refinery_1"}}},
      {"research", {{"node", "build_speed"}}},
      {"alliance_help_request", {{"timer", "build:hq"}}},
      {"alliance_donate", {{"tech", "unity"}}},
      {"conquest_fight", {}},
      {"merchant_buy", {{"index", 0}}},
      {"login_claim", {}},
      {"quest_claim", {}},
      {"mail_claim_all", {}}};
  for (const auto& [name, args] : COMMANDS) GameCommands::run(rich, name, args);
  rich.advance(1000);
  GameCommands::tick(rich);

  const Value WRONG[] = {
      Value(), true, -5, 1e300, -1e300, "text", List{1, "a", Dict{}}, Dict{{"x", List{}}}};
  for_each_path(rich.state, "", [&](const std::string& place) {
    for (const Value& wrong : WRONG) {
      SCOPED_TRACE(place + " = " + to_json(wrong));
      GameCore core;
      core.state = replaced(rich.state.deep_copy(), place, wrong.deep_copy()).taken_dict();
      for (int step = 0; step < 3; ++step) {
        GameCommands::tick(core);
        core.advance(4000);
      }
      for (const auto& [name, args] : COMMANDS) GameCommands::run(core, name, args);
      Stats::power(core);
    }
  });
}

TEST_F(Service, games_without_a_clock_go_on) {
  for (const char* clock : {"0", "null", "1e300", "\"noon\""}) {
    ASSERT_FALSE(user_files().write("save.json", "{\"v\":1,\"clock\":" + std::string(clock) + "}"));
    Game game({false, path});
    EXPECT_EQ(game.now(), time.unix_time()) << clock;
  }
}

TEST_F(Service, failed_saves_are_told_and_tried_again) {
  std::vector<std::string> lines;
  LogSink sink =
      replace_log_sink([&lines](LogLevel, std::string_view line) { lines.emplace_back(line); });
  ASSERT_FALSE(user_files().write("file", "x"));
  Game game({false, user_files().full_path("file/save.json")});
  game.save();
  ASSERT_EQ(lines.size(), 1u);
  EXPECT_NE(lines[0].find("failed to save the game: "), std::string::npos);
  EXPECT_TRUE(game.file.trouble().unsaved);
  ASSERT_FALSE(user_files().remove("file"));
  EXPECT_TRUE(wait_until([&] { return !game.file.trouble().unsaved; }, [&] { play(game, 1); }));
  EXPECT_TRUE(user_files().exists("file/save.json"));
}

TEST_F(Service, commands_are_heard_before_they_return) {
  Game game({false, path});
  Listener listener(game);
  EXPECT_FALSE(game.act("build", {{"slot", "hq"}}).ok());
  EXPECT_EQ(listener.heard, std::vector<std::string>{"! Requires: Ore Plant Lv. 1"});
  listener.heard.clear();
  EXPECT_FALSE(game.act("build", {{"slot", "hq"}, {"quiet", true}}).ok());
  EXPECT_TRUE(listener.heard.empty());
  EXPECT_TRUE(game.act("mail_claim_all").ok());
  ASSERT_FALSE(listener.heard.empty());
  EXPECT_EQ(listener.heard.back(), "+ Mail attachments");
}

class FakeLink : public GameLink {
 public:
  bool connected() const override { return up; }
  std::string my_id() const override { return "p7"; }
  Task<CommandResult> request(CommandName command, View<CommandArgs>) override {
    sent.emplace_back(command);
    Answer<CommandResult> own = answer;
    co_return co_await own;
  }
  bool up = true;
  std::vector<std::string> sent;
  Answer<CommandResult> answer;
};

Task<void> ask(Game& game, std::vector<bool>& answers) {
  const CommandResult result = co_await game.request("train", {{"troop", "inf_1"}});
  answers.push_back(result.ok());
}

TEST_F(Service, online_commands_go_to_the_server) {
  FakeLink link;
  Game game({true, path}, &link);
  Listener listener(game);
  Dict build{{"slot", "refinery_1"}, {"quiet", true}};
  const CommandResult sent = game.act("build", build);
  EXPECT_EQ(sent.record(), (Dict{{"ok", true}, {"pending", true}}));
  EXPECT_TRUE(game.core.list<Job>("builds").empty());

  // Until the answer is there, the same command again is the same deed.
  game.act("build", build);
  build.set("slot", "refinery_2");
  game.act("build", build);
  std::vector<bool> answers;
  Owner page;
  for (int i = 0; i < 2; ++i) page.start(ask(game, answers));
  EXPECT_TRUE(answers.empty());
  link.answer.give(I18n::err("Build first: %s"_t, {MessageArg::building("barracks")}));
  EXPECT_EQ(answers, (std::vector<bool>{false, false}));
  EXPECT_EQ(link.sent, (std::vector<std::string>{"build", "build", "train"}));
  EXPECT_EQ(listener.heard, std::vector<std::string>{"! Build first: Barracks"});

  link.up = false;
  listener.heard.clear();
  EXPECT_EQ(game.act("heal").error(), "Connection lost: you can only look around for now");
  EXPECT_FALSE(game.act("heal", {{"quiet", true}}).ok());
  EXPECT_EQ(listener.heard.size(), 1u);
}

TEST_F(Service, a_choice_that_is_changed_back_waits_for_its_own_answer) {
  FakeLink link;
  Game game({true, path}, &link);
  std::vector<Answer<CommandResult>> answers;
  for (const char* tank : {"heavy", "laser", "heavy"}) {
    link.answer = Answer<CommandResult>();
    answers.push_back(link.answer);
    game.act("arena_tank", {{"tank", tank}});
  }
  for (const auto& answer : answers) {
    EXPECT_EQ(game.asked("arena_tank").view("tank"), "heavy");
    answer.give(CommandResult::done());
  }
  EXPECT_TRUE(game.asked("arena_tank").empty());
}

TEST_F(Service, server_states_replace_the_game) {
  FakeLink link;
  Game game({true, path}, &link);
  Listener listener(game);
  game.apply_server(
      {.state = {{"v", 1.0}, {"clock", 1000.0}, {"res", Dict{{"gold", 5.0}}}},
       .topics = {"res", "strange"},
       .notices = {"first", "second"},
       .rewards = List{Dict{{"title", "Gift"}, {"items", Dict{{"gold", 1}}}}},
       .news = List{Dict{{"kind", "info"}, {"title", "News"}, {"text", ""}}},
       .notice_keys = {I18n::note("Trained: %s × %d"_t, {MessageArg::troop("inf_1"), 5.0})}});
  EXPECT_EQ(listener.heard, (std::vector<std::string>{"res", "strange", "! Trained: Recruit × 5",
                                                      "! second", "+ Gift", "* News"}));
  EXPECT_TRUE(game.core.shared_world);
  EXPECT_EQ(game.core.who, "p7");
  play(game, 2);
  EXPECT_NEAR(game.now(), 1002, 1e-4);
}

TEST_F(Service, the_language_is_kept) {
  {
    Lang lang;
    EXPECT_EQ(lang.locale(), "en");
    Owner page;
    std::vector<std::string> heard;
    lang.changed.connect(page, [&heard](std::string id) { heard.push_back(id); });
    lang.set_locale("de");
    lang.set_locale("ru");
    lang.set_locale("ru");
    EXPECT_EQ(heard, std::vector<std::string>{"ru"});
  }
  SideFiles::finish();
  Lang again;
  EXPECT_EQ(again.locale(), "ru");
  again.set_locale("en");
}

TEST_F(Service, pushed_settings_survive_a_restart) {
  RemoteSettings settings;
  settings.store(Dict{{"intro", true}, {"alarm_glow", 1}});
  settings.store("nonsense");
  SideFiles::finish();
  RemoteSettings next;
  EXPECT_TRUE(next.get_bool("intro", false));
  EXPECT_EQ(next.get_float("alarm_glow", 0.85), 1);
  EXPECT_EQ(next.get_float("intro", 0.5), 0.5);
  ASSERT_FALSE(user_files().write("remote_settings.json", "{\"intro\":"));
  RemoteSettings broken;
  EXPECT_TRUE(broken.get_bool("intro", true));
  ASSERT_FALSE(user_files().write("remote_settings.json", "{\"intro\":false}"));
  EXPECT_FALSE(broken.get_bool("intro", true));  // read again
}

TEST_F(Service, the_save_path_can_be_chosen) {
  EXPECT_EQ(GameSetup::from(CommandLine({"--save=/a", "--save=/b"}), false).save_path, "/b");
  EXPECT_EQ(GameSetup::from(CommandLine(), true).save_path,
            user_files().full_path("kelbrin_online.json"));
}

}  // namespace
}  // namespace kelbrin
