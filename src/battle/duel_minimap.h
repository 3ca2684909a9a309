// The whole arena in a corner of a duel: water, rock, both tanks, and what lies there to be picked
// up.
#pragma once

#include <vector>

#include "battle/duel_fx.h"
#include "battle/duel_seat.h"
#include "engine/control.h"

namespace kelbrin {

class DuelMinimap : public Control {
 public:
  static constexpr double WIDTH = 250, PAD = 8;  // of the diamond, and around it

  explicit DuelMinimap(DuelSeat seat);
  std::string_view kind() const override { return "DuelMinimap"; }

  // In cells of the map as it is shown.
  Vec2 me, foe;
  double my_heading = 0;
  bool foe_alive = true;
  std::vector<DuelFx::Item> items;

  Vec2 to_map(Vec2 point) const;

 protected:
  void on_frame(double seconds) override;
  void on_draw(Canvas& canvas) override;

 private:
  void paint_cells();

  DuelSeat seat_;
  Rect area_;  // that can be reached, with a margin
  TextureRef cells_;
  size_t restaged_ = 0;  // changes of the ground that the picture knows
};

}  // namespace kelbrin
