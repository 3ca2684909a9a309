// What is seen of the plateaus: their pictures, and what they hide.
#include <ranges>

#include "core/json_file.h"
#include "core/log.h"
#include "core/projection.h"
#include "terrain/cube_look.h"
#include "terrain/grid_plateau.h"
#include "terrain/plateau_art.h"

namespace kelbrin {

namespace {

std::optional<PlateauArtSet> read_set(std::string_view folder) {
  const Result<Dict> set = read_json_dict(packaged_files(), std::string(folder) + "set.json");
  if (set) return PlateauArtSet::read(*set, folder);
  log_warning("terrain", "no pictures of cliffs: " + set.failure().reason());
  return {};
}

}  // namespace

const PlateauArtSet* PlateauArtSet::packaged(bool modules) {
  using Set = std::optional<PlateauArtSet>;
  const std::string path = std::string(IsoV2GridPlateau::MODULE_DIR) + "set.json";
  if (!modules || !packaged_files().exists(path)) {
    static const Set plain = read_set(IsoV2GridPlateau::DIR);
    return plain ? &*plain : nullptr;
  }
  static const Set with_cubes = read_set(IsoV2GridPlateau::MODULE_DIR);
  return with_cubes ? &*with_cubes : nullptr;
}

int IsoV2GridPlateau::hides_level(Vec2 screen, double lift) const {
  if (!art_) return 0;
  for (const IsoV2PlateauTier& tier : std::views::reverse(tiers_)) {
    if (plain_ ? IsoV2Cubes::hides(tier, screen, lift) : tier.hides(screen, lift)) {
      return tier.level();
    }
  }
  return 0;
}

std::optional<Vec2> IsoV2GridPlateau::surface_under(Vec2 screen) const {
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

}  // namespace kelbrin
