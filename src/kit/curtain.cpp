// The clouds that close and open, and the change of scene behind them.
#include "kit/curtain.h"

#include <algorithm>

#include "core/build_facts.h"
#include "core/log.h"
#include "engine/waits.h"
#include "kit/ui_layers.h"

namespace kelbrin {

namespace {
constexpr const char *LEFT_CLOUD = "ui/skin/cloud_left.png",
                     *RIGHT_CLOUD = "ui/skin/cloud_right.png";
constexpr PictureUse USE = PictureUse::UNSCALED;  // the screen is larger than they are
}  // namespace

CloudCurtain::CloudCurtain() : Layer(UiLayers::CLOUDS) {
  visible(false);
  const auto half = [this](const char* name) {
    return add<Picture>()->name(name)->picture_fit(PictureFit::STRETCH)->pointer(Pointer::STOP);
  };
  left_ = half("Left");
  right_ = half("Right");
}

Resources CloudCurtain::pictures() {
  return {{LEFT_CLOUD, USE}, {RIGHT_CLOUD, USE}};
}

void CloudCurtain::on_enter() {
  number(UiLayers::CLOUDS);
  tree()->view_resized.connect(this, &CloudCurtain::place_halves);
  const auto load = [this] { pictures_ = Loader::load(pictures()); };
  // In browsers they would keep the graphics card from what the start waits for.
  constexpr double AFTER_START = 2;  // seconds
  if (!pictures_) BROWSER_BUILD ? after(AFTER_START, load) : load();
}

Task<> CloudCurtain::close() {
  left_->texture(Texture::load(LEFT_CLOUD, USE));
  right_->texture(Texture::load(RIGHT_CLOUD, USE));
  closed_ = 0;
  place_halves();
  visible(true);
  co_await slide(1, CLOSE_SEC, Curve::SINE_OUT);
}

Task<> CloudCurtain::open() {
  co_await slide(0, OPEN_SEC, Curve::SINE_IN);
  visible(false);
}

Task<LoadingRef> CloudCurtain::close_for(Resources files, bool way_back) {
  if (!coming_ || files != wanted_) coming_ = Loader::load(files);
  wanted_ = std::move(files);
  co_await close();
  {
    const Loader::Rush rush;
    fetches_.begin();
    co_await until([this, way_back] { return coming_->done() || (!arrives() && way_back); });
  }
  if (!coming_->done()) co_return nullptr;
  co_return std::exchange(coming_, nullptr);
}

// Asked once a frame.
bool CloudCurtain::arrives() {
  if (!fetches_.in_vain(tree()->time().real)) return true;
  // Where all is at hand it only takes its time.
  return std::ranges::all_of(wanted_, [](const Resource& file) { return is_at_hand(file.path); });
}

Task<> CloudCurtain::slide(double closed, double seconds, Curve curve) {
  const auto move = [this](double way) {
    closed_ = way;
    place_halves();
  };
  Animation movement = animate(this);
  movement.to({this, "closed", [this] { return closed_; }, move}, closed, seconds, curve);
  co_await movement.ended();
}

// Square, as they are painted: what does not fit stays outside.
void CloudCurtain::place_halves() {
  const Vec2 view = tree()->view_size();
  const double reach = closed_ * SHARE * view.x, side = std::max(SHARE * view.x, view.y),
               top = (view.y - side) / 2;
  left_->place({reach - side, top, side, side});
  right_->place({view.x - reach, top, side, side});
}

// ── Change of scene ─────────────────────────────────────────────────────────────────────────────

Curtain::Curtain() {
  name("Curtain");
  pause(Pause::RUNS);
  clouds_ = add<CloudCurtain>();
}

Curtain* Curtain::find() {
  return Tree::running() ? Tree::current().root().child<Curtain>("Curtain") : nullptr;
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
  // What the scene needs stays until the scene holds it itself.
  const Scene& scene = *scenes().find(path);
  const LoadingRef resources = co_await clouds_->close_for(
      scene.resources ? scene.resources() : Resources{}, tree()->stage().scene());
  if (resources) {
    // The change comes at the end of this frame. A scene that cannot be built leaves the old one.
    tree()->stage().change(path);
    co_await frames(1 + SETTLE_FRAMES);
  }
  co_await clouds_->open();
  busy_ = false;
  if (!resources) given_up(path);
  idle();
}

}  // namespace kelbrin
