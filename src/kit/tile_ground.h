// The lit ground of a tile, in the colour of what lies on it.
#pragma once

#include "draw/canvas.h"

namespace kelbrin {

// Light that falls off from the middle outwards.
void draw_glow(Canvas& canvas, Vec2 centre, double radius, const Color& color);

// The tint at full light, so that grades tell apart at a glance; steel for plain plates.
Color bright_tone(const Color& tint);

// Framed tiles have an edge in a bright tone of the tint; others are a faint plate.
void draw_tile_ground(Canvas& canvas, const Rect& rect, const Color& tint, bool framed);

}  // namespace kelbrin
