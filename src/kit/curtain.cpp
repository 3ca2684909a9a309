// The clouds that close and open, and the change of scene behind them.
#include "kit/curtain.h"

#include "core/log.h"
#include "engine/waits.h"
#include "kit/ui_layers.h"

namespace kelbrin {

namespace {
constexpr const char *LEFT_CLOUD = "ui/skin/cloud_left.png",
                     *RIGHT_CLOUD = "ui/skin/cloud_right.png";
}

CloudCurtain::CloudCurtain() : Layer(UiLayers::CLOUDS) {
  visible(false);
  const auto half = [this](const char* name) {
    return add<Picture>()->name(name)->picture_fit(PictureFit::STRETCH)->pointer(Pointer::STOP);
  };
  left_ = half("Left");
  right_ = half("Right");
}

void CloudCurtain::on_enter() {
  number(UiLayers::CLOUDS);
  if (!pictures_) pictures_ = Loader::load({LEFT_CLOUD, RIGHT_CLOUD});
}

Task<> CloudCurtain::close() {
  const Vec2 screen = tree()->view_size();
  const double width = SHARE * screen.x;
  left_->texture(Texture::load(LEFT_CLOUD));
  right_->texture(Texture::load(RIGHT_CLOUD));
  left_->place({-width, 0, width, screen.y});
  right_->place({screen.x, 0, width, screen.y});
  visible(true);
  co_await slide(0, screen.x - width, CLOSE_SEC, Curve::SINE_OUT);
}

Task<> CloudCurtain::open() {
  co_await slide(-left_->size().x, tree()->view_size().x, OPEN_SEC, Curve::SINE_IN);
  visible(false);
}

// Positions of controls follow their offsets, so both edges of each half move.
Task<> CloudCurtain::slide(double left, double right, double seconds, Curve curve) {
  const double width = left_->size().x;
  Animation movement = animate(this)
                           .to(left_of(left_), left, seconds, curve)
                           .to(right_of(left_), left + width, seconds, curve)
                           .to(left_of(right_), right, seconds, curve)
                           .to(right_of(right_), right + width, seconds, curve);
  co_await movement.ended();
}

// ── Change of scene ──────────────────────────────────────────────────────────────────────────────

Curtain::Curtain() {
  name("Curtain");
  pause(Pause::RUNS);
  clouds_ = add<CloudCurtain>();
}

void Curtain::on_ready() {
  // The clouds have put themselves below the overlays that a change of scene must cover.
  clouds_->number(UiLayers::CURTAIN);
}

void Curtain::change_scene(std::string path) {
  if (busy_) return;
  if (!scenes().exists(path)) {
    log_error("scene", "no scene " + path);
    return;
  }
  busy_ = true;
  start(change(std::move(path)));
}

Task<> Curtain::change(std::string path) {
  co_await clouds_->close();
  // The change comes at the end of this frame. A scene that cannot be built leaves the old one.
  tree()->stage().change(path);
  co_await frames(1 + SETTLE_FRAMES);
  co_await clouds_->open();
  busy_ = false;
  idle();
}

}  // namespace kelbrin
