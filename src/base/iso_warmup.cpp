#include "base/iso_warmup.h"

#include "base/nav.h"
#include "terrain/map_objects.h"
#include "terrain/terrain.h"
#include "terrain/views/ground_view.h"
#include "terrain/views/shore.h"

namespace kelbrin::IsoV2Warmup {

namespace {

// Each step needs those before it; what does not runs on other threads meanwhile.
void run(BackgroundTask& task) {
  IsoV2Terrain::height_at({1, 1});  // reads the map and raises the plateaus
  task.set_progress(0.05);
  const BackgroundTaskRef ground =
      Loader::run("ground maps", [](BackgroundTask&) { IsoV2GroundView::warm_maps(); }, true);
  IsoV2Objects::catalog();
  task.set_progress(0.5);
  const BackgroundTaskRef ways =
      Loader::run("ways", [](BackgroundTask&) { IsoV2Nav::shared(); }, true);
  IsoV2Shore::warm();
  task.set_progress(0.9);
  ways->join();
  ground->join();
}

}  // namespace

BackgroundTaskRef start() {
  IsoV2Terrain::use_old_world(true);
  IsoV2Objects::clear();
  return Loader::run("generated base", run, true);
}

}  // namespace kelbrin::IsoV2Warmup
