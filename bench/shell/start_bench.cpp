// From the start of the process to the base that can be played.
#include <array>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <string>

#include <benchmark/benchmark.h>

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

}  // namespace
}  // namespace kelbrin
