#include "terrain/views/scenery.h"

namespace kelbrin {

Scenery::Scenery(TerrainRef ground, std::string_view bakes_to)
    : terrain(std::move(ground)),
      bakes(*terrain, bakes_to),
      objects(IsoV2Objects::catalog(*terrain)),
      waterline(*terrain) {}

const LandMaps& Scenery::land_maps() {
  if (!land_maps_) land_maps_.emplace(*terrain, bakes);
  return *land_maps_;
}

IsoV2Shore::Lake& Scenery::lake() {
  if (!lake_) lake_.emplace(*this);
  return *lake_;
}

}  // namespace kelbrin
