// Shows on a live server that commands arrive and change the shared world ("--net-demo",
// "--net-demo-march"); what happens goes to the log.
#pragma once

#include "core/task.h"

namespace kelbrin {
class Game;
class GameLink;
}  // namespace kelbrin

namespace kelbrin::Demonstration {

// Marches on a weak camp near the player's home.
Task<> march(GameLink& link, Game& game, FrameWaits& waits);
void log_world(Game& game);

}  // namespace kelbrin::Demonstration
