#include "world/flat_look.h"

#include "game/rules/world_map.h"
#include "world/ground_mesh.h"
#include "world/world_terrain.h"

namespace kelbrin {

// The world is level, so few triangles show all of it.
FlatLook::FlatLook()
    : ground_{.below = {{"world/ground", board_mesh()}},
              .level = true,
              .afar = {.mesh = board_mesh(WorldMap::SIZE),
                       .picture = Texture::from_pixels(WorldTerrain::overview())},
              .around = {{"world/table", table_mesh()}}},
      decor_(flat_decor()) {}

Resources FlatLook::resources() {
  return {"world/ground.glsl", "world/table.glsl"};
}

}  // namespace kelbrin
