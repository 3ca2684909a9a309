#include "terrain/views/patches_view.h"

#include <algorithm>

#include "core/projection.h"
#include "draw/canvas.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

Rect IsoV2TerrainPatch::destination(const IsoV2Terrain& terrain) const {
  if (!texture) return {};
  const Vec2 north = footprint.real().position();
  const Vec2 corner =
      IsoV2Math::project(north, terrain.height_at(north)) - north_anchor / source_scale;
  const Vec2 size = texture->size() / source_scale;
  return {corner.x, corner.y, size.x, size.y};
}

IsoV2PatchesView::IsoV2PatchesView(std::vector<IsoV2TerrainPatch> patches)
    : patches_(std::move(patches)) {
  std::ranges::stable_sort(patches_, {}, [](const IsoV2TerrainPatch& patch) {
    const Cell front = patch.front_cell();
    return std::pair(front.x + front.y, front.x);
  });
}

// One whose front lies under a plateau is not seen.
void IsoV2PatchesView::on_draw(Canvas& canvas) {
  const IsoV2Terrain& terrain = terrain_of(*this);
  const std::vector<Cell> seen = above<MapHost>()->surfaces();
  for (const IsoV2TerrainPatch& patch : patches_) {
    const Rect place = patch.destination(terrain);
    if (place.empty() || std::ranges::find(seen, patch.front_cell()) == seen.end()) continue;
    canvas.picture(patch.texture, place);
  }
}

}  // namespace kelbrin
