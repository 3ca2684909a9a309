// What a player does in a duel, whatever he holds: where to drive, where to aim, when to shoot. The
// two forms are two sticks for thumbs (duel_sticks.h) and keys with mouse (duel_keys.h).
#pragma once

#include <memory>

#include "engine/control.h"

namespace kelbrin {

class DuelControls : public Control {
 public:
  // The form that fits the platform; null when there is none.
  static std::unique_ptr<DuelControls> make();

  DuelControls();
  std::string_view kind() const override { return "DuelControls"; }

  // What it asks for is granted only when the weapon is ready.
  Signal<> fire;
  // Does `drive` answer turn and speed, each from -1 to 1, instead of a way on the screen?
  bool tank_drive = false;
  double ready_share = 1;  // of the own weapon, 0 to 1

  // How it is used, in a few words; shown before the fight.
  virtual Text hint() const { return {}; }
  // Puts hints into the part of the view that is free.
  virtual void build(Vec2 /*view*/, const Edges& /*insets*/) {}
  // Touches on these controls, or right beside them, do not drive or aim.
  virtual void block(Control& /*control*/) {}

  virtual Vec2 drive() { return {}; }
  // On the screen, given the tank's place there; it counts when longer than 0.3.
  virtual Vec2 aim(Vec2 /*tank_at*/) { return {}; }

  // For screenshot runs: as if a player held it so. Zero lets go of the drive.
  virtual void probe_drive(Vec2 /*way*/) {}
  virtual void probe_aim(Vec2 /*at*/, Vec2 /*way*/) {}
  virtual void probe_let_go() {}

  // The fight is over.
  virtual void stop();
};

// Registers both forms.
void add_duel_controls();

}  // namespace kelbrin
