// What one player costs a server: a rules step, catching up, memory.
#include <fstream>
#include <vector>

#include <benchmark/benchmark.h>

#include "core/clock.h"
#include "core/json.h"
#include "game/catalogue/troops.h"
#include "game/commands.h"
#include "game/dev_states.h"
#include "game/rules/mail_rules.h"

namespace kelbrin {
namespace {

constexpr double DAY = 86400;

GameCore mid_game() {
  GameCore core;
  core.state = DevStates::mid_game();
  GameCommands::tick(core);
  return core;
}

// A state of about 100 KB: most of a long game's record are letters with battle reports.
Dict long_game() {
  GameCore core = mid_game();
  Dict troops;
  for (std::string_view troop : Troops::all_ids()) troops.set(troop, 12345);
  for (size_t i = 0; i < MailRules::MAX_MAIL; ++i) {
    MailRules::send(
        core, "Victory"_t, "The squad is on its way home."_t, {}, "report",
        Edit<BattleReport>{
            {"mine", troops.copy()}, {"enemy", troops.copy()}, {"a_losses", troops.copy()}});
  }
  return core.state.handle();
}

void tick_with_nothing_due(benchmark::State& state) {
  GameCore core = mid_game();
  for (auto _ : state) GameCommands::tick(core);
}
BENCHMARK(tick_with_nothing_due);

void catch_up_thirty_days(benchmark::State& state) {
  const View<SavedGame> start = mid_game().state;
  for (auto _ : state) {
    state.PauseTiming();
    GameCore core;
    core.state = start.deep_copy();
    state.ResumeTiming();
    core.advance(30 * DAY);
    GameCommands::tick(core);
  }
}
BENCHMARK(catch_up_thirty_days);

void refuse_a_command(benchmark::State& state) {
  GameCore core = mid_game();
  const View<> args = {{"slot", "tesla_2"}};
  for (auto _ : state) benchmark::DoNotOptimize(GameCommands::run(core, "build_free", args));
}
BENCHMARK(refuse_a_command);

double memory_in_use() {  // megabytes
  std::ifstream file("/proc/self/statm");
  double total = 0, resident = 0;
  file >> total >> resident;
  return resident * 4096 / 1e6;
}

void load_thousand_players(benchmark::State& state) {
  const std::string text = to_json(long_game());
  for (auto _ : state) {
    const double before = memory_in_use();
    std::vector<GameCore> players(1000);
    for (GameCore& core : players) {
      core.state = parse_json_dict(text).value_or(Dict());
      GameCommands::tick(core);
      // As a server keeps them: only their player reads them.
      for (Value& letter : core.state.own_list("mail")) letter = sealed(letter);
    }
    state.counters["MB"] = memory_in_use() - before;
  }
  state.counters["saved_KB_each"] = static_cast<double>(text.size()) / 1000;
}
BENCHMARK(load_thousand_players)->MinTime(0.001)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kelbrin
