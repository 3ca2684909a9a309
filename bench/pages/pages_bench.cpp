// What every page costs: opening it, filling it again after a change, and a second in which nothing
// happens.
#include <benchmark/benchmark.h>

#include "core/files.h"
#include "engine/scenes.h"
#include "game/dev_states.h"
#include "game/rules/world_map.h"
#include "kit/services.h"
#include "pages/pages.h"
#include "shell/client.h"
#include "shell/hud_screens.h"
#include "shell/page_window.h"

namespace kelbrin {
namespace {

struct Playing {
  Playing() {
    set_file_roots(BENCH_ASSETS, "/tmp/kelbrin_bench");
    tree.view({720, 1560}, 1);
    start_kit(tree);
    tree.root().add<Client>(CommandLine({"--save=/tmp/kelbrin_bench.json", "--modules-host="}));
    game().load_state(DevStates::mid_game());
    window = tree.root().add<PageWindow>()->fill();
  }
  void open(std::string_view screen) {
    // What pages are usually opened with; those that need nothing do not look.
    const WorldSite* camp = WorldMap::nearest(game().core, {WorldSite::Kind::CAMP}).at(0);
    window->open(std::string(screen), {{"timer", "build:hq"}, {"site", camp->id}});
    tree.frame(0);
  }
  Tree tree;
  PageWindow* window;
};

void opened(benchmark::State& state, std::string_view screen) {
  Playing play;
  play.open(screen);  // pictures and texts are known from now on
  for (auto _ : state) play.open(screen);
}
void filled_again(benchmark::State& state, std::string_view screen) {
  Playing play;
  play.open(screen);
  for (auto _ : state) {
    game().changed(std::string(ChangeTopic::ALL));
    play.tree.frame(0);
  }
}
void at_rest(benchmark::State& state, std::string_view screen) {
  Playing play;
  play.open(screen);
  for (int i = 0; i < 60; ++i) play.tree.frame(1.0 / 60);
  for (auto _ : state) {
    for (int i = 0; i < 60; ++i) play.tree.frame(1.0 / 60);
  }
}

const bool REGISTERED = [] {
  add_pages();
  constexpr std::pair<const char*, void (*)(benchmark::State&, std::string_view)> KINDS[] = {
      {"/opened", opened}, {"/filled_again", filled_again}, {"/at_rest", at_rest}};
  for (const HudScreen& screen : HUD_SCREENS) {
    if (!scenes().exists(screen.scene)) continue;
    for (const auto& [name, run] : KINDS) {
      benchmark::RegisterBenchmark((std::string(screen.id) + name).c_str(), run, screen.id)
          ->Unit(benchmark::kMicrosecond);
    }
  }
  return true;
}();

}  // namespace
}  // namespace kelbrin
