// The question whether to leave the game, above everything else. It also runs while the game is
// held, and then answers the back action itself.
#pragma once

#include "engine/animation.h"
#include "engine/control.h"
#include "engine/layer.h"

namespace kelbrin {

class ExitConfirm : public Layer {
 public:
  static constexpr double FADE_SEC = 0.22;

  ExitConfirm();
  std::string_view kind() const override { return "ExitConfirm"; }

  void show_dialog();
  void hide_dialog();
  // For the back action, whose sources may all speak in one frame.
  void toggle();
  // Until it has faded away.
  bool is_open() const { return box_->visible(); }

 protected:
  void on_ready() override;
  void on_unhandled_input(InputEvent& event) override;

 private:
  Control* box_;  // covers the view
  Control* card_;
  Animation fade_;
  uint64_t toggled_ = 0;  // the frame
};

}  // namespace kelbrin
