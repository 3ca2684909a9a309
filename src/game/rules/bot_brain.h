// Plays an ordinary player's state through the command table, to fill the shared world.
#pragma once

#include <cstdint>

namespace kelbrin {

class GameCore;

namespace BotBrain {

// Turns a state into a bot's; the number spreads timing and choices between bots.
void make(GameCore& core, int64_t number, int64_t alliance);
bool is_bot(const GameCore& core);
bool awake(const GameCore& core);
// Looks at the game when it is time to; true when the bot played.
bool tick(GameCore& core);
void play(GameCore& core);

}  // namespace BotBrain
}  // namespace kelbrin
