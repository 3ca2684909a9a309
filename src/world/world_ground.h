// The ground of the world map, the board that it lies on and the table around. The world is level,
// so one rectangle under the ground's shader shows all of it; from afar a small picture lies over
// the map.
#pragma once

#include "draw/mesh.h"
#include "engine/element.h"
#include "engine/loader.h"

namespace kelbrin {

class WorldGround : public Element {
 public:
  static constexpr std::string_view SHADER = "world/ground";

  WorldGround();
  std::string_view kind() const override { return "WorldGround"; }
  // To load ahead.
  static Resources resources();

  void set_far(bool on) { whole_->visible(on); }

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  MeshRef rectangle_;
  Element* whole_;  // the picture of the map
};

}  // namespace kelbrin
