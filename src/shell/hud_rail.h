// The buttons at the right edge of the HUD: a picture with its caption on the plate's foot.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/button.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/picture.h"
#include "game/catalogue/pages.h"

namespace kelbrin {

class RailButton : public Button {
 public:
  static constexpr double SIDE = 84;

  RailButton(Text caption, std::string_view picture);
  std::string_view kind() const override { return "RailButton"; }
  // Whatever is put between the plate and the caption lies before or behind this picture.
  Picture* picture() const { return picture_; }

 private:
  Picture* picture_;
};

class HudRail : public Column {
 public:
  static constexpr PageName BATTLES = "screen.hunt";

  HudRail();
  std::string_view kind() const override { return "HudRail"; }
  // Null when none opens that page.
  RailButton* button(std::string_view screen) const;

  Signal<PageName> pressed;

 protected:
  void on_ready() override;

 private:
  void show_developer_badge();

  struct Entry {
    PageName screen;
    RailButton* button;
  };
  std::vector<Entry> buttons_;
  Button* developer_ = nullptr;  // made when somebody may use it
};

}  // namespace kelbrin
