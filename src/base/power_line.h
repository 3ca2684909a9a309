// The wires that hang from the power plant along its pylons. They and the pylons are seen only
// while the plant's plot is in use.
#pragma once

#include <vector>

#include "engine/element.h"

namespace kelbrin {

class IsoV2Terrain;

class PowerLine {
 public:
  static constexpr std::string_view PLANT = "power";  // its plot

  // Hangs the wires among the objects of a field; on a map without pylons there are none.
  PowerLine(Element& field, const IsoV2Terrain& terrain);
  void refresh(bool plant_in_use);

 private:
  Element& field_;
  std::vector<Element*> spans_;
};

}  // namespace kelbrin
