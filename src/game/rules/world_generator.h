// Places the sites of the world map. Only fixed hashes decide, so every machine gets the same
// world.
#pragma once

#include <vector>

#include "game/rules/world_map.h"

namespace kelbrin::WorldGenerator {

std::vector<WorldSite> place_sites();

}  // namespace kelbrin::WorldGenerator
