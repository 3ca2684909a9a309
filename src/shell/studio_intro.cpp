#include "shell/studio_intro.h"

#include "engine/app.h"
#include "game/remote_settings.h"
#include "shell/splash_screen.h"
#include "shell/web_page.h"

namespace kelbrin {

void StudioIntro::on_ready() {
  if (App* app = App::current()) app->quit_on_back(false);
  constexpr std::string_view SIGN = "ui/studio.png";
  const bool wanted = remote_settings().get_bool("intro", false) && Texture::exists(SIGN);
  if (TextureRef sign = wanted ? Texture::load(SIGN) : nullptr) {
    show(std::move(sign));
  } else {
    go_on();
  }
}

void StudioIntro::show(TextureRef sign) {
  WebPage::ready();
  Picture* picture = add<Picture>(std::move(sign))->fill()->opacity(0);
  picture->pivot(tree()->view_size() / 2)->scale(0.975);
  animate(this)
      .to(opacity_of(picture), 1, FADE_IN_SEC, Curve::SINE_OUT)
      .to(scale_of(picture), 1, FADE_IN_SEC + HOLD_SEC, Curve::QUADRATIC_OUT)
      .next()
      .to(opacity_of(picture), 0, FADE_OUT_SEC, Curve::SINE_IN)
      .then([this] { go_on(); });
}

void StudioIntro::go_on() {
  tree()->stage().change(SplashScreen::SCENE);
}

}  // namespace kelbrin
