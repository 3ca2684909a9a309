// What a building does for the player at each level, with all his bonuses: rows of its page.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "core/messages.h"

namespace kelbrin {

class GameCore;

struct BuildingEffect {
  Text label;
  std::string value;
};
std::vector<BuildingEffect> building_effects(const GameCore& core, std::string_view type,
                                             int64_t level);

}  // namespace kelbrin
