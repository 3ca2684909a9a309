#include "terrain/bridge.h"

#include <algorithm>

#include "terrain/grid_plateau.h"
#include "terrain/grid_water.h"

namespace kelbrin {

IsoV2Bridge::IsoV2Bridge(const IsoV2MapData& map, const IsoV2GridWater& water,
                         const IsoV2GridPlateau& plateau) {
  const GridLayer* bridge = map.grid("bridge");
  if (!bridge) return;
  layer_ = *bridge;
  water_ = water.layer();
  width_ = size_t(layer_.longest_row());
  find_decks(plateau);
}

// Every bridge is one group that touches at its sides.
void IsoV2Bridge::find_decks(const IsoV2GridPlateau& plateau) {
  constexpr double UNKNOWN = -1;
  decks_.assign(width_ * layer_.mask.size(), UNKNOWN);
  for (const Cell first : cells()) {
    if (decks_[index(first)] != UNKNOWN) continue;
    std::vector<Cell> group{first};
    double highest = 0;
    decks_[index(first)] = 0;
    for (size_t i = 0; i < group.size(); ++i) {
      highest = std::max(highest, plateau.height(layer_.centre(group[i])));
      for (const Cell step : PlateauCases::SIDE_STEP) {
        const Cell next = group[i] + step;
        if (!is_bridge(next) || decks_[index(next)] != UNKNOWN) continue;
        decks_[index(next)] = 0;
        group.push_back(next);
      }
    }
    for (const Cell square : group) decks_[index(square)] = highest;
  }
}

std::vector<Cell> IsoV2Bridge::cells() const {
  std::vector<Cell> cells;
  const std::vector<std::string>& mask = layer_.mask;
  for (int y = 0; y < int(mask.size()); ++y) {
    for (int x = 0; x < int(mask[size_t(y)].size()); ++x) {
      if (is_bridge({x, y})) cells.push_back({x, y});
    }
  }
  return cells;
}

// A bridge has water on both of its sides; where that does not tell, it runs its longer way.
Cell IsoV2Bridge::span(Cell square) const {
  struct Way {
    int length = 0;
    bool between_water = true;
  };
  const auto way = [this, square](Cell step) {
    Way found;
    for (const Cell toward : {step, Cell{-step.x, -step.y}}) {
      Cell next = square + toward;
      for (; is_bridge(next); next = next + toward) ++found.length;
      found.between_water = found.between_water && over_water(next);
    }
    return found;
  };
  constexpr Cell X{1, 0}, Y{0, 1};
  const Way x = way(X), y = way(Y);
  if (x.between_water != y.between_water) return x.between_water ? Y : X;
  return y.length > x.length ? Y : X;
}

}  // namespace kelbrin
