// Where the buildings of a battlefield burn: places well inside their pictures, so that flames sit
// on roofs and walls and not in the air.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "battle/smolder.h"
#include "duel/duel_atlas.h"

namespace kelbrin::World3dFire {

enum class Look : uint8_t { DAMAGED, RUINS };
// Nothing for what cannot burn, and for whole buildings that do not.
std::optional<Look> look(std::string_view object, int stage, bool burning);

struct Fires {
  std::vector<FireSpot> spots;  // from the picture's top left corner
  double least_smoke = 0;       // smaller ones only flame
};
// The same grain gives the same places.
Fires fires(const Texture& sheet, const AtlasFrame& frame, Look look, uint32_t grain);

// A ring of fires around a footprint that has just broken, in cells from its north corner.
std::vector<FireSpot> scatter(Vec2 footprint, uint32_t grain);

}  // namespace kelbrin::World3dFire
