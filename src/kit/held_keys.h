// Which keys the player holds down, for whatever is steered with them. Keys that a text field takes
// do not count. It also listens while the game is held, or a key let go meanwhile would steer on.
#pragma once

#include <set>

#include "engine/element.h"
#include "engine/input.h"

namespace kelbrin {

class HeldKeys : public Element {
 public:
  HeldKeys() { pause(Pause::RUNS)->unhandled_input(true); }
  std::string_view kind() const override { return "HeldKeys"; }

  bool holds(Key key) const { return held_.contains(key); }
  // By the arrows or W, A, S and D: right and down, each from -1 to 1.
  Vec2 way() const;

 protected:
  void on_enter() override;
  void on_unhandled_input(InputEvent& event) override;

 private:
  std::set<Key> held_;
};

}  // namespace kelbrin
