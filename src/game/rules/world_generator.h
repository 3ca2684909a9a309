// Places the sites of the world map. Only fixed hashes decide, so every machine gets the same
// world.
#pragma once

#include <vector>

#include "game/rules/world_map.h"
#include "game/rules/world_relief.h"

namespace kelbrin::WorldGenerator {

// Only on dry, fairly level ground beside the roads.
std::vector<WorldSite> place_sites(bool flat, const WorldRelief& relief);

}  // namespace kelbrin::WorldGenerator
