// The battlefield's picture sheet and its description, and which picture shows a thing that stands
// on a map.
#pragma once

#include <array>
#include <string_view>

#include "core/geometry.h"
#include "duel/duel_atlas.h"

namespace kelbrin {

struct PlacedObject;

namespace World3dLayer {

inline constexpr const char* SHEET = "world3d/atlas.png";
inline constexpr const char* DATA = "world3d/atlas.json";
inline constexpr std::array<Color, 4> TINTS = {
    {{1, 1, 1, 1}, {0.9f, 0.96f, 0.86f, 1}, {1, 0.96f, 0.84f, 1}, {0.86f, 0.92f, 0.92f, 1}}};

// Decor that lies on the ground instead of standing.
constexpr bool is_flat(std::string_view id) {
  return id == "tuft" || id == "pebbles";
}

// Read on first use and kept; a missing file is tried again at every call.
const DuelAtlas& atlas();

// The picture of a placed object at a stage of damage; null when nothing is left to draw.
const AtlasFrame* row_frame(const PlacedObject& row, int stage = 0);

}  // namespace World3dLayer
}  // namespace kelbrin
