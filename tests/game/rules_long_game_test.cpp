// Bot players share one world for thirty game days, playing through the command table on a fast
// clock.
#include <cmath>
#include <cstdio>
#include <map>
#include <memory>
#include <vector>

#include <gtest/gtest.h>

#include "core/clock.h"
#include "core/json.h"
#include "game/commands.h"
#include "game/game_core.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/bot_brain.h"
#include "game/rules/stats.h"
#include "game/rules/world_map.h"

namespace kelbrin {
namespace {

constexpr double DAY = 86400;
constexpr double STEP = 30;

// What the game server does for its players: one world for all, one record for each alliance.
class SharedWorld {
 public:
  explicit SharedWorld(int players) {
    ManualClock time(1'800'000'000);
    Clock* before = replace_clock(&time);
    for (int i = 0; i < players; ++i) {
      auto player = std::make_unique<GameCore>();
      GameCommands::start_new(*player);
      player->shared_world = true;
      player->who = "bot_" + std::to_string(i);
      player->claimed = claimed_;
      player->hide_free_bases = true;
      player->state.set("world", world_);
      const WorldSite& home = WorldMap::sites()[i];
      player->home_cell = home.cell;
      claimed_.set(home.id, player->who);
      BotBrain::make(*player, i, i % 2);
      players_.push_back(std::move(player));
    }
    replace_clock(before);
  }

  void run(double seconds) {
    for (double time = 0; time < seconds; time += STEP) {
      for (auto& player : players_) step(*player);
    }
  }

  const std::vector<std::unique_ptr<GameCore>>& players() const { return players_; }

 private:
  void step(GameCore& player) {
    player.advance(STEP);
    GameCommands::tick(player);
    BotBrain::tick(player);
    if (AllianceRules::joined(player)) {
      player.state.set("guild", guilds_.own_dict(std::to_string(AllianceRules::index(player))));
    }
    player.dirty.clear();
    player.notices.clear();
    player.rewards.clear();
    player.news.clear();
  }

  Dict world_, claimed_, guilds_;
  std::vector<std::unique_ptr<GameCore>> players_;
};

// Every number of the record is finite and, except for the few that may be, not negative.
void expect_sound_numbers(const Value& value, const std::string& path) {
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
  GameCommands::tick(core);
  std::vector<Value> jobs(core.list("builds").begin(), core.list("builds").end());
  for (auto [building, job] : core.section("training")) jobs.push_back(job);
  if (!core.section("healing").empty()) jobs.push_back(core.section("healing"));
  if (Dict active = core.section("research").own_dict("active"); !active.empty())
    jobs.push_back(active);
  for (const Value& job : jobs) EXPECT_GT(job.dict().num("end"), core.now()) << to_json(job);
}

void report(GameCore& core) {
  std::printf(
      "%-7s HQ %2d  power %8d  quest %2d  builds %4d  trained %6d  camps %3d  gathered %4d  "
      "lost %3d  rallies %2d  gold %.0f steel %.0f oil %.0f diamonds %.0f\n",
      core.who.c_str(), int(BaseRules::hq(core)), int(Stats::power(core)),
      int(core.section("quests").whole("main")), int(core.counter("build_done")),
      int(core.counter("trained")), int(core.counter("camp_win")), int(core.counter("gathered")),
      int(core.counter("marches") - core.counter("camp_win") - core.counter("gathered")),
      int(core.counter("rally_win")), core.res("gold"), core.res("steel"), core.res("oil"),
      core.res("diamonds"));
}

TEST(LongGame, ThirtyDaysOfBotsInOneWorldLeaveSoundStates) {
  SharedWorld world(6);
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
TEST(LongGame, LoadedGameGoesOnTheSame) {
  SharedWorld world(1);
  world.run(3 * DAY);
  GameCore& played = *world.players()[0];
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

}  // namespace
}  // namespace kelbrin
