// What a field shows of its ground: all that stands on it, and the pictures that its land, its lake
// and its waterlines are drawn with. A field owns one; another ground, or another look of it, is
// another scenery.
//
// It can be made ahead on any thread. As it holds textures, only the main thread lets go of one.
#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "terrain/bake_cache.h"
#include "terrain/map_objects.h"
#include "terrain/terrain.h"
#include "terrain/views/land_maps.h"
#include "terrain/views/shore.h"
#include "terrain/views/waterline.h"

namespace kelbrin {

class Scenery {
 public:
  explicit Scenery(TerrainRef ground, std::string_view bakes_to = IsoV2BakeCache::LOCAL);
  Scenery(const Scenery&) = delete;

  const TerrainRef terrain;
  const IsoV2BakeCache bakes;
  const std::vector<IsoObject> objects;
  IsoV2Waterline waterline;

  // Only the generated world has these two. They are made at the first question: a warm-up asks
  // ahead, each on one thread.
  const LandMaps& land_maps();
  IsoV2Shore::Lake& lake();

 private:
  std::optional<LandMaps> land_maps_;
  std::optional<IsoV2Shore::Lake> lake_;
};
using SceneryRef = std::shared_ptr<Scenery>;

}  // namespace kelbrin
