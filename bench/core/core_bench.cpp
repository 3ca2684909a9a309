// The core library's speed: JSON beside nlohmann::json in the same run, look-ups, signals, tasks,
// searches.
#include <benchmark/benchmark.h>

#define JSON_NOEXCEPTION 1
#include <nlohmann/json.hpp>

#include "core/grid_search.h"
#include "core/json.h"
#include "core/random.h"
#include "core/signal.h"

namespace kelbrin {
namespace {

// A game state of about 100 KB: sections of short keys, numbers and ids, letters with longer texts.
std::string sample_state() {
  Random random(5);
  Dict state{{"v", 1}, {"clock", 1700000000.25}, {"rng", 1406932606}};
  for (const char* section : {"res", "items", "slots", "troops", "counters", "research"}) {
    Dict rows = state.own_dict(section);
    for (int i = 0; i < 60; ++i)
      rows.set("entry_" + std::to_string(i), std::floor(random.unit() * 1e6));
  }
  List mail = state.own_list("mail");
  for (int i = 0; i < 60; ++i) {
    Dict losses;
    for (int tier = 1; tier <= 10; ++tier)
      losses.set("inf_" + std::to_string(tier), random.below(1000));
    mail.add(
        Dict{{"id", i},
             {"title", "Victory: Raider camp Lv. " + std::to_string(i)},
             {"text",
              "The camp is destroyed. Loot travels home with the squad. Wounded: 12, killed: 3."},
             {"time", 1700000000 + random.unit() * 86400},
             {"read", random.unit() < 0.5},
             {"report",
              Dict{{"own", losses}, {"foe", losses.copy()}, {"rounds", List{1, 2.5, 3, 4.75, 5}}}},
             {"reward", Dict{{"gold", random.below(90000)}, {"steel", random.below(90000)}}}});
  }
  return to_json(state);
}

void read_state(benchmark::State& state) {
  const std::string text = sample_state();
  for (auto _ : state) benchmark::DoNotOptimize(parse_json(text));
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * text.size()));
}
void read_state_nlohmann(benchmark::State& state) {
  const std::string text = sample_state();
  for (auto _ : state)
    benchmark::DoNotOptimize(nlohmann::ordered_json::parse(text, nullptr, false));
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * text.size()));
}
void write_state(benchmark::State& state) {
  const Value value = *parse_json(sample_state());
  for (auto _ : state) benchmark::DoNotOptimize(to_json(value));
}
void write_state_nlohmann(benchmark::State& state) {
  const auto value = nlohmann::ordered_json::parse(sample_state(), nullptr, false);
  for (auto _ : state) benchmark::DoNotOptimize(value.dump());
}
BENCHMARK(read_state);
BENCHMARK(read_state_nlohmann);
BENCHMARK(write_state);
BENCHMARK(write_state_nlohmann);

void look_up_among_30(benchmark::State& state) {
  Dict dict;
  std::vector<std::string> keys;
  for (int i = 0; i < 30; ++i) keys.push_back("section_" + std::to_string(i * 7));
  for (const auto& key : keys) dict.set(key, 1);
  size_t at = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(dict.num(keys[at]));
    at = at + 1 == keys.size() ? 0 : at + 1;
  }
}
BENCHMARK(look_up_among_30);

void signal_with_10_receivers(benchmark::State& state) {
  Owner owners[10];
  Signal<int> signal;
  int sum = 0;
  for (Owner& owner : owners) signal.connect(owner, [&sum](int value) { sum += value; });
  for (auto _ : state) signal.raise(1);
  benchmark::DoNotOptimize(sum);
}
BENCHMARK(signal_with_10_receivers);

struct Pause {
  Waiting& place;
  bool await_ready() const { return false; }
  void await_suspend(std::coroutine_handle<> handle) { place = Waiting(handle); }
  void await_resume() const {}
};
Task<> go_round(Waiting& place) {
  while (true) co_await Pause{place};
}
void resume_a_task(benchmark::State& state) {
  Owner owner;
  Waiting place;
  owner.start(go_round(place));
  for (auto _ : state) {
    Waiting now = std::move(place);
    now.resume();
  }
}
BENCHMARK(resume_a_task);

GridSearch sample_grid() {
  // Walls with one gap each, alternating sides, make the way long and wind it through everything.
  GridSearch grid({0, 0, 160, 160});
  Random random(3);
  for (int i = 0; i < 2500; ++i) {
    const Cell cell{static_cast<int>(random.below(158)) + 1,
                    static_cast<int>(random.below(158)) + 1};
    grid.set_open(cell, false);
  }
  for (int x = 30; x < 130; ++x) grid.set_open({x, 160 - x}, false);
  return grid;
}
void path_corner_to_corner(benchmark::State& state) {
  const GridSearch grid = sample_grid();
  for (auto _ : state) benchmark::DoNotOptimize(grid.path({0, 0}, {159, 159}));
}
BENCHMARK(path_corner_to_corner);
void flood_everything(benchmark::State& state) {
  const GridSearch grid = sample_grid();
  for (auto _ : state) grid.flood({0, 0});
  benchmark::DoNotOptimize(grid.flooded({159, 159}));
}
BENCHMARK(flood_everything);

}  // namespace
}  // namespace kelbrin
