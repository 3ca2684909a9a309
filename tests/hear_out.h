// Waiting for a server that is a while away.
#pragma once

#include <optional>

#include "core/task.h"
#include "game/game.h"

namespace kelbrin {

// Answered when the server has taken in all that was sent before: false when the link broke
// meanwhile.
inline Task<> hear_out(Game& game, std::optional<bool>& heard) {
  heard = (co_await game.request("tip_seen", {{"quiet", true}})).ok();
}

}  // namespace kelbrin
