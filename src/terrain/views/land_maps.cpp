#include "terrain/views/land_maps.h"

#include <array>
#include <limits>

#include "terrain/bake_cache.h"
#include "terrain/terrain.h"

namespace kelbrin {

namespace {

constexpr double NONE = std::numeric_limits<double>::infinity();

// One byte for a distance: the edge lies in the middle.
uint8_t encoded(double distance) {
  constexpr double RANGE = LandMaps::EDGE_RANGE;
  return uint8_t(clamp01((RANGE - distance) / (2 * RANGE)) * 255 + 0.5);
}

template <class Distances>
Pixels map_of(Distances distances) {
  constexpr int TEXELS = LandMaps::TEXELS;
  Pixels map(TEXELS, TEXELS);
  for (int y = 0; y < TEXELS; ++y) {
    for (int x = 0; x < TEXELS; ++x) {
      const std::array<double, 4> d = distances(Vec2{double(x), double(y)});
      map.set(x, y, {encoded(d[0]), encoded(d[1]), encoded(d[2]), encoded(d[3])});
    }
  }
  return map;
}

}  // namespace

LandMaps::LandMaps(const IsoV2Terrain& terrain, const IsoV2BakeCache& bakes) {
  const IsoV2Layout& layout = terrain.layout;
  lines = bakes.image({"ground1"}, [&] {
    return map_of([&](Vec2 p) {
      return std::array{NONE, layout.road_distance(p), layout.paved_distance(p), NONE};
    });
  });
  zones = bakes.image({"ground3"}, [&] {
    return map_of([&](Vec2 p) {
      using Zone = IsoV2Layout::Zone;
      return std::array{layout.zone_distance(p, Zone::GRAVEL),
                        layout.zone_distance(p, Zone::MEADOW), forest_distance(layout, p), NONE};
    });
  });
}

// Pads come and go: only a map without any is worth keeping.
Pixels LandMaps::sites(const IsoV2Terrain& terrain, const IsoV2BakeCache& bakes,
                       const IsoV2Layout::BuiltSlots& built) {
  const IsoV2Layout& layout = terrain.layout;
  const std::vector<CellRect> pads = layout.pad_rects(built);
  const auto build = [&] {
    return map_of([&](Vec2 p) {
      return std::array{layout.ore_distance(p), layout.oil_distance(p),
                        IsoV2Layout::pad_distance(p, pads), NONE};
    });
  };
  return pads.empty() ? bakes.image({"ground2"}, build) : build();
}

double LandMaps::forest_distance(const IsoV2Layout& layout, Vec2 point) {
  if (layout.from_cells()) {
    const Cell corner = Cell::of(point);
    int wooded = 0;
    for (int y = -2; y < 2; ++y) {
      for (int x = -2; x < 2; ++x) wooded += layout.forest_cell(corner + Cell{x, y});
    }
    return (0.5 - wooded / 16.0) * 4;
  }
  constexpr double DENSE = 0.6, CORE = 0.75;  // of a grove's radius
  double nearest = NONE;
  for (const IsoV2Layout::Grove& grove : layout.groves()) {
    if (grove.density < DENSE) continue;
    nearest = std::min(nearest, point.distance(grove.centre) - CORE * grove.radius);
  }
  return nearest;
}

}  // namespace kelbrin
