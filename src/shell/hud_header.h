// The top of the HUD: the four resources, the player's face and power.
#pragma once

#include <array>

#include "engine/control.h"

namespace kelbrin {

class Button;
class CoverFace;
class Label;

class HudHeader : public Control {
 public:
  HudHeader();
  std::string_view kind() const override { return "HudHeader"; }
  void fit(Vec2 view, const Edges& safe);
  void refresh();

  // Where the amount of a resource stands; of gold for an unknown id.
  Control* amount(std::string_view resource) const;
  Control* face() const { return badge_; }

  Signal<std::string> resource_pressed;
  Signal<> avatar_pressed, store_pressed;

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
