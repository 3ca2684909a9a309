// Where the lakes lie: one on the ground, and one on the top of each tier that has water.
#pragma once

#include <string_view>

#include "terrain/grid_plateau.h"
#include "terrain/grid_water.h"

namespace kelbrin::IsoV2LakeField {

// Describes the packaged picture of the lake on the ground.
inline constexpr std::string_view META = "iso_v2/art/water_shore/lake_field.json";

// How many tiers a point stands on: 0 on the ground.
int tops_at(const IsoV2GridPlateau& plateau, Vec2 point);
// The cells of the water at that height with some land round them; empty without a lake.
CellRect field_rect(const IsoV2GridWater& water, const IsoV2GridPlateau& plateau, int level = 0);

}  // namespace kelbrin::IsoV2LakeField
