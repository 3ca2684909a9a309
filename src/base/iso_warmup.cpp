#include "base/iso_warmup.h"

#include "terrain/cube_look.h"

namespace kelbrin {

IsoV2Warmup::~IsoV2Warmup() {
  take();
}

BackgroundTaskRef IsoV2Warmup::start(std::string_view bakes_to) {
  take();
  making_ = Loader::run(
      "generated base",
      [this, look = IsoV2Cubes::chosen_look(), bakes_to](BackgroundTask& task) {
        run(task, look, bakes_to);
      },
      true);
  return making_;
}

// Ways, land and lake need what stands on the ground, but not each other.
void IsoV2Warmup::run(BackgroundTask& task, const LandLook& look, std::string_view bakes_to) {
  const TerrainRef terrain = IsoV2Terrain::generated(look);
  task.set_progress(0.05);
  ready_.scenery = std::make_shared<Scenery>(terrain, bakes_to);
  Scenery& scenery = *ready_.scenery;
  task.set_progress(0.5);
  const BackgroundTaskRef ground =
      Loader::run("ground maps", [&](BackgroundTask&) { scenery.land_maps(); }, true);
  const BackgroundTaskRef ways = Loader::run(
      "ways",
      [&](BackgroundTask&) {
        ready_.traffic = std::make_shared<IsoV2Traffic>(IsoV2Nav(scenery, {}));
      },
      true);
  scenery.lake();
  task.set_progress(0.9);
  ways->join();
  ground->join();
}

IsoV2Warmup::Ready IsoV2Warmup::take() {
  if (making_) std::exchange(making_, nullptr)->join();
  return std::exchange(ready_, {});
}

}  // namespace kelbrin
