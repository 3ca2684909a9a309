#include "terrain/bridge.h"

#include <algorithm>

#include "terrain/grid_plateau.h"
#include "terrain/grid_water.h"
#include "terrain/terrain.h"

namespace kelbrin::IsoV2Bridge {

namespace {

constexpr Cell STEPS[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};

const GridLayer& layer() {
  static IsoV2Terrain::Made<GridLayer> known;
  return known.get([] {
    const GridLayer* bridge = IsoV2MapData::grid("bridge");
    return bridge ? *bridge : GridLayer{};
  });
}

size_t index(Cell square) {
  return size_t(square.y) * size_t(layer().longest_row()) + size_t(square.x);
}

// Heights for all squares of the layer. Every bridge is one group that touches at its sides.
std::vector<double> find_decks() {
  constexpr double UNKNOWN = -1;
  std::vector<double> decks(size_t(layer().longest_row()) * layer().mask.size(), UNKNOWN);
  for (const Cell first : cells()) {
    if (decks[index(first)] != UNKNOWN) continue;
    std::vector<Cell> group{first};
    double highest = 0;
    decks[index(first)] = 0;
    for (size_t i = 0; i < group.size(); ++i) {
      highest = std::max(highest, IsoV2GridPlateau::height(layer().centre(group[i])));
      for (const Cell step : STEPS) {
        const Cell next = group[i] + step;
        if (!is_bridge(next) || decks[index(next)] != UNKNOWN) continue;
        decks[index(next)] = 0;
        group.push_back(next);
      }
    }
    for (const Cell square : group) decks[index(square)] = highest;
  }
  return decks;
}

}  // namespace

bool any() {
  return !layer().mask.empty();
}

bool is_bridge(Cell square) {
  return layer().at(square) == 'B';
}

Cell cell_of(Vec2 point) {
  return layer().square_at(point);
}

Cell corner(Cell square) {
  return layer().corner(square);
}

bool on(Cell cell) {
  return any() && is_bridge(cell_of(cell.centre()));
}

std::vector<Cell> cells() {
  std::vector<Cell> cells;
  const std::vector<std::string>& mask = layer().mask;
  for (int y = 0; y < int(mask.size()); ++y) {
    for (int x = 0; x < int(mask[size_t(y)].size()); ++x) {
      if (is_bridge({x, y})) cells.push_back({x, y});
    }
  }
  return cells;
}

bool over_water(Cell square) {
  return IsoV2GridWater::layer().under(layer().centre(square)) == 'W';
}

double deck(Cell square) {
  static IsoV2Terrain::Made<std::vector<double>> known;
  return is_bridge(square) ? known.get(find_decks)[index(square)] : 0;
}

double height(Vec2 point) {
  const Cell square = cell_of(point);
  return is_bridge(square) ? deck(square) : -1;
}

// A bridge has water on both of its sides; where that does not tell, it runs its longer way.
Cell span(Cell square) {
  struct Way {
    int length = 0;
    bool between_water = true;
  };
  const auto way = [square](Cell step) {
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

}  // namespace kelbrin::IsoV2Bridge
