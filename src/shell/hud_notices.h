// What waits for the player behind the buttons of the HUD.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

namespace kelbrin {

class GameCore;

struct HudNotice {
  std::string_view place;  // screen id of the button that carries the mark
  bool number;             // shows how many, else only that there is something
  int64_t (*count)(const GameCore& core);
};
std::span<const HudNotice> hud_notices();

}  // namespace kelbrin
