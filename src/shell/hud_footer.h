// The foot of the HUD: the switch between base and world, and the tabs of the pages.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/button.h"
#include "engine/containers.h"
#include "game/catalogue/pages.h"

namespace kelbrin {

class HudFooter : public Plate {
 public:
  HudFooter();
  std::string_view kind() const override { return "HudFooter"; }
  void fit(Vec2 view, const Edges& safe);

  // Offers the other field.
  void show_world(bool on);
  void lock(bool on) { toggle_->disabled(on); }
  Button* toggle() const { return toggle_; }
  // Null when no tab opens that page.
  Button* tab(std::string_view screen) const;

  Signal<> toggle_pressed;
  Signal<PageName> tab_pressed;

 private:
  Control* room_;
  Button* toggle_;
  struct Tab {
    PageName screen;
    Button* button;
  };
  std::vector<Tab> tabs_;
};

}  // namespace kelbrin
