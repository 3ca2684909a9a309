// Where the packaged picture of the lake lies: its distances to the shore, painted ahead.
#pragma once

#include <string_view>

#include "core/geometry.h"

namespace kelbrin::IsoV2LakeField {

inline constexpr std::string_view PICTURE = "iso_v2/art/water_shore/lake_field.png";
inline constexpr std::string_view META = "iso_v2/art/water_shore/lake_field.json";

bool has_field();
// In cells: as its description says, else the water with some land round it.
CellRect field_rect();

}  // namespace kelbrin::IsoV2LakeField
