// The arrow that hops over the building where the player should go next.
#pragma once

#include "engine/element.h"

namespace kelbrin {

class GuideArrow : public Element {
 public:
  static constexpr double LIFT = 150, LOT_LIFT = 92;  // over a building, over an empty lot

  GuideArrow();
  std::string_view kind() const override { return "GuideArrow"; }

  // Points at a point of the field from that many view units above it.
  void show_at(Vec2 point, double lift);
  void zoom(double zoom);

 protected:
  void on_frame(double seconds) override;

 private:
  Element* arrow_;
  double lift_ = LIFT, clock_ = 0;
};

}  // namespace kelbrin
