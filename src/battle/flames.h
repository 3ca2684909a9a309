// How fire is drawn: pictures that know heat and outline but no colour, coloured by a small map
// made of an element's ramps. One polygon is one tongue, puff or ball; its vertex colour tells the
// shader what it is and how far along.
#pragma once

#include <string_view>

#include "content/fx.h"
#include "draw/material.h"
#include "draw/mesh.h"
#include "engine/loader.h"

namespace kelbrin::Flames {

// Shared by everything that burns; tiles.
const TextureRef& noise();
// 64 colours from cold to hot for each of the five levels, or null for an element without ramps.
// Repainted in place when the colours change.
TextureRef fire_map(std::string_view element, bool jet = true);

// Standing flames ("fx/flame") and balls of a stream ("fx/jet"), one material for
// each element; whoever needs values of his own copies it. An element without sheets of its own
// burns with those of fire. Null when there are none at all.
MaterialRef standing(std::string_view element);
MaterialRef stream(std::string_view element);
// The same balls under another shader.
MaterialRef balls(std::string_view shader);
// To load ahead.
Resources resources();

// ── Vertex colours ──────────────────────────────────────────────────────────────────────────────

// What a quad of standing fire is: the colour's blue.
inline constexpr float TONGUE = 0, WRECK = 0.125f, GROUND = 0.25f;

// Levels 1 to 5 as 0 to 1.
float level_share(int level);
constexpr Color tongue(double phase, float level, float kind = TONGUE, double opacity = 1) {
  return {float(phase), level, kind, float(opacity)};
}

// ── Polygons ────────────────────────────────────────────────────────────────────────────────────

void add_quad(Triangles& into, const Rect& rect, const Color& color);
// A frame of a sheet, of which only what is seen gets painted. `rect` is the room of the whole
// picture; frames of a loop need no place.
void add_frame(Triangles& into, const FxShown& shown, const Rect& rect, const Color& color,
               double place_in_sheet = 0, bool mirrored = false);
// For standing flames of an element, by what they are, and for its balls. Valid while drawing.
const FxShown& standing_shown(std::string_view element, float kind = TONGUE);
const FxShown& ball_shown(std::string_view element);
// Turned about its centre.
void add_turned(Triangles& into, Vec2 centre, Vec2 size, double angle, const Color& color);
// The square of a flame that stands on a point.
Rect standing_on(Vec2 foot, double side);

}  // namespace kelbrin::Flames
