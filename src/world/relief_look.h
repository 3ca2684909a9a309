// The relief world: hills and ridges, woods, lakes and rivers, and roads with bridges.
#pragma once

#include "world/relief_land.h"
#include "world/relief_roads.h"
#include "world/world_look.h"

namespace kelbrin {

class ReliefLook : public WorldLook {
 public:
  ReliefLook();
  static Resources resources();

  const GroundLook& ground() const override { return ground_; }
  const std::vector<WorldDecor>& decor() const override { return decor_; }
  bool drives_among_things() const override { return true; }
  Footing footing(Vec2 point) const override;

 private:
  GroundLook make_ground() const;

  ReliefLand land_;
  ReliefRoads roads_;
  GroundLook ground_;
  std::vector<WorldDecor> decor_;
};

}  // namespace kelbrin
