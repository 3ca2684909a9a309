// The half of the alliance rules behind the help requests, called only by the other half.
#pragma once

namespace kelbrin {

class GameCore;

namespace AllianceHelp {

// Lets the help that arrived shorten the player's timers.
void tick(GameCore& core);
// Takes the player's requests off the shared board.
void withdraw(GameCore& core);

}  // namespace AllianceHelp
}  // namespace kelbrin
