// Hides changes of scene and field behind two halves of a cloud.
#pragma once

#include <string>

#include "core/message_id.h"
#include "core/page.h"
#include "engine/animation.h"
#include "engine/layer.h"
#include "engine/loader.h"
#include "engine/picture.h"

namespace kelbrin {

class CloudCurtain : public Layer {
 public:
  static constexpr double CLOSE_SEC = 0.35;
  static constexpr double OPEN_SEC = 0.5;
  static constexpr double SHARE = 0.9;  // of the width is covered by each half
  // What the player is told when they open again over what was there before.
  static constexpr MessageId GIVEN_UP = "No connection: not all has loaded. Please try later."_t;

  CloudCurtain();
  std::string_view kind() const override { return "CloudCurtain"; }
  static Resources pictures();

  // Both return when the movement has ended.
  Task<> close();
  Task<> open();
  // Closes while these load, and waits for them. They may come over a network: null when nothing
  // arrives any more and there is a way back. What has come is kept for the next try.
  Task<LoadingRef> close_for(Resources files, bool way_back = true);

 protected:
  // Puts itself on the layer of field changes, and has its large pictures loaded meanwhile.
  void on_enter() override;

 private:
  Task<> slide(double closed, double seconds, Curve curve);
  void place_halves();
  bool arrives();
  Picture* left_;
  Picture* right_;
  LoadingRef pictures_;
  double closed_ = 0;  // share of the way

  Resources wanted_;
  LoadingRef coming_;  // of the wanted ones, until they have come
  FetchWatch fetches_;
};

// The service that changes the whole scene. It stays when scenes go.
class Curtain : public Element {
 public:
  static constexpr int SETTLE_FRAMES = 3;  // that the new scene runs before anybody sees it

  Curtain();
  std::string_view kind() const override { return "Curtain"; }
  // The one of the running tree; null when there is none.
  static Curtain* find();

  // Ignored while a change runs. A scene that cannot be built leaves the old one in place.
  void change_scene(std::string path);
  bool busy() const { return busy_; }

  Signal<> idle;  // a change has ended
  // What the scene of that path needs does not arrive: the old one is still there.
  Signal<const std::string&> given_up;

 protected:
  void on_ready() override;

 private:
  Task<> change(std::string path);
  CloudCurtain* clouds_;
  bool busy_ = false;
};

}  // namespace kelbrin
