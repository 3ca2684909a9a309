// What every page and every field asks of the graphics card, in the real program on an upright
// phone. Time says little here: a layer too many shows in the counters. Of pages also the longest
// frame while they open for the first time.
#include <cstdlib>
#include <filesystem>

#include "app/all_scenes.h"
#include "core/files.h"
#include "game/dev_states.h"
#include "game/rules/world_map.h"
#include "painted.h"
#include "shell/client.h"
#include "shell/game_shell.h"
#include "shell/hud_chrome.h"
#include "shell/program.h"
#include "shell/splash_screen.h"
#include "thread_time.h"

namespace kelbrin {
namespace {

// Started once, for all of them.
struct Playing {
  Playing() {
    constexpr const char* SAVE = "/tmp/kelbrin_painted_bench.json";
    setenv("GALLIUM_NOOP", "1", 1);
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    set_file_roots(BENCH_ASSETS, "/tmp/kelbrin_bench");
    std::filesystem::remove(SAVE);
    set_command_line(CommandLine({"--save=" + std::string(SAVE), "--modules-host="}));
    add_all_scenes();
    if (!program.open({.title = "", .width = 1080, .height = 2340, .offscreen = true})) return;
    game().load_state(DevStates::mid_game());
    SplashScreen* splash = nullptr;
    while (!splash || !splash->ready_to_start()) {
      frames(1);
      splash = scene() ? scene()->as<SplashScreen>() : nullptr;
    }
    splash->enter_game();
    while (!scene()->as<GameShell>()) frames(1);
    while (!shell().pages_loaded()) frames(1);
    frames(SETTLED);
  }
  static Playing& get() {
    static Playing& playing = *new Playing;  // ends with the process
    return playing;
  }
  void frames(int count) {
    while (count-- > 0) program.app().frame(1.0 / 60);
  }
  Element* scene() { return program.app().tree().stage().scene(); }
  GameShell& shell() { return *scene()->as<GameShell>(); }

  static constexpr int SETTLED = 120;  // frames until nothing slides any more
  Program program;
};

void measure(benchmark::State& state, Playing& play) {
  for (auto _ : state) play.frames(1);
  count_painted(state, play.program.app());
}

void field(benchmark::State& state, std::string_view id, double zoom) {
  Playing& play = Playing::get();
  play.shell().switch_field(std::string(id));
  do play.frames(1);
  while (play.shell().switching());
  if (auto* view = dynamic_cast<KeepsView*>(play.shell().field()); view && zoom > 0) {
    view->restore_state({{"zoom", zoom}});
  }
  play.frames(Playing::SETTLED);
  measure(state, play);
  // A second, while nobody touches it.
  state.counters["enough_pictures"] = play.program.app().tree().enough_pictures();
}
BENCHMARK_CAPTURE(field, base, "field.base", 0)->Iterations(10)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(field, base_far, "field.base", 0.5)
    ->Iterations(10)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(field, world, "field.world", 0)->Iterations(10)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(field, world_far, "field.world", 0.1)
    ->Iterations(10)
    ->Unit(benchmark::kMillisecond);

// Once both fields have been seen, a change between them compiles and loads next to nothing.
void change_of_field(benchmark::State& state) {
  Playing& play = Playing::get();
  const auto change = [&play](const char* field) {
    double longest = 0;
    play.shell().switch_field(field);
    for (double began = thread_time(); play.shell().switching();) {
      play.frames(1);
      longest = std::max(longest, thread_time() - std::exchange(began, thread_time()));
    }
    return longest;
  };
  change("field.world"), change("field.base");
  double longest = 0;
  for (auto _ : state) {
    longest = std::max({longest, change("field.world"), change("field.base")});
  }
  state.counters["longest_frame_ms"] = longest * 1000;
  play.frames(Playing::SETTLED);  // the process may end now, but not while pictures load
}
BENCHMARK(change_of_field)->Iterations(3)->Unit(benchmark::kMillisecond);

void page(benchmark::State& state, PageName screen) {
  Playing& play = Playing::get();
  HudChrome& hud = play.shell().hud();
  const WorldSite* camp = WorldMap::nearest(game().core, {WorldSite::Kind::CAMP}).at(0);
  double began = thread_time(), longest = 0;
  hud.open_page(screen, {{"timer", "build:hq"}, {"site", camp->id}});
  if (!hud.is_overlay_open()) return state.SkipWithError("switched off in this build");
  for (int frame = 0; frame < Playing::SETTLED; ++frame) {
    play.frames(1);
    longest = std::max(longest, thread_time() - began);
    began = thread_time();
  }
  measure(state, play);
  state.counters["opening_ms"] = longest * 1000;
  hud.close_overlay();
  while (hud.is_overlay_open()) play.frames(1);
}

const bool REGISTERED = [] {
  for (const HudScreen& screen : HUD_SCREENS) {
    if (screen.scene.empty()) continue;
    benchmark::RegisterBenchmark(std::string(screen.id).c_str(), page, PageName::find(screen.id))
        ->Iterations(10)
        ->Unit(benchmark::kMillisecond);
  }
  return true;
}();

}  // namespace
}  // namespace kelbrin
