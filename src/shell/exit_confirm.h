// The question whether to leave the game, above everything else.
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
  // Until it has faded away.
  bool is_open() const { return box_->visible(); }

 protected:
  void on_ready() override;

 private:
  Control* box_;  // covers the view
  Control* card_;
  Animation fade_;
};

}  // namespace kelbrin
