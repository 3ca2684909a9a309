// Shells in flight, as they are seen. The host tells where each one is, late and unevenly; here
// they fly on evenly in between. The own ones leave the gun at once, before the host knows of them,
// and fly slowly until its account has caught up: then they hit when it says so.
//
// Places are those of the map as it is shown.
#pragma once

#include <vector>

#include "core/geometry.h"

namespace kelbrin {

class DuelShells {
 public:
  struct Shell {
    Vec2 at, way;
    int side = 0, star = 1;
    int tank = 0;      // kind, by its position in the tables
    double speed = 0;  // cells a second
    Vec2 told;         // where it is by the host's account
    // Of one that the host has not told of yet: cells until something stops it, and its age.
    double room = 0, age = 0;
    bool foreseen = false;
  };
  const std::vector<Shell>& all() const { return shells_; }

  // One that has just left the own gun; it ends after `room` cells, whatever the host says.
  void foresee(Shell shell, double room);
  // All shells of a snapshot, in the order in which they were fired.
  void take(std::vector<Shell> told);
  void step(double seconds);
  void clear() { shells_.clear(); }

 private:
  std::vector<Shell> shells_;
};

}  // namespace kelbrin
