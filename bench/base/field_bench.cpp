// The panning base under its HUD: what a frame costs the processor, tiles that arrive included, and
// what all textures take; opening a page and the resource panel over it. Without the software
// rasteriser, which is no part of the game.
#include <algorithm>
#include <cstdlib>

#include <benchmark/benchmark.h>

#include "base/base_map.h"
#include "base/harvester.h"
#include "base/iso_warmup.h"
#include "base/iso_world.h"
#include "core/files.h"
#include "core/projection.h"
#include "draw/texture.h"
#include "engine/app.h"
#include "engine/loader.h"
#include "engine/scenes.h"
#include "game/catalogue/buildings.h"
#include "game/dev_states.h"
#include "shell/client.h"
#include "shell/game_shell.h"
#include "shell/hud_chrome.h"
#include "shell/program.h"
#include "shell/resource_panel.h"
#include "shell/splash_screen.h"
#include "terrain/bake_cache.h"
#include "terrain/cell_map.h"
#include "terrain/map_data.h"
#include "terrain/terrain.h"
#include "terrain/views/scenery.h"
#include "thread_time.h"

namespace kelbrin {
namespace {

constexpr int WIDTH = 1440, HEIGHT = 2560;

// The whole game on a phone held upright, behind Start.
App& app() {
  static Program& program = *new Program;  // the system takes it back
  static const bool opened = [] {
    set_file_roots(BENCH_ASSETS, "/tmp");
    setenv("GALLIUM_NOOP", "1", 1);
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    set_command_line(CommandLine({"--save=/tmp/kelbrin_bench.json"}));
    add_base_scenes();
    if (!program.open({.title = "", .width = WIDTH, .height = HEIGHT, .offscreen = true})) abort();
    game().load_state(DevStates::mid_game());
    Stage& stage = program.app().tree().stage();
    SplashScreen* splash = nullptr;
    while (!splash || !splash->ready_to_start()) {
      program.app().frame(1.0 / 60);
      splash = stage.scene() ? stage.scene()->as<SplashScreen>() : nullptr;
    }
    splash->enter_game();
    return true;
  }();
  (void)opened;
  return program.app();
}

// The base in the game, painted or generated.
BaseField& base_field(bool painted) {
  App& app = kelbrin::app();
  auto* shell = app.tree().stage().scene()->as<GameShell>();
  if (GameShell::base_v3 != painted) {
    GameShell::base_v3 = painted;
    shell->reopen_field();
    const auto baking = [&] {
      return !painted && shell->field()->as<BaseField>()->scenery()->lake().baking;
    };
    while (shell->switching() || baking()) app.frame(0.1);
  }
  return *shell->field()->as<BaseField>();
}

// Sweeps over the whole field, there and back, that many view units a second.
void panning(benchmark::State& state, double zoom, double speed, bool painted = true) {
  BaseField* field = &base_field(painted);
  App& app = kelbrin::app();
  field->restore_state({{"zoom", zoom}});
  for (int i = 0; i < 300; ++i) app.frame(1.0 / 60);
  double longest = 0, way = -speed / 60;
  size_t most_bytes = 0;
  for (auto _ : state) {
    const double begin = thread_time();
    const double before = field->camera().position().x;
    field->camera().pan_by({way, way / 8});
    if (field->camera().position().x == before) way = -way;
    app.frame(1.0 / 60);
    longest = std::max(longest, thread_time() - begin);
    most_bytes = std::max(most_bytes, Texture::bytes_on_card());
  }
  constexpr size_t SCREEN = size_t(WIDTH) * HEIGHT * 4;  // a window has it from the system
  state.counters["longest_ms"] = longest * 1000;
  state.counters["texture_MB"] = double(most_bytes - SCREEN) / 1e6;
  base_field(true);
}

void panning_base(benchmark::State& state) {
  panning(state, 1, 600);
}
void fast_pan(benchmark::State& state) {
  panning(state, 1, 9000);
}
void fast_pan_far_out(benchmark::State& state) {
  panning(state, 0.6, 9000);
}
void fast_pan_generated(benchmark::State& state) {
  panning(state, 1, 9000, false);
}
void fast_pan_generated_far_out(benchmark::State& state) {
  panning(state, 0.6, 9000, false);
}
BENCHMARK(panning_base)->Unit(benchmark::kMicrosecond);
BENCHMARK(fast_pan)->Unit(benchmark::kMicrosecond);
BENCHMARK(fast_pan_far_out)->Unit(benchmark::kMicrosecond);
BENCHMARK(fast_pan_generated)->Unit(benchmark::kMicrosecond);
BENCHMARK(fast_pan_generated_far_out)->Unit(benchmark::kMicrosecond);

// Everything built, everything in view, four trucks and the driving tank.
void full_base(benchmark::State& state) {
  App& app = kelbrin::app();
  Dict built = DevStates::mid_game();
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    built.own_dict("slots").set(slot.id, Dict{{"level", 25}, {"since", 0}});
  }
  game().load_state(built);
  auto* field = app.tree().stage().scene()->as<GameShell>()->field()->as<IsoV2BaseMap>();
  field->restore_state({{"zoom", 0.5}});
  std::vector<Element*> trucks;
  const auto traffic =
      std::make_shared<IsoV2Traffic>(IsoV2Nav(*field->scenery(), field->built_slots()));
  for (const char* home : {"steel_1", "hospital", "power"}) {
    trucks.push_back(
        field->child("Objects")->add<BaseHarvester>(traffic, home, int(trucks.size()) + 1));
  }
  for (int i = 0; i < 300; ++i) app.frame(1.0 / 60);
  for (auto _ : state) {
    if (!field->units()->driver().moving()) {
      state.PauseTiming();
      static bool there = false;
      field->units()->order((there = !there) ? Vec2{20, 50} : Vec2{60, 32});
      state.ResumeTiming();
    }
    app.frame(1.0 / 60);
  }
  for (Element* truck : trucks) truck->free();
  app.frame(1.0 / 60);
}
BENCHMARK(full_base)->Unit(benchmark::kMicrosecond);

// A tap that misses everything asks every building.
void find_tap(benchmark::State& state) {
  App& app = kelbrin::app();
  auto* field = app.tree().stage().scene()->as<GameShell>()->field()->as<IsoV2BaseMap>();
  auto* base = field->child<BaseView>("BaseView");
  const Vec2 beside = IsoV2Math::project({38, 37});  // before the headquarters
  for (auto _ : state) {
    if (base->tap(beside)) state.SkipWithError("something was hit");
  }
}
BENCHMARK(find_tap)->Unit(benchmark::kMicrosecond);

// From the tap to the complete frame.
void open_page(benchmark::State& state) {
  App& app = kelbrin::app();
  HudChrome& hud = app.tree().stage().scene()->as<GameShell>()->hud();
  bool other = false;
  for (auto _ : state) {
    hud.open_page((other = !other) ? PageName("screen.troops") : PageName("screen.alliance"));
    app.frame(1.0 / 60);
    state.PauseTiming();
    hud.close_overlay();
    while (hud.is_overlay_open()) app.frame(0.1);
    state.ResumeTiming();
  }
}
void open_resources(benchmark::State& state) {
  App& app = kelbrin::app();
  ResourcePanel& panel = app.tree().stage().scene()->as<GameShell>()->hud().resources();
  for (auto _ : state) {
    panel.open("steel");
    app.frame(1.0 / 60);
    state.PauseTiming();
    panel.close();
    app.frame(1.0 / 60);
    state.ResumeTiming();
  }
}
BENCHMARK(open_page)->Unit(benchmark::kMicrosecond);
BENCHMARK(open_resources)->Unit(benchmark::kMicrosecond);

// Behind the closed clouds; the pictures have been loaded while they closed, as the game does it.
void open_base(benchmark::State& state) {
  App& app = kelbrin::app();
  scenes().add("bench/nothing", {[] { return std::make_unique<Element>(); }});
  app.tree().stage().change("bench/nothing");
  app.frame(1.0 / 60);
  for (auto _ : state) {
    state.PauseTiming();
    const LoadingRef pictures = Loader::load(IsoV2BaseMap::resources());
    while (!pictures->done()) app.frame(1.0 / 60);
    state.ResumeTiming();
    Element* field = app.tree().root().add(std::make_unique<IsoV2BaseMap>());
    app.frame(1.0 / 60);
    state.PauseTiming();
    field->free();
    app.frame(1.0 / 60);
    state.ResumeTiming();
  }
}
BENCHMARK(open_base)->Unit(benchmark::kMillisecond)->UseRealTime();

void load_cell_map(benchmark::State& state) {
  set_file_roots(BENCH_ASSETS, "/tmp");
  for (auto _ : state) {
    IsoV2CellMap map;
    benchmark::DoNotOptimize(map.load_dir(IsoV2CellMap::DIR));
  }
}
BENCHMARK(load_cell_map)->Unit(benchmark::kMillisecond);

// The generated base, from the start of its warm-up to its first frame: with nothing kept from
// earlier, and with everything.
void generated_base(benchmark::State& state, bool kept) {
  App& app = kelbrin::app();
  const auto build = [&app] {
    IsoV2Warmup warmup;
    warmup.start();
    auto* world = app.tree().root().add<IsoWorld>(IsoWorld::PLAYED, warmup.take());
    app.frame(1.0 / 60);
    return world;
  };
  const auto remove = [&app](IsoWorld* world) {
    while (world->scenery()->lake().baking) app.frame(1.0 / 60);
    world->free();
    app.frame(1.0 / 60);
  };
  if (kept) remove(build());
  for (auto _ : state) {
    state.PauseTiming();
    if (!kept) (void)user_files().remove_tree(IsoV2BakeCache::LOCAL);
    state.ResumeTiming();
    IsoWorld* world = build();
    state.PauseTiming();
    remove(world);
    state.ResumeTiming();
  }
}
BENCHMARK_CAPTURE(generated_base, from_nothing, false)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();
BENCHMARK_CAPTURE(generated_base, from_the_cache, true)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

}  // namespace
}  // namespace kelbrin
