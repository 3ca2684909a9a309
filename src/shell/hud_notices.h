// What waits for the player behind the buttons of the HUD.
#pragma once

#include <cstdint>
#include <span>

#include "game/catalogue/pages.h"

namespace kelbrin {

class GameCore;

struct HudNotice {
  PageName place;  // its button carries the mark
  bool number;     // shows how many, else only that there is something
  int64_t (*count)(const GameCore& core);
};
std::span<const HudNotice> hud_notices();

}  // namespace kelbrin
