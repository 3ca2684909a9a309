// What can be chosen on the world map, by key, and what its card says.
//
// Keys: "home"; "p:" and the id of another player; "m" and the id of an own squad; the id of a
// site.
#pragma once

#include <string_view>

#include "game/records.h"
#include "world/world_popup.h"

namespace kelbrin {

class GameCore;
class Net;

namespace WorldKeys {
inline constexpr std::string_view HOME = "home", PLAYER = "p:", MARCH = "m";

inline bool is_player(std::string_view key) {
  return key.starts_with(PLAYER);
}
inline bool is_march(std::string_view key) {
  return key.starts_with(MARCH);
}
}  // namespace WorldKeys

namespace WorldCards {

// Without a title when the thing is not, or no longer, there.
CardContent describe(std::string_view key, const GameCore& core, const Net& net, double zoom);
// The player's squad of that key, or an empty record.
View<March> march_of(const GameCore& core, std::string_view key);

}  // namespace WorldCards
}  // namespace kelbrin
