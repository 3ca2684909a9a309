#include "world/baked_pictures.h"

#include "game/rules/world_map.h"
#include "world/relief_land.h"
#include "world/world_terrain.h"

namespace kelbrin {

Pixels baked_picture(std::string_view name, const std::function<Pixels()>& make) {
  const std::string_view png = WorldMap::baked_picture(name);
  auto known = Pixels::decode({reinterpret_cast<const uint8_t*>(png.data()), png.size()});
  return known ? *std::move(known) : make();
}

Edit<WorldBake> bake_world() {
  Edit<WorldBake> record = WorldMap::bake_fresh();
  Dict pictures;
  const auto add = [&pictures](std::string_view name, const Pixels& picture) {
    const std::vector<uint8_t> png = picture.png();
    pictures.set(name, std::string_view(reinterpret_cast<const char*>(png.data()), png.size()));
  };
  add(WorldTerrain::MEADOW, WorldTerrain::meadow_picture());
  if (!WorldMap::flat()) add(ReliefLand::PICTURE, ReliefLand(WorldMap::relief()).map());
  record.set("pictures", pictures);
  return record;
}

}  // namespace kelbrin
