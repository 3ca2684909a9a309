// The plateaus of the generated base world: up to three tiers that stand on each other, and a flat
// ridge that has cliffs but adds no height.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "terrain/plateau_tier.h"

namespace kelbrin {

struct IsoObject;
struct PlateauArtSet;

namespace IsoV2GridPlateau {

inline constexpr int LEVELS = 3;

// From the lowest up, the ridge last. Made of the map at the first question.
const std::vector<IsoV2PlateauTier>& tiers();
// Counted from 1; null where there is none.
const IsoV2PlateauTier* tier(int level);
// Other tiers in place of those of the map, without a ridge.
void use(GridLayer first, std::vector<GridLayer> upper = {});
// The plateau that a map without one has.
GridLayer built_in();
// The map has changed. Without a first tier of its own it keeps the present one.
void read_map();
// Of the highest top, in levels.
double max_height();

// ── Points of the map, for all tiers together ──
bool on_top(Vec2 point);
bool on_ramp(Vec2 point);
bool covers(Vec2 point);
// Of the highest tier there; 0 beside plateaus.
double height(Vec2 point);
// Cells to the nearest cliff, below 0 on a top; infinite without cliffs.
double distance(Vec2 point);
bool blocks(Vec2 point);

// Does the water come near the tile with this origin?
bool wet(Vec2 origin);

// ── Pictures ──
inline constexpr std::string_view DIR = "iso_v2/art/plateau_set/";
inline constexpr std::string_view MODULE_DIR = "iso_v2/art/module_set/";  // with the cube model
// Null when none are packaged: then there are no cliffs to see, and plateaus hide nothing.
const PlateauArtSet* art();
// The cliffs of all tiers.
std::vector<IsoObject> objects();

// ── Points of the screen ──
// The highest tier in front of a point for what stands at that height; 0: none.
int hides_level(Vec2 screen, double lift);
inline bool hides(Vec2 screen) {
  return hides_level(screen, 0) > 0;
}
// The map point seen there, if it lies on top of a plateau or on a ramp, not on a cliff's face.
std::optional<Vec2> surface_under(Vec2 screen);

}  // namespace IsoV2GridPlateau
}  // namespace kelbrin
