// The first scene. Shows the studio's sign where the server's settings ask for it, and goes on to
// the splash.
#pragma once

#include "engine/element.h"
#include "engine/picture.h"

namespace kelbrin {

class StudioIntro : public Element {
 public:
  static constexpr std::string_view SCENE = "screens/studio_intro";
  static constexpr double INTRO_SEC = 3, FADE_IN_SEC = 0.55, FADE_OUT_SEC = 0.7;
  static constexpr double HOLD_SEC = INTRO_SEC - FADE_IN_SEC - FADE_OUT_SEC;

  std::string_view kind() const override { return "StudioIntroScreen"; }

 protected:
  void on_ready() override;

 private:
  void show(TextureRef sign);
  void go_on();
};

}  // namespace kelbrin
