// What is strewn over the world map between its sites: ruins and wrecks, and in the relief world
// woods, rocks, crags and small things along the water. The same on every machine.
#pragma once

#include <cstdint>
#include <vector>

#include "core/geometry.h"

namespace kelbrin {

class ReliefLand;
class ReliefRoads;

struct WorldDecor {
  enum class Kind : uint8_t { RUIN, WRECK, TREE, ROCK, CRAG, REED, PEBBLES, STONE, BUSH };
  Kind kind;
  Vec2 point;           // its middle
  int64_t variant = 0;  // chooses the picture
};

// Of the flat world.
std::vector<WorldDecor> flat_decor();
std::vector<WorldDecor> relief_decor(const ReliefLand& land, const ReliefRoads& roads);

// Would a crag there hide what stands around a point, so many cells each way?
bool crag_hides(Vec2 crag, Vec2 centre, double reach);

}  // namespace kelbrin
