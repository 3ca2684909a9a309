// The generated base: a fast pan over all of it, and a frame at rest. Without the software
// rasteriser, which is no part of the game.
#include <algorithm>
#include <cstdlib>
#include <ctime>

#include <benchmark/benchmark.h>

#include "base/iso_warmup.h"
#include "base/iso_world.h"
#include "core/files.h"
#include "core/messages.h"
#include "draw/renderer.h"
#include "draw/texture.h"
#include "engine/app.h"
#include "game/dev_states.h"
#include "kit/services.h"
#include "shell/client.h"
#include "terrain/views/reflect_bake.h"

namespace kelbrin {
namespace {

constexpr int WIDTH = 1440, HEIGHT = 2560;

double thread_time() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}

void pan_generated(benchmark::State& state, double zoom, double speed) {
  set_file_roots(BENCH_ASSETS, "/tmp/kelbrin_world_bench");
  setenv("GALLIUM_NOOP", "1", 1);
  const auto app = App::open({.title = "", .width = WIDTH, .height = HEIGHT, .offscreen = true});
  messages().load_packaged();
  if (!app || !start_kit(app->tree())) return state.SkipWithError("no way to draw");
  Client* client =
      app->tree().root().add<Client>(CommandLine({"--save=/tmp/kelbrin_world_bench/save.json"}));
  client->game.load_state(DevStates::mid_game());
  IsoV2Warmup::start()->join();
  auto* field = app->tree().root().add<IsoWorld>();
  field->restore_state({{"zoom", zoom}});
  for (int i = 0; i < 60 || IsoV2ReflectBake::busy(); ++i) app->frame(1.0 / 60);
  double longest = 0, way = -speed / 60;
  uint32_t calls = 0, recorded = 0;
  for (auto _ : state) {
    const double begin = thread_time(), before = field->camera().position().x;
    field->camera().pan_by({way, way / 8});
    if (field->camera().position().x == before) way = -way;
    app->frame(1.0 / 60);
    longest = std::max(longest, thread_time() - begin);
    calls = std::max(calls, app->screen().renderer().counts().draw_calls);
    recorded += app->tree().counts().recorded;
  }
  state.counters["longest_ms"] = longest * 1000;
  state.counters["draw_calls"] = calls;
  state.counters["recorded"] = recorded;
  state.counters["texture_MB"] = double(Texture::bytes_on_card()) / 1e6;
}
void fast_pan_generated(benchmark::State& state) {
  pan_generated(state, 1, 9000);
}
void fast_pan_generated_far_out(benchmark::State& state) {
  pan_generated(state, 0.6, 9000);
}
BENCHMARK(fast_pan_generated)->Unit(benchmark::kMicrosecond);
BENCHMARK(fast_pan_generated_far_out)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace kelbrin
