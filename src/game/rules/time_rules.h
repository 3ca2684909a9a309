// What changes with time alone, without a command or an end that a rule brings about: another day,
// a boost that has run out. `Game` tells it as ChangeTopic::TIME.
#pragma once

namespace kelbrin {

class GameCore;

namespace TimeRules {

// The next moment of the game's clock at which something does.
double next_change(const GameCore& core);

}  // namespace TimeRules
}  // namespace kelbrin
