// What covers the ground of the world map: where earth, paving, ore and oil lie around its sites,
// and how the meadow looks between them. The same on every machine, made at the first call.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "draw/texture.h"

namespace kelbrin::WorldTerrain {

// Four smooth noises that repeat, of 16 × 16 spots each.
inline constexpr std::string_view NOISE = "world/art/noise.png";

// What covers the meadow around the sites and under players' homes between them. For the shaders of
// the ground: one texel for each corner of a cell, whose channels hold the distances to the edges
// of ore, oil, paving and worn earth. 255 lies 3 cells inside, 0 as far outside.
struct SiteGround {
  TextureRef map;
  std::vector<Cell> cells;  // where anything of it shows
  std::vector<Cell> solid;  // where no meadow shines through
};
SiteGround site_ground(const std::vector<Cell>& homes);
// How the meadow looks: red its tone, green straw, blue where its tile is mirrored.
inline constexpr std::string_view MEADOW = "meadow";
Pixels meadow_picture();
const TextureRef& meadow_map();
// The flat world from afar, one pixel a cell.
Pixels overview();
// 0 to 1: how dry the grass is.
double meadow(Vec2 point);

}  // namespace kelbrin::WorldTerrain
