// An animated part of a building: a wheel, a pump, a crane's hook.
#pragma once

#include "engine/sprite.h"
#include "fields/building_art.h"

namespace kelbrin {

class BuildingPart : public Sprite {
 public:
  // `body_corner` is the top left corner of the body's picture in the parent's coordinates.
  BuildingPart(const BuildingArt::Part& part, Vec2 body_corner);
  std::string_view kind() const override { return "BuildingPart"; }

  // The frame shown after that time.
  static int frame_at(const BuildingArt::Part& part, double seconds);

 protected:
  void on_frame(double seconds) override;

 private:
  const BuildingArt::Part& part_;  // of the manifest, which stays
  double clock_;
};

}  // namespace kelbrin
