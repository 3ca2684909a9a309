// The plateaus of the generated base world: up to three tiers that stand on each other, and a flat
// ridge that has cliffs but adds no height.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "terrain/cubes.h"
#include "terrain/plateau_tier.h"

namespace kelbrin {

struct PlateauArtSet;

class IsoV2GridPlateau {
 public:
  static constexpr int LEVELS = 3;

  IsoV2GridPlateau() = default;  // level land
  IsoV2GridPlateau(const IsoV2MapData& map, const IsoV2GridWater& water,
                   const IsoV2Cubes::Look& look);
  // The plateau that a map without one has.
  static GridLayer built_in();

  // From the lowest up, the ridge last.
  const std::vector<IsoV2PlateauTier>& tiers() const { return tiers_; }
  // Counted from 1; null where there is none.
  const IsoV2PlateauTier* tier(int level) const {
    return level < 1 || level > int(tiers_.size()) ? nullptr : &tiers_[size_t(level) - 1];
  }
  // Of the highest top, in levels.
  double max_height() const;

  // ── Points of the map, for all tiers together ──
  bool on_top(Vec2 point) const;
  bool on_ramp(Vec2 point) const;
  bool covers(Vec2 point) const;
  // Of the highest tier there; 0 beside plateaus.
  double height(Vec2 point) const;
  // Cells to the nearest cliff, below 0 on a top; infinite without cliffs.
  double distance(Vec2 point) const;
  bool blocks(Vec2 point) const;

  // ── Pictures ──
  static constexpr std::string_view DIR = "iso_v2/art/plateau_set/";
  static constexpr std::string_view MODULE_DIR = "iso_v2/art/module_set/";  // with the cube model
  // Null when none are packaged: then there are no cliffs to see, and plateaus hide nothing.
  const PlateauArtSet* art() const { return art_; }

  // ── Points of the screen ──
  // The highest tier in front of a point for what stands at that height; 0: none.
  int hides_level(Vec2 screen, double lift) const;
  bool hides(Vec2 screen) const { return hides_level(screen, 0) > 0; }
  // The map point seen there, if it lies on top of a plateau or on a ramp, not on a cliff's face.
  std::optional<Vec2> surface_under(Vec2 screen) const;

 private:
  std::vector<IsoV2PlateauTier> tiers_;
  const PlateauArtSet* art_ = nullptr;
  bool plain_ = false;  // cubes are seen instead of painted cliffs, and hide what is behind them
};

}  // namespace kelbrin
