// The clearing on which a battle is replayed.
#pragma once

#include "draw/canvas.h"

namespace kelbrin {

// Woods and rocks leave the way between the two points free.
void draw_replay_ground(Canvas& canvas, Vec2 size, Vec2 ours, Vec2 theirs);

}  // namespace kelbrin
