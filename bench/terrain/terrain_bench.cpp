// Building the generated base world: what is known of its land.
#include <benchmark/benchmark.h>

#include "core/files.h"
#include "terrain/terrain.h"

namespace kelbrin {
namespace {

const bool roots = [] {
  set_file_roots(BENCH_ASSETS, "/tmp/kelbrin_terrain_bench");
  return true;
}();

// Map file, plateaus, cliffs, and everything that is placed.
void land_from_nothing(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(IsoV2Terrain::generated());
}
BENCHMARK(land_from_nothing)->Unit(benchmark::kMillisecond);

// One question for every corner of the map, as the pictures of the ground ask them.
void ask_everywhere(benchmark::State& state, double (*question)(const IsoV2Terrain&, Vec2)) {
  const TerrainRef terrain = IsoV2Terrain::generated();
  for (auto _ : state) {
    double sum = 0;
    for (int y = 0; y <= IsoV2Terrain::SIZE.y; ++y) {
      for (int x = 0; x <= IsoV2Terrain::SIZE.x; ++x) {
        sum += question(*terrain, {double(x), double(y)});
      }
    }
    benchmark::DoNotOptimize(sum);
  }
}
#define ASK(name, answer)                                                               \
  BENCHMARK_CAPTURE(ask_everywhere, name, [](const IsoV2Terrain& terrain, Vec2 point) { \
    return terrain.answer(point);                                                       \
  })->Unit(benchmark::kMillisecond)
ASK(height_at, height_at);
ASK(water_depth, water.water_depth);
ASK(cliff_distance, plateau.distance);
ASK(paved_distance, layout.paved_distance);

}  // namespace
}  // namespace kelbrin
