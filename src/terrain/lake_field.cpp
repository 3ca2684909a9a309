#include "terrain/lake_field.h"

#include <algorithm>

#include "terrain/cell_grid.h"

namespace kelbrin::IsoV2LakeField {

int tops_at(const IsoV2GridPlateau& plateau, Vec2 point) {
  return int(std::ranges::count_if(
      plateau.tiers(), [point](const auto& tier) { return tier.filled(tier.cell_at(point)); }));
}

CellRect field_rect(const IsoV2GridWater& water, const IsoV2GridPlateau& plateau, int level) {
  constexpr int LAND = 4;  // cells round the water
  const GridLayer& layer = water.layer();
  CellRect lake;
  for (int y = 0; y < int(layer.mask.size()); ++y) {
    for (int x = 0; x < int(layer.mask[size_t(y)].size()); ++x) {
      if (!water.is_water_cell({x, y}) || tops_at(plateau, layer.centre({x, y})) != level) continue;
      const Cell corner = layer.corner({x, y});
      lake = lake.united({corner.x, corner.y, 2, 2});
    }
  }
  return lake.empty() ? lake : lake.grown(LAND).clipped(GENERATED_WORLD);
}

}  // namespace kelbrin::IsoV2LakeField
