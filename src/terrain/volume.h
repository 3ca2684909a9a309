// A thing made of blocks: which cells it takes between which heights, and which of its parts stand
// before something else.
#pragma once

#include <string>
#include <vector>

#include "core/geometry.h"
#include "core/value.h"

namespace kelbrin {

struct IsoV2Volume {
  struct Block {
    Cell cell;
    int low = 0, high = 0;
  };
  struct Part {
    std::vector<Block> blocks;
    Dict more;  // whatever else is said of it
  };

  std::string id;
  int size[3] = {};
  Cell anchor;
  std::vector<Part> parts;

  // {"id", "size": [x, y, z], "anchor": [x, y], "parts": [{"cells": [[x, y, low, high], …], …}]}
  static IsoV2Volume from_data(const View<>& data);
  // Does a block lower than `top` stand in a rectangle of the map?
  bool hits(const Rect& foot, double top) const;
  // Does a part stand before what has that foot?
  static bool part_covers(const Part& part, const Rect& foot);
};

}  // namespace kelbrin
