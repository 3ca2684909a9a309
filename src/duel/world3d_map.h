// The map that is being looked at, and the order in which things on it are drawn. A depth is x + y
// in cells; on the screen it is worth 16 px.
#pragma once

#include <memory>
#include <vector>

#include "core/geometry.h"
#include "duel/duel_map.h"

namespace kelbrin::World3dMap {

inline constexpr double SORT_GAP = 1.0;

void use(std::shared_ptr<const DuelMap> map);
// The default map when none was set; null when even that is missing.
const std::shared_ptr<const DuelMap>& current();
std::vector<Deck> decks_of(const DuelMap& map, const DuelAtlas& atlas);

// Depth in px that keeps a point in front of or behind the buildings around its cell.
double sort_y(Vec2 point);
struct Bounds {
  double low, high;
};
Bounds sort_bounds(Cell cell);
// Number of buildings that lie behind a depth in px.
int sort_band(double depth);

}  // namespace kelbrin::World3dMap
