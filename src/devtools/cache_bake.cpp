#include "devtools/cache_bake.h"

#include "base/iso_warmup.h"
#include "base/iso_world.h"
#include "core/files.h"
#include "core/format.h"
#include "core/json.h"
#include "core/log.h"
#include "core/text.h"
#include "engine/app.h"
#include "terrain/map_data.h"
#include "terrain/views/reflect_bake.h"

namespace kelbrin::CacheBake {

namespace {

constexpr const char* TOPIC = "arena_cache";

Failure empty_folder(const Folder& folder) {
  if (const Failure failure = folder.make_folder("")) return failure;
  for (const std::string& name : folder.list("")) {
    if (const Failure failure = folder.remove(name)) return failure;
  }
  return {};
}

std::string timings(const IsoV2Terrain& terrain) {
  const IsoV2ReflectBake::Times& times = IsoV2ReflectBake::last_ms();
  Dict record{{"shots", int64_t(times.shots)},
              {"mirror", int64_t(times.mirror)},
              {"total", int64_t(times.total())}};
  if (const auto frame = IsoV2ReflectBake::frame(terrain)) {
    record.set("size", List{frame->width, frame->height});
  }
  return to_json(record);
}

// The world stands still: nobody plays it, and buildings are not mirrored.
bool bake_base(App& app) {
  IsoV2Warmup warmup;
  warmup.start(IsoV2BakeCache::SHIPPED);
  auto* world = app.tree().root().add<IsoWorld>(IsoWorld::STILL, warmup.take());
  Scenery& scenery = *world->scenery();
  app.frame(1.0 / 60);
  int waited = 0;
  for (; scenery.lake().baking && waited < WAIT_FRAMES; ++waited) app.frame(1.0 / 60);
  const GridLayer* water = scenery.terrain->map.grid("water");
  const bool has_water = water && !water->mask.empty();
  const bool mirrored = IsoV2ReflectBake::cached(scenery).has_value();
  if (has_water && !mirrored) {
    log_error(TOPIC, fill("base — отражение не построилось за %d кадров", {waited}));
  }
  log_info(TOPIC,
           fill("base — отражение %s (%s)", {mirrored ? "yes" : "no", timings(*scenery.terrain)}));
  world->free();
  app.frame(1.0 / 60);
  return mirrored || !has_water;
}

}  // namespace

int run() {
  // Without a map the cache of an empty one would take the place of the old cache.
  const std::string map = IsoV2MapData::file_path();
  if (const auto text = Folder(".").read(map); !text) {
    log_error(TOPIC, text.failure().about(map).reason());
    return 1;
  }
  const auto app = App::open({.title = "", .width = 1280, .height = 720, .offscreen = true});
  if (!app) {
    log_error(TOPIC, "отражение снимается с кадров — запускать с окном, без --headless");
    return 1;
  }
  const Folder folder = packaged_files().inner(IsoV2BakeCache::SHIPPED);
  if (const Failure failure = empty_folder(folder)) {
    log_error(TOPIC, failure.about(folder.root()).reason());
    return 1;
  }
  const bool well = bake_base(*app);
  const std::vector<std::string> names = folder.list("");
  log_info(TOPIC, fill("запечено %d файлов в %s: %s",
                       {names.size(), IsoV2BakeCache::SHIPPED, join(names, ", ")}));
  return well && !names.empty() ? 0 : 1;
}

}  // namespace kelbrin::CacheBake
