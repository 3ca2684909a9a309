// The pictures that the lakes' shaders read beside the lake field: the bed, the width of the beach,
// how near something stands in the water, how near a cliff is.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "core/geometry.h"
#include "draw/texture.h"

namespace kelbrin {
class IsoV2Terrain;
class Scenery;
}  // namespace kelbrin

namespace kelbrin::IsoV2Shore {

struct LakeField;

inline constexpr double BEACH_MAX = 3;      // cells that are white in the beach map
inline constexpr double ISLAND_RANGE = 2;   // cells after which nothing counts as near
inline constexpr double PLATEAU_RANGE = 2;  // the same for cliffs

// A picture that lies on the field.
struct PlacedPicture {
  TextureRef texture;
  Vec2 origin, size;  // in field px
};

// Pieces of ground under water, laid on the corners of the water's cells.
std::optional<PlacedPicture> bake_bed(const IsoV2Terrain& terrain, const Rect& place);
// Null when the map says nothing about beaches.
TextureRef beach_map(const IsoV2Terrain& terrain, const Rect& place);
// Red: cells to the middle of the next stone in the water, green: to the next waterline.
TextureRef islands(Scenery& scenery, const LakeField& lake);
// Grey at the line of the first tier's cliffs, light on the plateau.
TextureRef plateau_map(const Scenery& scenery, const Rect& place);

// For every px of a picture over a part of the map: how many px away the nearest seed is.
std::vector<float> seed_distances(std::span<const Vec2> seeds, const Rect& place, Cell size,
                                  double px_per_cell);

}  // namespace kelbrin::IsoV2Shore
