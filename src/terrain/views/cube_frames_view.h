// A red box over everything that stands on the map, as high as it is: what closes which cells.
#pragma once

#include "engine/element.h"

namespace kelbrin {

struct IsoObject;

class IsoV2CubeFramesView : public Element {
 public:
  std::string_view kind() const override { return "IsoV2CubeFramesView"; }

  // How high a thing's box is, in whole levels: from its picture.
  static int box_height(const IsoObject& object);

 protected:
  void on_enter() override { join("iso_v2_redraw"); }
  void on_draw(Canvas& canvas) override;
};

}  // namespace kelbrin
