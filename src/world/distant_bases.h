// Bases of players as they look from further away: one small picture instead of a dozen. All of
// them share a texture, so that a hundred bases are a few draw calls.
#pragma once

#include <array>

#include "draw/texture.h"
#include "engine/sprite.h"
#include "game/catalogue/buildings.h"

namespace kelbrin {

class DistantBases {
 public:
  // Gives the sprite the picture of a base whose buildings are these, all around one point of the
  // field and raised from there by the ground. False while pictures of them are on their way.
  bool show(Sprite& sprite, int tier, Element& buildings, Vec2 place, Vec2 rise);

 private:
  bool paint(int tier, Element& buildings, Vec2 ground);

  std::array<bool, Buildings::TIER_FROM.size()> painted_{};
  Pixels sheet_;  // a column for each tier
  TextureRef texture_;
};

}  // namespace kelbrin
