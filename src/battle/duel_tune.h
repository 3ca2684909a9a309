// What developers may change about the picture of all duels. It lives beside the scenes, made when
// it is first asked for.
#pragma once

#include "engine/element.h"

namespace kelbrin {

class DuelTune : public Element {
 public:
  static DuelTune& now();
  std::string_view kind() const override { return "DuelTune"; }

  static constexpr double FLIGHT = 0.7;
  double flight = FLIGHT;  // height of shells and beams above the plateau, in levels
  double turret_fix = 0;   // added to the angle of every turret, to find a model's true forward
  bool lines = false;      // where guns point and hulls are hit
};

}  // namespace kelbrin
