// The shoreline of a duel map: its lake and land are rectangles, and here their corners become
// rounded bays and capes. Also measures how far each place in the lake lies from the shore.
#pragma once

#include <cstdint>
#include <vector>

#include "core/geometry.h"
#include "duel/duel_map.h"

namespace kelbrin::World3dShore {

inline constexpr double BAY = 6, CAPE = 2;  // radii of water's and land's corners, cells

// Paints a corner over with the other kind of ground, except for a quarter of a circle.
struct Fillet {
  Vec2 corner;
  Vec2 quarter;  // (±1, ±1): from the corner into the square that it rounds
  double radius = 0;
  bool water = false;  // paints water over land, else land over water

  Vec2 centre() const { return corner + quarter * radius; }
};
std::vector<Fillet> fillets(const DuelMap& map);
// The corner, then the arc: a fan of triangles around the corner.
std::vector<Vec2> ring(const Fillet& fillet);

// Without the rounded corners.
bool is_water(const DuelMap& map, Vec2 point);

// One byte for each px of the lake: 0 on land, rising to 255 at `cells` cells from the shore.
struct Depths {
  int width = 0, height = 0;
  std::vector<uint8_t> bytes;
};
Depths depth_image(const DuelMap& map, int px, double cells);

}  // namespace kelbrin::World3dShore
