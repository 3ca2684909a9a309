// The living water of the painted base: meshes over its lakes and rivers, moved by two shaders.
// Whatever stands in the water or on its bank stays as it is painted.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "draw/material.h"
#include "draw/mesh.h"
#include "engine/element.h"
#include "engine/loader.h"
#include "fields/water_tuning.h"

namespace kelbrin {

class IsoV2BaseWater : public Element, public TunedWater {
 public:
  // Over a picture of that size; `folder` holds the maps of the water. Without them nothing is
  // drawn, and the painted water shows.
  IsoV2BaseWater(Vec2 picture_size, const std::string& folder);
  std::string_view kind() const override { return "IsoV2BaseWater"; }

  // The maps, to load them ahead.
  static Resources resources(const std::string& folder);
  void set_param(std::string_view name, double value) override;

 protected:
  void on_enter() override;
  void on_leave() override;

 private:
  void follow_switch();

  MaterialRef water_, current_;
};

}  // namespace kelbrin
