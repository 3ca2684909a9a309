// What a frame of the base costs with the developer sheet closed, and open at its largest tab. With
// GALLIUM_NOOP=1 the software renderer is left out.
#include <benchmark/benchmark.h>

#include "base/base_map.h"
#include "core/files.h"
#include "devtools/dev_sheet.h"
#include "engine/app.h"
#include "fields/tune.h"
#include "game/dev_states.h"
#include "kit/services.h"
#include "shell/client.h"

namespace kelbrin {
namespace {

void frame_of_the_base(benchmark::State& state, std::string_view tab) {
  set_file_roots(BENCH_ASSETS, "/tmp/kelbrin_bench");
  IsoV2Tune::enabled = true;
  const auto app = App::open({.title = "bench", .width = 720, .height = 1280, .offscreen = true});
  start_kit(app->tree());
  app->tree().root().add<Client>(CommandLine({"--save=/tmp/kelbrin_bench.json"}));
  game().load_state(DevStates::mid_game());
  app->tree().root().add<IsoV2BaseMap>();
  if (!tab.empty()) {
    DevSheet::toggle();
    DevSheet::open()->select_tab(tab);
  }
  for (int i = 0; i < 120; ++i) app->frame(1.0 / 60);
  for (auto _ : state) app->frame(1.0 / 60);
  state.counters["draw_calls"] = app->screen().renderer().counts().draw_calls;
  state.counters["vertices"] = app->screen().renderer().counts().vertices;
}
BENCHMARK_CAPTURE(frame_of_the_base, closed, "")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(frame_of_the_base, view, "view")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(frame_of_the_base, balance, "balance")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(frame_of_the_base, ui, "ui")->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace kelbrin
