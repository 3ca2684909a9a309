// Puts short-lived effects into the order of depth without an element for each: the buildings of
// the map divide its depth into bands, and all effects of one band are drawn by one element that
// stands between the same buildings.
#pragma once

#include <functional>
#include <map>
#include <vector>

#include "core/geometry.h"
#include "draw/canvas.h"
#include "engine/element.h"

namespace kelbrin {

class DuelDepth {
 public:
  // Draws in the coordinates of the field; transforms are not at its disposal.
  using Draw = std::function<void(Canvas&)>;
  // Draws the part of a line between two shares of its length.
  using DrawPart = std::function<void(Canvas&, double from, double to)>;
  // Within a band lower passes are drawn first. What shares a material belongs into one pass: it
  // then costs one draw call.
  enum Pass : uint8_t { GROUND_FIRE, PLAIN, FRAGMENTS, PUFF, BOOM, FIRE = BOOM + 4, GAS };

  explicit DuelDepth(Element& layer) : layer_(layer) {}
  ~DuelDepth() { clear(); }
  DuelDepth(const DuelDepth&) = delete;
  DuelDepth& operator=(const DuelDepth&) = delete;

  void add(Vec2 point, Draw draw, int pass = PLAIN, MaterialRef material = nullptr);
  // At a depth in px, see World3dMap::sort_y.
  void add_at(double depth, Draw draw, int pass = PLAIN, MaterialRef material = nullptr);
  // Cut where it passes a building.
  void add_line(Vec2 from, Vec2 to, const DrawPart& draw);
  // Shows what was added since the last call, and nothing else.
  void flush();
  void clear();

 private:
  struct Entry {
    int pass;
    MaterialRef material;
    Draw draw;
  };
  class Band;
  struct Gathered {
    std::vector<Entry> entries;
    double depth = 0;  // of the nearest one
  };

  Element& layer_;
  std::map<int, Gathered> gathered_;
  std::map<int, Weak<Band>> bands_;
};

}  // namespace kelbrin
