// What a bot knows in one step; shared by the two files of its class only.
#pragma once

#include "duel/duel_bot.h"

namespace kelbrin {

struct DuelBot::View {
  View(const DuelSim& sim, int side, double dt)
      : sim(sim),
        side(side),
        dt(dt),
        me(sim.tanks[side]),
        foe(sim.tanks[1 - side]),
        weapon(sim.weapon_of(me)),
        distance(me.pos.distance(foe.pos)),
        to_foe((foe.pos - me.pos).normalized()) {}

  // Does the largest tank fit at an offset from here?
  bool has_room(Vec2 by) const {
    return sim.grid().fits(me.pos + by, sim.tables().largest_bound / 2);
  }

  const DuelSim& sim;
  int side;
  double dt;
  const DuelTankState &me, &foe;
  const DuelWeapon& weapon;
  double distance;
  Vec2 to_foe;
  double keep = 0;  // fighting distance
  bool sees = false, still = false, on_fire = false;
};

}  // namespace kelbrin
