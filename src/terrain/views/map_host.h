// What the views of a field's terrain ask of the field that holds them; they find it with
// `above<MapHost>()`. Most answers have a default for fields that do not offer them.
#pragma once

#include <vector>

#include "engine/element.h"
#include "terrain/views/scenery.h"

namespace kelbrin {

class Canvas;

// A piece of a grid line that lies on the ground.
struct TerrainLine {
  Vec2 from;
  double from_height = 0;  // in levels
  Vec2 to;
  double to_height = 0;
  int line = 0;  // its whole coordinate, so that every n-th one can be drawn differently
};

class MapHost {
 public:
  virtual ~MapHost() = default;

  // Developers may put another one in its place: ask each time, and hold on to it between frames.
  virtual const SceneryRef& scenery() const = 0;
  // The plots that count as built on.
  virtual const IsoV2Layout::BuiltSlots& built_slots() const {
    static const IsoV2Layout::BuiltSlots all;
    return all;
  }

  virtual bool grid_visible() const { return false; }
  virtual void draw_grid_line(Canvas&, const TerrainLine&) const {}
  // Are the cells that are closed to vehicles shown?
  virtual bool blocked_visible() const { return false; }
  // The cells that no plateau hides, from back to front.
  virtual std::vector<Cell> surfaces() { return {}; }
};

// Of the field that an element is a part of.
inline Scenery& scenery_of(const Element& part) {
  return *part.above<MapHost>()->scenery();
}
inline const IsoV2Terrain& terrain_of(const Element& part) {
  return *scenery_of(part).terrain;
}

// A view whose surface carries grid lines: its child IsoV2GridView draws them.
class GridSurface {
 public:
  virtual ~GridSurface() = default;
  virtual std::vector<TerrainLine> grid_lines() const = 0;
};

}  // namespace kelbrin
