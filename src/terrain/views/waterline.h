// How things look where they meet the lake. For every column of a picture a mask tells how far each
// px lies above the lowest one: shaders find the waterline by it. Things in the water share one
// material for each picture, cliffs one for each tier.
#pragma once

#include <memory>
#include <vector>

#include "draw/material.h"
#include "terrain/map_objects.h"

namespace kelbrin::IsoV2Waterline {

inline constexpr double REACH = 1.5;      // a thing up to so many cells from the water touches it
inline constexpr double CLIFF_REACH = 3;  // the same for cliffs
inline constexpr int MAX_HEIGHT = 255;    // px; also of what belongs to no column

struct HeightMask {
  TextureRef texture;        // one byte a px, as large as the region
  std::vector<int> bottoms;  // row of each column's lowest px; -1: none
  Rect region_uv;            // where the region lies in the whole picture, from 0 to 1
};
using HeightMaskRef = std::shared_ptr<const HeightMask>;

// Null: the thing is drawn like any other.
MaterialRef material_for(const IsoObject& object);
MaterialRef cliff_material(const IsoObject& edge);

bool touches_water(const IsoObject& object);
// Null when the picture cannot be read.
HeightMaskRef mask_for(const IsoObject& object);
// Where it stands on level ground: map points under every so many columns.
std::vector<Vec2> contact_points(const IsoObject& object, int step = 3);

// Gives back what it keeps: the field has gone.
void clear();

}  // namespace kelbrin::IsoV2Waterline
