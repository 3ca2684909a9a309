// A duel with keys and mouse: W, A, S, D or the arrows drive, the gun follows the mouse, its left
// button or the space bar shoots, again and again while it is held.
#pragma once

#include "battle/duel_controls.h"
#include "kit/held_keys.h"

namespace kelbrin {

class DuelKeys : public DuelControls {
 public:
  DuelKeys();
  std::string_view kind() const override { return "DuelKeys"; }

  Text hint() const override;
  Vec2 drive() override;
  Vec2 aim(Vec2 tank_at) override;
  void probe_drive(Vec2 way) override { probed_drive_ = way; }
  void probe_aim(Vec2 at, Vec2 way) override;
  void probe_let_go() override;

 protected:
  void on_enter() override;
  void on_frame(double seconds) override;
  void on_unhandled_input(InputEvent& event) override;

 private:
  HeldKeys* keys_;
  bool shooting_ = false;
  Vec2 probed_drive_, probed_aim_;
};

}  // namespace kelbrin
