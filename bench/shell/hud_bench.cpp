// What the HUD costs beside the game: its second's look at everything, and a change that touches
// all of it.
#include <benchmark/benchmark.h>

#include "core/files.h"
#include "game/dev_states.h"
#include "kit/services.h"
#include "shell/client.h"
#include "shell/hud_chrome.h"

namespace kelbrin {
namespace {

struct Playing {
  Playing() {
    set_file_roots(BENCH_ASSETS, "/tmp/kelbrin_bench");
    tree.view({720, 1560}, 1);
    start_kit(tree);
    tree.root().add<Client>(CommandLine({"--save=/tmp/kelbrin_bench.json"}));
    game().load_state(DevStates::mid_game());
    tree.root().add<HudChrome>()->slide_in();
    for (int i = 0; i < 60; ++i) tree.frame(1.0 / 60);
  }
  Tree tree;
};

void a_second_of_rest(benchmark::State& state) {
  Playing play;
  for (auto _ : state) {
    for (int i = 0; i < 60; ++i) play.tree.frame(1.0 / 60);
  }
}
void everything_changed(benchmark::State& state) {
  Playing play;
  for (auto _ : state) {
    game().changed(std::string(ChangeTopic::ALL));
    play.tree.frame(0);
  }
}
BENCHMARK(a_second_of_rest)->Unit(benchmark::kMicrosecond);
BENCHMARK(everything_changed)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace kelbrin
