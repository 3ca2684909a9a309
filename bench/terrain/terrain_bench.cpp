// Building the generated base world: what is known of its land, and its pictures, from nothing and
// from what was kept.
#include <benchmark/benchmark.h>

#include "core/files.h"
#include "terrain/cubes.h"
#include "terrain/grid_plateau.h"
#include "terrain/grid_water.h"
#include "terrain/layout.h"
#include "terrain/map_data.h"
#include "terrain/placement.h"
#include "terrain/terrain.h"

namespace kelbrin {
namespace {

const bool roots = [] {
  set_file_roots(BENCH_ASSETS, "/tmp/kelbrin_terrain_bench");
  return true;
}();

// Map file, plateaus, cliffs, and everything that is placed.
void land_from_nothing(benchmark::State& state) {
  for (auto _ : state) {
    IsoV2MapData::refresh();
    benchmark::DoNotOptimize(IsoV2Cubes::closed_cells());
    benchmark::DoNotOptimize(IsoV2Layout::trees());
    benchmark::DoNotOptimize(IsoV2Layout::shore_props());
  }
}
BENCHMARK(land_from_nothing)->Unit(benchmark::kMillisecond);

// One question for every corner of the map, as the pictures of the ground ask them.
template <double (*question)(Vec2)>
void ask_everywhere(benchmark::State& state) {
  for (auto _ : state) {
    double sum = 0;
    for (int y = 0; y <= IsoV2Terrain::SIZE.y; ++y) {
      for (int x = 0; x <= IsoV2Terrain::SIZE.x; ++x) sum += question({double(x), double(y)});
    }
    benchmark::DoNotOptimize(sum);
  }
}
BENCHMARK(ask_everywhere<IsoV2Terrain::height_at>)->Unit(benchmark::kMillisecond);
BENCHMARK(ask_everywhere<IsoV2GridWater::water_depth>)->Unit(benchmark::kMillisecond);
BENCHMARK(ask_everywhere<IsoV2GridPlateau::distance>)->Unit(benchmark::kMillisecond);
BENCHMARK(ask_everywhere<IsoV2Layout::paved_distance>)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace kelbrin
