// Explosions, drawn as they are at any age: light on the ground, a rolling ball of fire and smoke
// from a sheet, shards and sparks. Nothing is kept between frames; the same seed looks the same.
#pragma once

#include "draw/material.h"
#include "draw/mesh.h"
#include "engine/loader.h"

namespace kelbrin::Boom {

enum class Kind : uint8_t { FRAG, HIT, DEATH, NUKE };  // ascending by power

inline constexpr double AIR_HEIGHT = 40;  // px of a FRAG's centre above its foot, at scale 1

double life(Kind kind);
MaterialRef material(Kind kind);
Resources resources();

struct Look {
  Vec2 foot;  // px of the field
  double scale = 1;
  float level = 0;  // of the fire, 0 to 1
  double seed = 0;
  bool extras = true;  // everything but the ball of fire
};
// What it consists of `age` seconds after it went off.
void add(Triangles& into, Kind kind, double age, const Look& look);

// ── Light alone ─────────────────────────────────────────────────────────────────────────────────
// `share`: how much of it is over, 0 to 1. Sizes are those of explosions.

// Fire that leaves a gun, toward `way` on the screen.
void add_muzzle(Triangles& into, double share, Vec2 at, Vec2 way, double size);
// A shot that steel throws back.
void add_spark(Triangles& into, double share, Vec2 at, double size, double seed);
// The light around something that glows, `radius` px wide.
void add_glow(Triangles& into, Vec2 at, double radius, double strength);

}  // namespace kelbrin::Boom
