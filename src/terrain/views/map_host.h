// What the views of a field's terrain ask of the field that holds them; they find it with
// `above<MapHost>()`. Every answer has a default for fields that do not offer it.
#pragma once

#include <vector>

#include "core/geometry.h"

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

  virtual bool grid_visible() const { return false; }
  virtual void draw_grid_line(Canvas&, const TerrainLine&) const {}
  // Are the cells that are closed to vehicles shown?
  virtual bool blocked_visible() const { return false; }
  // The cells that no plateau hides, from back to front.
  virtual std::vector<Cell> surfaces() { return {}; }

  // After a change of the terrain or its look.
  virtual void rebuild_terrain() {}
  virtual void redraw_all() {}
};

// A view whose surface carries grid lines: its child IsoV2GridView draws them.
class GridSurface {
 public:
  virtual ~GridSurface() = default;
  virtual std::vector<TerrainLine> grid_lines() const = 0;
};

}  // namespace kelbrin
