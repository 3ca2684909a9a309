// What the match host believes of the pose that a player's program reports for its own tank: no
// more than the tank could have driven and turned since the last report, never through walls, never
// through the foe.
#pragma once

#include <optional>
#include <string>

#include "duel/duel_sim.h"

namespace kelbrin {

// What is left of a tank's motion: cells to drive, radians to turn hull and turret.
struct MoveBudget {
  static constexpr double SLACK = 1.25;  // refills this much faster than the tank moves
  static constexpr double CAP = 1.5;     // and holds this many seconds of motion

  double move = 0, turn = 0, tower = 0;
};

// Numbers that a message lacked are missing here.
struct WantedPose {
  std::optional<Vec2> pos;
  std::optional<double> heading, turret;
};

// Moves the tank as far as it is allowed, `gap` seconds after the last report. Answers why it fell
// short: "", "speed", "wall" or "speed+wall".
std::string accept_pose(DuelSim& sim, int side, const WantedPose& wanted, double gap,
                        std::optional<MoveBudget>& budget);

}  // namespace kelbrin
