// The air burst of a fragmentation shell: a white star, tumbling shards, fast sparks. They fly in a
// flat ellipse, as the ground is seen.
#pragma once

#include "draw/canvas.h"

namespace kelbrin::DuelFragments {

struct Look {
  Vec2 at;  // px of the field
  double caliber = 1;
  double reach = 1;  // cells
  double seed = 0;   // the same one gives the same spray
};
void draw(Canvas& canvas, double age, const Look& look);

}  // namespace kelbrin::DuelFragments
