// Bakes what the lake mirrors, once for each map: two pictures of the living field, with and
// without what rises from the ground, are turned into one of the mirrored land. It is kept in the
// bake cache.
#pragma once

#include <memory>
#include <optional>

#include "core/geometry.h"
#include "draw/pixels.h"
#include "terrain/views/lake_maps.h"

namespace kelbrin {

class Element;
class IsoV2Terrain;
class Scenery;

namespace IsoV2ReflectBake {

inline constexpr double SCALE = 0.5;             // px of the picture for one of the field
inline constexpr int TILE = 2048;                // largest side of what is drawn in one frame
inline constexpr double ABOVE = 320, SIDE = 64;  // field px round the water

// The part of the field that is mirrored.
struct Frame {
  Vec2 origin;  // in field px
  int width, height;
  Rect place() const { return {origin.x, origin.y, width / SCALE, height / SCALE}; }
};
// Nothing on a map without water of its own.
std::optional<Frame> frame(const IsoV2Terrain& terrain);

// Is there water, and a way to draw?
bool can_build(const IsoV2Terrain& terrain);
std::optional<IsoV2Shore::PlacedPicture> cached(const Scenery& scenery);
// Takes some frames, then hands the picture to the lake, if the world still shows that scenery.
void start(Element& world, std::shared_ptr<Scenery> scenery);

// How long the last one took, in milliseconds.
struct Times {
  double shots = 0, mirror = 0;
  double total() const { return shots + mirror; }
};
const Times& last_ms();

}  // namespace IsoV2ReflectBake
}  // namespace kelbrin
