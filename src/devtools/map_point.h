// What lies under a point of a map, for reports: the cell, the ground, the pictures of things.
#pragma once

#include <vector>

#include "engine/element.h"
#include "terrain/map_objects.h"

namespace kelbrin {

class FieldCamera;
class Scenery;

namespace MapPoint {

inline constexpr size_t MAX_HITS = 6;

// The field that is seen, with its camera; both null where there is none, as in a duel.
struct SeenField {
  FieldCamera* camera = nullptr;
  Element* field = nullptr;
  explicit operator bool() const { return field != nullptr; }
  // Null for fields without a ground of their own, like the world map.
  const Scenery* scenery() const;
};
SeenField seen_field();

// A thing whose picture has this point, and the pixel of the picture.
struct Hit {
  const IsoObject* item;
  Vec2 px;
  bool opaque;
};
// In the field's own coordinates. Those that are opaque there come first, then those nearer to the
// viewer.
std::vector<Hit> items_at(const Scenery& scenery, Vec2 point);
// Where the top left corner of a thing's picture lies, with its tuned shift.
Rect frame_of(const IsoObject& item);

// Everything that is known of a point of the canvas.
Dict describe(const SeenField& seen, Vec2 canvas_point);

}  // namespace MapPoint
}  // namespace kelbrin
