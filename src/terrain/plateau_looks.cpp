// What is seen of the plateaus: their pictures, and what they hide.
#include <ranges>

#include "core/json_file.h"
#include "core/log.h"
#include "core/projection.h"
#include "terrain/cube_look.h"
#include "terrain/grid_plateau.h"
#include "terrain/plateau_edges.h"
#include "terrain/terrain.h"

namespace kelbrin::IsoV2GridPlateau {

namespace {

std::optional<PlateauArtSet> read_art() {
  const std::string modules = std::string(MODULE_DIR) + "set.json";
  const bool cubes = IsoV2Cubes::look.on && packaged_files().exists(modules);
  const std::string_view folder = cubes ? MODULE_DIR : DIR;
  const Result<Dict> set = read_json_dict(packaged_files(), std::string(folder) + "set.json");
  if (!set) {
    log_warning("terrain", "no pictures of cliffs: " + set.failure().reason());
    return {};
  }
  return PlateauArtSet::read(*set, folder);
}

}  // namespace

const PlateauArtSet* art() {
  static IsoV2Terrain::Made<std::optional<PlateauArtSet>> known;
  const std::optional<PlateauArtSet>& set = known.get(read_art);
  return set ? &*set : nullptr;
}

std::vector<IsoObject> objects() {
  std::vector<IsoObject> all;
  if (!art()) return all;
  for (const IsoV2PlateauTier& tier : tiers()) {
    std::ranges::move(PlateauEdges::objects(tier, *art()), std::back_inserter(all));
  }
  return all;
}

int hides_level(Vec2 screen, double lift) {
  if (!art()) return 0;
  const bool by_cubes = IsoV2Cubes::edges_hidden();
  for (const IsoV2PlateauTier& tier : std::views::reverse(tiers())) {
    if (by_cubes ? IsoV2Cubes::hides(tier, screen, lift) : tier.hides(screen, lift)) {
      return tier.level();
    }
  }
  return 0;
}

std::optional<Vec2> surface_under(Vec2 screen) {
  constexpr double STEPS = 32;  // a level
  for (double h = max_height(); h > 0; h -= 1 / STEPS) {
    const Vec2 point = IsoV2Math::unproject(screen, h);
    if (!covers(point) || height(point) < h - 1 / STEPS) continue;
    // What rises higher at once is the face of a cliff.
    if (height(point) > h + 0.2) return {};
    return point;
  }
  return {};
}

}  // namespace kelbrin::IsoV2GridPlateau
