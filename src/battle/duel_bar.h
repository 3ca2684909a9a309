// The bar across the top of a duel: names, connections, hit points, stars, what runs on the tanks,
// the clock, and short notices below it. The own side is blue and on the left, whichever side it
// plays.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "duel/duel_effects.h"
#include "engine/control.h"

namespace kelbrin {

namespace DuelColors {
inline constexpr Color ME{0.35f, 0.65f, 1}, FOE{1, 0.38f, 0.32f}, READY{0.35f, 1, 0.45f},
    RELOADING{1, 0.82f, 0.3f}, BAD{1, 0.2f, 0.15f};
}

class DuelBar : public Control {
 public:
  static constexpr double HEIGHT = 150;  // below the notch

  DuelBar();
  std::string_view kind() const override { return "DuelBar"; }

  struct Side {
    std::string name;
    int hp = 100, most_hp = 100, star = 1;
    int ping = -1;  // ms; below 0: not measured
    std::vector<DuelEffects::Active> effects;
    double seen_hp = 0;  // what was lost stays in sight for a moment
  };
  Side me, foe;
  bool show_ping = true;
  bool fighting = true;   // hit points that run out are an alarm
  double seconds = 0;     // of the fight
  double inset = 0;       // height of the notch
  double free_width = 0;  // below the bar, between what else stands there

  // Replaces the one before.
  void notice(std::string text);

 protected:
  void on_frame(double seconds) override;
  void on_draw(Canvas& canvas) override;

 private:
  void draw_hp(Canvas& canvas, const Rect& rect, const Side& side, const Color& color,
               bool from_right) const;
  void draw_effects(Canvas& canvas, const Side& side, double x, int way) const;
  void draw_ping(Canvas& canvas, Vec2 at, int ping) const;

  std::string notice_;
  double notice_left_ = 0, clock_ = 0;
};

}  // namespace kelbrin
