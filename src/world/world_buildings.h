// Buildings on the world map: what the bases of players are made of, and how each building is put
// together.
#pragma once

#include <string_view>

#include "draw/texture.h"
#include "engine/element.h"

namespace kelbrin::WorldBuildings {

// A building of a base: how large, and where from the middle, in cells.
struct Piece {
  std::string_view type;
  double scale;
  Vec2 at;
};
inline constexpr Piece PLAYERS_BASE[] = {{"power", 0.6, {-2.3, -2.3}},
                                         {"hq", 0.8, {}},
                                         {"tesla", 0.65, {2.6, -1.9}},
                                         {"tesla", 0.65, {-1.9, 2.6}},
                                         {"radar", 0.6, {2.4, 2.4}}};

// Only pumps and radars are large enough for their movement to be seen.
bool moves(std::string_view type);

// A building shown at half its size is as sharp as the camps beside it with a quarter of its
// texels.
PictureUse use_at(double scale);

// Sorted by its place on level ground, and raised from there; both in field px. What is not the
// player's own flies red flags.
void add(Element& group, std::string_view type, int tier, double scale, Vec2 place, Vec2 rise,
         bool own);

}  // namespace kelbrin::WorldBuildings
