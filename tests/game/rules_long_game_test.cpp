// Bot players share one world for thirty game days, playing through the command table on a fast
// clock.
#include <cctype>
#include <cmath>
#include <cstdio>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include <gtest/gtest.h>

#include "core/clock.h"
#include "core/json.h"
#include "core/messages.h"
#include "core/random.h"
#include "core/text.h"
#include "game/catalogue/bots.h"
#include "game/commands.h"
#include "game/game_core.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/bot_brain.h"
#include "game/rules/research_rules.h"
#include "game/rules/stats.h"
#include "game/rules/war_alerts.h"
#include "game/rules/war_rules.h"
#include "game/rules/world_map.h"

namespace kelbrin {
namespace {

// Lets bots play for days of game time in steps of thirty seconds and then checks that the stored
// records stay sound, can be saved and loaded, can be read in another language and can survive
// damage. SharedWorld owns the players and the dictionaries they have in common; on each step a
// player's clock moves, due events are settled, the bot acts and its news is collected. The tests
// take players out of that world and inspect them, or drive copies of them further by hand.
// Nothing waits for real time, so the cost lies in the number of steps.
constexpr double HOUR = 3600;
constexpr double DAY = 86400;
constexpr double STEP = 30;

// What the game server does for its players: one world for all, one record for each alliance.
class SharedWorld {
 public:
  explicit SharedWorld(int players) {
    // The manual clock stands in for the real one while the players are made, so that new games
    // begin at the same moment on each run. It goes out of use when the constructor ends; from
    // then on time moves through advance.
    ManualClock time(1'800'000'000);
    const ClockInUse in_use(time);
    for (int i = 0; i < players; ++i) {
      auto player = std::make_unique<GameCore>();
      GameCommands::start_new(*player);
      player->shared_world = true;
      player->who = "bot_" + std::to_string(i);
      // All players hold the same dictionaries of claims and world state, so a base claimed by a
      // later player also has to be seen by those made earlier.
      player->claimed = claimed_;
      player->hide_free_bases = true;
      player->state.set("world", world_);
      // Player i lives at site i, so there must be at least as many sites as players. The home is
      // claimed before the bot is set up.
      const WorldSite& home = WorldMap::sites()[i];
      player->home_cell = home.cell;
      claimed_.set(home.id, player->who);
      BotBrain::make(*player, i, i % 2);
      players_.push_back(std::move(player));
    }
  }

  void run(double seconds) {
    // Players take turns within each step, so none is ever more than one step ahead of another in
    // the world they share. A span that is no multiple of the step is rounded up.
    for (double time = 0; time < seconds; time += STEP) {
      for (auto& player : players_) step(*player);
    }
  }

  const std::vector<std::unique_ptr<GameCore>>& players() const { return players_; }
  // What the players were told on the way.
  const std::vector<View<>>& news() const { return news_; }

 private:
  void step(GameCore& player) {
    player.advance(STEP);
    // Due jobs and marches are settled before the bot decides, so that it acts on the present
    // state and not on that of thirty seconds ago.
    GameCommands::tick(player);
    BotBrain::tick(player);
    if (AllianceRules::joined(player)) {
      // Members of one alliance are given the same record, found by its index. This is repeated on
      // each step because the bot may just have joined or changed alliances.
      player.state.set("guild", guilds_.own_dict(std::to_string(AllianceRules::index(player))));
    }
    // No client picks these up here, so without clearing they would grow for the whole thirty
    // days.
    player.dirty.clear();
    player.notices.clear();
    player.rewards.clear();
    for (View<>& item : std::exchange(player.news, {})) news_.push_back(std::move(item));
  }

  Dict world_, claimed_, guilds_;
  std::vector<std::unique_ptr<GameCore>> players_;
  std::vector<View<>> news_;
};

// Every number of the record is finite and, except for the few that may be, not negative.
void expect_sound_numbers(const Value& value, const std::string& path) {
  // Walks down through lists and dictionaries and builds the path on the way, so that a failure
  // names the place in the record. Values of other kinds are passed over.
  if (value.is_number()) {
    EXPECT_TRUE(std::isfinite(value.num())) << path;
    EXPECT_GE(value.num(), 0) << path;
  } else if (value.is_list()) {
    for (const Value& item : value.list()) expect_sound_numbers(item, path + "[]");
  } else if (value.is_dict()) {
    for (auto [key, item] : value.dict()) expect_sound_numbers(item, path + "." + std::string(key));
  }
}

void expect_no_job_past_its_end(GameCore& core) {
  // Jobs due at this very moment are finished first. What remains must end strictly later, so a
  // job that ends exactly now counts as stuck.
  GameCommands::tick(core);
  std::vector<Value> jobs(core.list<Job>("builds").begin(), core.list<Job>("builds").end());
  for (auto [building, job] : core.map<Job>("training")) jobs.push_back(job);
  if (!core.section<Job>("healing").empty()) jobs.push_back(core.section<Job>("healing"));
  if (const View<Job> active = ResearchRules::active(core); !active.empty()) jobs.push_back(active);
  for (const Value& job : jobs) EXPECT_GT(job.dict().num("end"), core.now()) << to_json(job);
}

void report(GameCore& core) {
  const auto total = [&core](const char* key) { return static_cast<int>(core.counter(key)); };
  const int won = total("camp_win") + total("rally_win");
  const int under_way = static_cast<int>(core.list<March>("marches").size());
  std::printf(
      "%-6s HQ %2d, power %7d, quest %2d, %3d builds, %6d trained, %4d battles won, %3d fields "
      "gathered, %3d marches in vain, gold %.3g, steel %.3g, oil %.3g\n",
      core.who.c_str(), static_cast<int>(BaseRules::hq(core)), static_cast<int>(Stats::power(core)),
      static_cast<int>(core.section<QuestRecord>("quests").whole("main")), total("build_done"),
      total("trained"), won, total("gathered"),
      total("marches") - won - total("gathered") - under_way, core.res("gold"), core.res("steel"),
      core.res("oil"));
}

TEST(LongGame, thirty_days_of_bots_in_one_world_leave_sound_states) {
  SharedWorld world(6);
  // Spans follow one another, so the reports come after days 1, 3, 9 and 30. At 2880 steps a day,
  // six players take about half a million steps in all.
  for (int day : {1, 2, 6, 21}) {
    world.run(day * DAY);
    std::printf("after %d more days\n", day);
    for (const auto& player : world.players()) report(*player);
  }

  for (const auto& player : world.players()) {
    expect_sound_numbers(player->state, player->who);
    expect_no_job_past_its_end(*player);
    EXPECT_GE(BaseRules::hq(*player), 10);
    EXPECT_GT(player->counter("camp_win") + player->counter("gathered"), 0);
  }
}

// A saved and loaded game goes on exactly like the one that was never saved.
TEST(LongGame, loaded_game_goes_on_the_same) {
  SharedWorld world(1);
  world.run(3 * DAY);
  GameCore& played = *world.players()[0];
  // Everything outside the state is carried over by the copy; the state alone goes through JSON. A
  // number that lost precision or a key that got lost on the way would let the two games drift
  // apart within the two days that follow.
  GameCore loaded = played;
  loaded.state = *parse_json_dict(to_json(played.state));
  for (GameCore* core : {&played, &loaded}) {
    for (double time = 0; time < 2 * DAY; time += STEP) {
      core->advance(STEP);
      GameCommands::tick(*core);
      BotBrain::tick(*core);
    }
  }
  EXPECT_EQ(to_json(played.state), to_json(loaded.state));
}

// The letters of a text that no Russian wrote, without names.
std::string foreign_words(const std::string& text) {
  static const std::set<std::string, std::less<>> NAMES = [] {
    std::set<std::string, std::less<>> names{"VIP", "General"};
    for (const std::string_view name : Bots::CALLSIGNS) names.emplace(name);
    for (const BotAlliance& alliance : Bots::ALLIANCES) {
      names.emplace(alliance.tag);
      for (const std::string& word : split(alliance.name, ' ')) names.insert(word);
    }
    return names;
  }();
  std::string found, word;
  // The added full stop ends the last word, which would otherwise never be checked.
  for (const char letter : text + ".") {
    // The cast is needed because isalpha is undefined for negative values, and the bytes of
    // Cyrillic letters in UTF-8 can be negative as char. Those bytes do not count as letters here,
    // so Latin words alone are collected.
    if (std::isalpha(static_cast<unsigned char>(letter))) {
      word += letter;
    } else if (std::string whole = std::exchange(word, {});
               whole.size() > 1 && !NAMES.contains(whole)) {
      found += whole + " ";
    }
  }
  return found;
}

// Servers write English. Whoever reads what they have kept reads it in their own language.
TEST(LongGame, letters_and_news_are_read_in_the_readers_language) {
  SharedWorld world(3);
  world.run(2 * DAY);
  for (const auto& player : world.players()) {
    // Provokes messages that quiet play might not produce, and the hour that follows gives them
    // time to arrive.
    WarRules::launch(*player, STEP);
    player->section<Membership>("alliance").set("id", 1);
    AllianceRules::leave(*player, "You were removed from the alliance."_t);
  }
  world.run(HOUR);

  // Russian is switched on after all records were written, so they hold English and must be
  // translated when they are read.
  messages().load_packaged();
  messages().set_language("ru");
  std::set<std::string> kinds;
  const auto check = [&kinds](const View<>& record, const I18n::Fields& fields) {
    // The trip through JSON shows that a record carries all that its translation needs once it has
    // been stored or sent.
    const View<> travelled = *parse_json_dict(to_json(record));
    EXPECT_EQ(foreign_words(I18n::show(travelled, fields)), "") << to_json(record);
    kinds.insert(record.text(fields.key, record.view(fields.text)));
  };
  for (const View<>& item : world.news()) {
    check(item, I18n::TITLE_FIELDS);
    check(item, I18n::NOTE_FIELDS);
  }
  for (const auto& player : world.players()) {
    for (const Value& letter : player->list("mail")) {
      check(letter.dict(), I18n::TITLE_FIELDS);
      check(letter.dict(), I18n::BODY_FIELDS);
    }
  }
  // Guards against passing on a handful of messages: more than twenty different kinds must have
  // been read.
  EXPECT_GT(kinds.size(), 20);
  // The message table is shared by the whole process, so later tests would otherwise meet Russian
  // texts.
  messages().set_language("en");
}

// Replaces one value somewhere inside by something that does not belong there.
void damage(Value& value, Random& random) {
  // At each level the walk goes deeper with a chance of 80 percent; otherwise, or at an empty
  // container or a plain value, the replacement happens right there.
  const bool deeper = random.unit() < 0.8;
  if (value.is_dict() && !value.dict().empty() && deeper) {
    // Works on a copy and assigns it back on the way up, so each container along the path is
    // renewed with the damaged part inside.
    Dict dict = value.dict().copy();
    const std::string key(dict.item(random.below(static_cast<int64_t>(dict.size()))).key);
    damage(dict.slot(key), random);
    value = dict;
    return;
  }
  if (value.is_list() && !value.list().empty() && deeper) {
    List list = value.list().copy();
    damage(list.at(random.below(static_cast<int64_t>(list.size()))), random);
    value = list;
    return;
  }
  const Value odd[] = {Value(), true, -1,     1e300,     -1e300, 0.5,
                       "",      "hq", List(), List{"x"}, Dict(), Dict{{"x", 1}}};
  value = odd[random.below(std::size(odd))];
}

TEST(LongGame, damaged_records_can_be_played) {
  SharedWorld world(1);
  world.run(2 * DAY);
  GameCore& whole = *world.players()[0];
  for (int seed = 0; seed < 200; ++seed) {
    // One seed for each round, so a failure can be repeated by itself.
    Random random(seed);
    GameCore core = whole;
    core.shared_world = seed % 2 == 0;
    // The deep copy keeps the damage of one round away from the record that all 200 rounds start
    // from.
    Value state = whole.state.deep_copy();
    for (int i = 0; i < 12; ++i) damage(state, random);
    core.state = std::move(state).taken_dict();
    for (int i = 0; i < 4; ++i) {
      core.advance(HOUR);
      GameCommands::tick(core);
      BotBrain::play(core);
    }
    // The results are not compared with anything; what counts is that reading a damaged record
    // neither crashes nor throws.
    Stats::power(core);
    WarAlerts::list(core);
  }
}

}  // namespace
}  // namespace kelbrin
