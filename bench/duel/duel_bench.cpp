// One step of a duel, a bot's thoughts, a snapshot there and back, and a whole server full of bots.
#include <benchmark/benchmark.h>

#include "core/clock.h"
#include "core/files.h"
#include "core/json.h"
#include "core/log.h"
#include "duel/duel_balance.h"
#include "duel/duel_host.h"
#include "duel/duel_snapshot.h"

namespace kelbrin {
namespace {

constexpr double STEP = 0.05;

DuelSim fight(const char* first, const char* second) {
  static const bool ready = [] {
    set_file_roots(BENCH_ASSETS, "/tmp/kelbrin-bench");
    replace_log_sink([](LogLevel, std::string_view) {});
    return true;
  }();
  benchmark::DoNotOptimize(ready);
  DuelSim sim(DuelMap::named("isles"), DuelBalance::tables(), {first, second}, 1);
  sim.tanks[0].pos = {8, 24};
  sim.tanks[1].pos = {8, 30};
  return sim;
}

// Keeps a fight going: nobody dies, both drive around and shoot.
void step_forever(benchmark::State& state, const char* first, const char* second,
                  bool ground_burns) {
  DuelSim sim = fight(first, second);
  int n = 0;
  for (auto _ : state) {
    for (DuelTankState& tank : sim.tanks) tank.hp = 1000;
    if (ground_burns && n % 40 == 0) sim.burn.paint({4, 10}, {18, 54}, 20, 0, 3, n / 40 % 2, 1e9);
    const double turn = n / 50 % 3 - 1;
    const auto input = [&](int side) {
      return DuelInput::keys(turn, n / 30 % 4 ? 1 : -1,
                             sim.tanks[1 - side].pos - sim.tanks[side].pos, true);
    };
    sim.step(STEP, {input(0), input(1)});
    ++n;
  }
}
void step_shells(benchmark::State& state) {
  step_forever(state, "heavy", "heavy", false);
}
void step_flames(benchmark::State& state) {
  step_forever(state, "flame", "acid", true);
}

void bot_thinks(benchmark::State& state) {
  DuelSim sim = fight("heavy", "laser");
  DuelBot a(sim.tables(), -1, 1), b(sim.tables(), -1, 2);
  for (auto _ : state) {
    const DuelInput first = a.think(sim, 0, STEP);
    state.PauseTiming();
    for (DuelTankState& tank : sim.tanks) tank.hp = 100;
    sim.step(STEP, {first, b.think(sim, 1, STEP)});
    state.ResumeTiming();
  }
}

void snapshot_there_and_back(benchmark::State& state) {
  DuelSim sim = fight("heavy", "flame");
  for (int i = 0; i < 200; ++i) {
    for (DuelTankState& tank : sim.tanks) tank.hp = 100;
    sim.step(STEP, {DuelInput::keys(0, 0, {0, 1}, true), DuelInput::keys(0, 0, {0, -1}, true)});
  }
  for (auto _ : state) {
    const std::string text = to_json(sim.snapshot());
    benchmark::DoNotOptimize(DuelSnapshot::read(*parse_json_dict(text), sim.tables()));
  }
  state.counters["bytes"] = static_cast<double>(to_json(sim.snapshot()).size());
}

// Share of one core that 500 matches of bots take at 20 steps a second, messages written as texts.
void host_with_500_matches(benchmark::State& state) {
  fight("heavy", "heavy");
  ManualClock time;
  const ClockInUse in_use(time);
  size_t bytes = 0;
  DuelHost host({.send =
                     [&](const std::string&, const View<>& message) {
                       bytes += to_json(message).size();
                       return true;
                     },
                 .name_of = [](const std::string& id) { return id; }});
  int started = 0;
  const auto fill_up = [&] {
    for (size_t running = host.matches().size(); running < 500; ++running) {
      started += 2;
      host.start("bot_" + std::to_string(started), "bot_" + std::to_string(started + 1));
    }
  };
  fill_up();
  for (int i = 0; i < 200; ++i) {  // past the countdown, into the fight
    time.advance(STEP);
    host.process(STEP);
  }
  for (auto _ : state) {
    time.advance(STEP);
    host.process(STEP);
    fill_up();
  }
  state.counters["core share"] =
      benchmark::Counter(static_cast<double>(state.iterations()) * STEP,
                         benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

BENCHMARK(step_shells);
BENCHMARK(step_flames);
BENCHMARK(bot_thinks);
BENCHMARK(snapshot_there_and_back);
BENCHMARK(host_with_500_matches)->Unit(benchmark::kMillisecond)->Iterations(400);

}  // namespace
}  // namespace kelbrin
