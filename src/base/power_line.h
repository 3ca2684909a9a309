// The wires that hang from the power plant along its pylons. They and the pylons are seen only
// while the plant's plot is in use.
#pragma once

#include <vector>

#include "engine/element.h"

namespace kelbrin {

class PowerLine {
 public:
  // Hangs the wires among the objects of a field; on a map without pylons there are none.
  explicit PowerLine(Element& field);
  void refresh();

 private:
  Element& field_;
  std::vector<Element*> spans_;
};

}  // namespace kelbrin
