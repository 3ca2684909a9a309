// A tank on the battlefield: a picture of its kind's model, drawn anew when the tank turns, with a
// ring under the foe. The own tank is blue whatever its paint.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "battle/duel_tank_effect.h"
#include "draw/model_view.h"
#include "duel/duel_effects.h"
#include "duel/duel_map.h"
#include "engine/element.h"
#include "shell/web_page.h"

namespace kelbrin {

// The model as the field sees it, in an off-screen picture.
class DuelTankPicture {
 public:
  static constexpr double SIZE = 256;  // field px a side

  explicit DuelTankPicture(ModelRef model);
  // Answers whether the picture is another one now.
  bool pose(double heading, double turret);
  const TextureRef& texture() const { return view_.texture(); }
  // The graphics card has lost the picture: pose it again.
  Signal<>& lost() { return view_.lost(); }
  void forget() { drawn_ = false; }

 private:
  ModelView view_;
  bool drawn_ = false;
};

class DuelTankView : public Element, public HasFoot {
 public:
  static constexpr Color MINE{0.3f, 0.6f, 1, 0.9f}, FOE{1, 0.35f, 0.3f, 0.85f};

  // The hull's length is in cells.
  DuelTankView(const DuelMap& map, std::string_view tank, double hull_length, bool mine);
  std::string_view kind() const override { return "DuelTankView"; }

  // As shown: a map point and directions on the grid.
  void place(Vec2 at, double heading, double turret);
  Vec2 at() const { return at_; }
  double turret() const { return turret_; }
  // Where it is seen to stand, in this element's coordinates: the ground may be raised.
  Vec2 foot() const override;
  // It has been hit: a white flash.
  void hit() { flash_ = FLASH; }
  // A shot, its own or another's, throws it back by so many px before it settles again.
  void jolt(Vec2 by) { jolt_ = by; }

  int hp = 100;  // 0: a wreck
  std::vector<DuelEffects::Active> effects;

 protected:
  void on_frame(double seconds) override;
  void on_draw(Canvas& canvas) override;

 private:
  static constexpr double FLASH = 0.18;  // seconds
  Color paint() const;
  void show_effects(double seconds);

  const DuelMap& map_;
  bool mine_;
  double ring_;  // half its width, px
  DuelTankPicture picture_;
  MaterialRef material_;
  Vec2 at_;
  double heading_ = 0, turret_ = 0, flash_ = 0, clock_ = 0;
  // By the visual effect: two that look alike show once.
  std::map<std::string, DuelTankEffect*, std::less<>> shown_;
  std::optional<Vec2> last_;  // place on the screen
  Vec2 speed_;                // px a second, smoothed
  Vec2 jolt_;
};

}  // namespace kelbrin
