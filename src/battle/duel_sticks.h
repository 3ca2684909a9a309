// A duel with two thumbs: the left half of the screen drives, the right half aims and shoots when
// the thumb is lifted. A stick appears where the thumb lands and follows it when it goes too far.
#pragma once

#include <vector>

#include "battle/duel_controls.h"

namespace kelbrin {

class DuelStick : public Control {
 public:
  struct Look {
    bool left_half = true;  // the half of the screen in which it can begin
    double reach = 60;      // view units to its full value
    double ring = 60;       // radius, and how far the thumb gets from the base
    double dead = 0;        // shorter values count as none
  };
  explicit DuelStick(const Look& look);
  std::string_view kind() const override { return "DuelStick"; }

  std::vector<Weak<Control>> blocked;
  void color(const Color& color);
  void rest_at(Vec2 place);

  Vec2 value() const;
  bool pressed() const { return pressed_; }
  // As if a thumb held it.
  void hold(Vec2 base, Vec2 way = {});
  void let_go();
  Signal<> released;

 protected:
  void on_early_input(InputEvent& event) override;
  void on_draw(Canvas& canvas) override;

 private:
  static constexpr int NOBODY = -1;
  bool can_begin(Vec2 at) const;
  void draw_sign(Canvas& canvas) const;

  Look look_;
  Color color_;
  Vec2 rest_, base_, thumb_;
  bool pressed_ = false;
  int finger_ = NOBODY;
};

class DuelSticks : public DuelControls {
 public:
  DuelSticks();
  std::string_view kind() const override { return "DuelSticks"; }

  Text hint() const override;
  void build(Vec2 view, const Edges& insets) override;
  void block(Control& control) override;
  Vec2 drive() override { return drive_->value(); }
  Vec2 aim(Vec2) override { return aim_->value(); }
  void probe_drive(Vec2 way) override;
  void probe_aim(Vec2 at, Vec2 way) override { aim_->hold(at, way); }
  void probe_let_go() override { aim_->let_go(); }
  void stop() override;

 protected:
  void on_frame(double seconds) override;

 private:
  DuelStick *drive_, *aim_;
};

}  // namespace kelbrin
