// The shores of the relief world, drawn soft and measured true.
#pragma once

#include "world/land_grid.h"

namespace kelbrin {

class WorldRelief;

// Cells to the nearest shore, positive in water.
LandGrid shore_distances(const WorldRelief& relief);

}  // namespace kelbrin
