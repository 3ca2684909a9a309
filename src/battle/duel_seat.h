// From which side a player looks at the duel. Simulation and host count in cells of the host's map;
// side 1 sees it turned by half a turn, so that both players drive up the screen.
#pragma once

#include "duel/duel_sim.h"

namespace kelbrin {

struct DuelSeat {
  const DuelSim* sim;
  int side = 0;

  // All of them are their own inverse.
  Vec2 point(Vec2 point) const { return side == 1 ? sim->mirror_point(point) : point; }
  double angle(double angle) const { return side == 1 ? DuelSim::mirror_angle(angle) : angle; }
  Vec2 way(Vec2 way) const { return side == 1 ? -way : way; }
  // The placed object that is shown in place of one of the simulation.
  int row(int object) const {
    const int mirrored = side == 1 ? sim->map().mirror_row(object) : -1;
    return mirrored >= 0 ? mirrored : object;
  }
  // A tank's body as it is shown.
  DuelBody body(DuelBody body) const {
    body.pos = point(body.pos);
    body.heading = angle(body.heading);
    return body;
  }
};

}  // namespace kelbrin
