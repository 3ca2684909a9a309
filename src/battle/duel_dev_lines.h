// For developers: where the own gun points, here and on the host; the hulls as hits see them; where
// the foe really is; the points on the ground that decide about shells.
#pragma once

#include <functional>
#include <vector>

#include "duel/duel_sim.h"
#include "engine/element.h"

namespace kelbrin {

class DuelDevLines : public Element {
 public:
  // Everything as it is shown, in cells of the shown map.
  struct View {
    DuelBody me, foe;                    // the foe as the host reported it last
    double turret = 0, host_turret = 0;  // the own one
    Vec2 foe_shown;
    int weapon = 0;  // position in the tables
    std::vector<Vec2> shells;
    int ping = -1;  // ms; below 0: none
  };
  // Where does a straight shot end that may fly so far?
  using PathEnd = std::function<Vec2(Vec2 from, Vec2 way, double reach)>;

  DuelDevLines(const DuelSim& sim, PathEnd path_end, std::function<View()> view);
  std::string_view kind() const override { return "DuelDevLines"; }

 protected:
  void on_frame(double seconds) override;
  void on_draw(Canvas& canvas) override;

 private:
  Vec2 in_air(Vec2 point, double above = 0) const;
  void draw_gun(Canvas& canvas, double turret, const Color& color, bool shell_height) const;
  void draw_hull(Canvas& canvas, const DuelBody& body, double margin, const Color& color) const;
  void draw_dashes(Canvas& canvas, Vec2 from, Vec2 to, double above, const Color& color,
                   double width) const;

  const DuelSim& sim_;
  PathEnd path_end_;
  std::function<View()> look_;
  View view_;
};

}  // namespace kelbrin
