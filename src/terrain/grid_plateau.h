// The plateaus of the generated base world: up to three tiers that stand on each other, and a flat
// ridge that has cliffs but adds no height.
#pragma once

#include <utility>
#include <vector>

#include "terrain/plateau_tier.h"

namespace kelbrin::IsoV2GridPlateau {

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

}  // namespace kelbrin::IsoV2GridPlateau
