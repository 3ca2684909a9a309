#include "terrain/grid_water.h"

#include <algorithm>
#include <cmath>

namespace kelbrin {

namespace {

// The lake of a map without a layer of water.
GridLayer built_in_lake() {
  return {{89, 91},
          {
              "......WWWWW",
              "..WWWWWWWWW",
              "..WWWWWWWWW",
              "..WWWWWWWW.",
              "..WWWWWWWW.",
              "..WWWWWWW..",
              ".WWWWWWWW..",
              "WWWWWWWWW..",
              "WWWWW.WWW..",
              ".WWW..WWW..",
              "......WW...",
          }};
}

}  // namespace

IsoV2GridWater::IsoV2GridWater(const IsoV2MapData& map) {
  const GridLayer* water = map.grid("water");
  layer_ = water ? *water : built_in_lake();
}

double IsoV2GridWater::water_depth(Vec2 point) const {
  constexpr double FAR = 2 * REACH;
  const GridLayer& water = layer_;
  const Cell size = water.size();
  const Vec2 at = point - Vec2{double(water.origin.x), double(water.origin.y)};
  const bool near =
      at.x >= -FAR && at.y >= -FAR && at.x <= 2 * size.x + FAR && at.y <= 2 * size.y + FAR;
  if (!near) return -FAR;

  const Cell middle = Cell::of(at / 2);
  const bool wet = water.at(middle) == 'W';
  double best = FAR * FAR;
  for (int y = middle.y - REACH; y <= middle.y + REACH; ++y) {
    for (int x = middle.x - REACH; x <= middle.x + REACH; ++x) {
      if ((water.at({x, y}) == 'W') == wet) continue;
      const Vec2 beyond{std::max({2.0 * x - at.x, 0.0, at.x - 2 * x - 2}),
                        std::max({2.0 * y - at.y, 0.0, at.y - 2 * y - 2})};
      best = std::min(best, beyond.length_squared());
    }
  }
  return wet ? std::sqrt(best) : -std::sqrt(best);
}

std::vector<IsoV2GridWater::ShoreCorner> IsoV2GridWater::corners() const {
  struct Quarter {
    char name;
    Cell square;  // from the corner
  };
  constexpr Quarter QUARTERS[] = {{'t', {-1, -1}}, {'r', {0, -1}}, {'b', {0, 0}}, {'l', {-1, 0}}};
  std::vector<ShoreCorner> corners;
  const Cell size = layer_.size();
  for (int y = 0; y <= size.y; ++y) {
    for (int x = 0; x <= size.x; ++x) {
      std::string quarters;
      for (const auto& [name, square] : QUARTERS) {
        if (is_water_cell(Cell{x, y} + square)) quarters += name;
      }
      if (!quarters.empty()) corners.push_back({{x, y}, std::move(quarters)});
    }
  }
  return corners;
}

}  // namespace kelbrin
