// Where players settle for whom no general's site is left: between all sites, on dry and fairly
// level ground off the roads.
#pragma once

#include <vector>

#include "core/geometry.h"

namespace kelbrin {

class FreeGround {
 public:
  FreeGround();
  // Somebody lives there now.
  void take(Cell home);
  // Where there is room, and then as near to the middle as that goes: the camps that a beginner can
  // beat lie there.
  Cell best() const;

 private:
  struct Place {
    Cell cell;
    Vec2 seen;          // in field px
    double room = 1e9;  // up to the nearest site or home; 1: they stand side by side
  };
  std::vector<Place> places_;
};

}  // namespace kelbrin
