#pragma once

#include <cstdint>

namespace kelbrin {

// How close the player looks at the world map.
enum class WorldLevel : uint8_t { FAR, MID, NEAR };

}  // namespace kelbrin
