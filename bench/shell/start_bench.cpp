// From the start of the process to the base that can be played, and opening a page.
#include <array>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <string>

#include <benchmark/benchmark.h>

#include "core/command_line.h"
#include "core/files.h"
#include "shell/game_shell.h"
#include "shell/hud_chrome.h"
#include "shell/program.h"
#include "shell/resource_panel.h"

namespace kelbrin {
namespace {

// The real program, without a display; `driver` goes before its name. It tells when Start is there.
void run_program(benchmark::State& state, const std::string& driver) {
  const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
  const std::string program = (folder / "bin/kelbrin").string();
  if (!std::filesystem::exists(program))
    return state.SkipWithError("build the target kelbrin first");
  const std::string command = "env -u DISPLAY -u WAYLAND_DISPLAY -u SDL_VIDEODRIVER " + driver +
                              " " + program + " --save=/tmp/kelbrin_bench.json 2>&1";
  for (auto _ : state) {
    const auto begin = std::chrono::steady_clock::now();
    std::FILE* output = popen(command.c_str(), "r");
    std::array<char, 512> line;
    while (std::fgets(line.data(), line.size(), output)) {
      if (std::string_view(line.data()).find("ready to play") == std::string_view::npos) continue;
      state.SetIterationTime(
          std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
    }
    pclose(output);
  }
}

void start_to_base(benchmark::State& state) {
  run_program(state, "");
}
// Without the work of the software rasteriser, which stands for the graphics card here.
void start_to_base_without_driver(benchmark::State& state) {
  run_program(state, "GALLIUM_NOOP=1");
}
BENCHMARK(start_to_base)->UseManualTime()->Unit(benchmark::kMillisecond)->Iterations(5);
BENCHMARK(start_to_base_without_driver)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(5);

// From the tap to the complete frame, without drawing it: the resource panel, and an empty page.
void open_panel(benchmark::State& state) {
  const std::string home = "/tmp/kelbrin_bench";
  set_file_roots(BENCH_ASSETS, home);
  set_command_line(CommandLine({"--save=" + home + "/save.json"}));
  Program program;
  if (!program.open({.title = "bench", .offscreen = true})) return state.SkipWithError("no screen");
  Tree& tree = program.app().tree();
  HudChrome& hud = tree.root().add<GameShell>()->hud();
  tree.frame(1);
  for (auto _ : state) {
    if (state.range(0)) {
      hud.resources().open("steel");
    } else {
      hud.open_page("screen.troops");
    }
    tree.frame(1.0 / 60);
    state.PauseTiming();
    hud.resources().close();
    hud.close_overlay();
    tree.frame(1);
    tree.frame(1);
    state.ResumeTiming();
  }
}
BENCHMARK(open_panel)->ArgName("resources")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kelbrin
