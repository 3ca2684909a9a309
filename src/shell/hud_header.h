// The top of the HUD: the four resources, the player's face and power.
#pragma once

#include <array>

#include "engine/chained.h"

namespace kelbrin {

class Label;
class CoverFace;

class HudHeader : public Chained<HudHeader> {
 public:
  static constexpr double HEIGHT = 168;

  HudHeader();
  std::string_view kind() const override { return "HudHeader"; }
  // Keeps away from what the device takes at the edges.
  void fit(Vec2 view, const Edges& safe);
  void refresh();

  Signal<std::string> resource_pressed;
  Signal<> avatar_pressed;

 private:
  void add_resource(size_t place);
  void add_badge();

  Control* row_;
  std::array<Label*, 4> amounts_;
  Control* badge_;
  CoverFace* face_;
  Label* power_;
  Control* vip_plate_;
  Label* vip_;
};

}  // namespace kelbrin
