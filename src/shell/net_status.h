// Tells the player that the game server is silent: first a turning ring, then the game stands
// still, then a dialog. It lies above every scene and outlives them.
#pragma once

#include "engine/animation.h"
#include "engine/label.h"
#include "engine/layer.h"
#include "engine/picture.h"
#include "online/session.h"

namespace kelbrin {

class NetStatus : public Layer {
 public:
  // Seconds of silence.
  static constexpr double LOADER_AFTER = 2, PAUSE_AFTER = 5, DIALOG_AFTER = 10;
  static constexpr double SPIN_SPEED = 1.2;  // turns a second

  NetStatus();
  std::string_view kind() const override { return "NetStatus"; }
  // Every frame: how long the server has been silent, what keeps the player out, and the time since
  // the last frame.
  void show_state(double silence, Session::Obstacle obstacle, double seconds);

  Signal<> retry_chosen;

 private:
  void build_dialog();
  void show_dialog(double silence);
  void hide_dialog();
  void hold_game(bool on);

  Control* sign_;  // the ring's plate
  Picture* loader_;
  Control* dialog_;
  Label* reason_;
  Control* buttons_;
  Animation fade_;
  bool stalled_ = false, holds_game_ = false;
};

}  // namespace kelbrin
