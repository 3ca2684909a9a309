// A short text over everything that is open: refusals, notices. A new one replaces the old at once.
// In between stands what the player waits for.
#pragma once

#include <string>
#include <string_view>

#include "engine/animation.h"
#include "engine/containers.h"
#include "engine/label.h"
#include "engine/layer.h"

namespace kelbrin {

class Toast : public Layer {
 public:
  static constexpr double SHORT = 3, LONG = 5, FADE = 0.4;  // seconds

  Toast();
  std::string_view kind() const override { return "Toast"; }
  void show(std::string_view text, double seconds = LONG);
  // Until another one is kept, or none. Windows, cards and the HUD cover it.
  void keep(std::string_view text);
  void fit(const Rect& room);

 private:
  void stand();
  int top_layer() const;
  void lift_above_keyboard();

  std::string kept_;
  bool passing_ = false;  // another text is shown
  Rect rest_;             // where it stands while no keyboard is up
  Container* room_;
  Panel* card_;
  Label* text_;
  Animation fade_;
};

}  // namespace kelbrin
