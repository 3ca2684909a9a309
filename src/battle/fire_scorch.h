// Blackens a picture under the fires that burn on it, with embers while they burn.
#pragma once

#include <span>

#include "battle/smolder.h"
#include "engine/sprite.h"

namespace kelbrin::FireScorch {

inline constexpr size_t MAX_SPOTS = 8;

// Spots are measured from the corner of the drawn picture. Without any, or without strength, the
// picture is clean again. Both numbers go from 0 to 1.
void apply(Sprite& sprite, std::span<const FireSpot> spots, double strength, double ember = 1);

}  // namespace kelbrin::FireScorch
