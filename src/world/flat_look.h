// The flat world: one meadow on a board.
#pragma once

#include "world/world_look.h"

namespace kelbrin {

class FlatLook : public WorldLook {
 public:
  FlatLook();
  static Resources resources();

  const GroundLook& ground() const override { return ground_; }
  const std::vector<WorldDecor>& decor() const override { return decor_; }
  bool drives_among_things() const override { return false; }
  Footing footing(Vec2 /*point*/) const override { return {}; }

 private:
  GroundLook ground_;
  std::vector<WorldDecor> decor_;
};

}  // namespace kelbrin
