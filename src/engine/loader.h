// Work beside the main thread: single functions, and lists of pictures, models, sounds and shaders
// to have ready. Everything ends on the main thread, in `Loader::poll`. Where there are no threads,
// poll does the work in slices.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/owner.h"
#include "core/signal.h"
#include "draw/texture.h"

namespace kelbrin {

// One function on its way. When `done` answers yes, all it has written can be read.
class BackgroundTask : public Owner {
 public:
  const std::string& name() const { return name_; }
  bool done() const { return done_.load(std::memory_order_acquire); }
  // Set by the function itself, 0 to 1.
  void set_progress(double progress) { progress_.store(progress, std::memory_order_relaxed); }
  double progress() const { return done() ? 1 : progress_.load(std::memory_order_relaxed); }
  // Blocks until it is done; runs it right here when nobody has begun.
  void join();

  // On the main thread, once.
  Signal<> finished;

 private:
  friend struct LoaderWork;
  std::string name_;
  std::function<void(BackgroundTask&)> work_;
  std::string file_;  // the packaged file that it is about
  std::atomic<bool> taken_{false}, done_{false};
  std::atomic<double> progress_{0};
};
using BackgroundTaskRef = std::shared_ptr<BackgroundTask>;

// A packaged file to have ready. What it is shows in the ending of its path: models (.glb), sounds
// (.wav), shaders (.glsl), tables (.json), else pictures.
//   Resource("iso_v2/art/vehicles/tank_heavy_body.png", PictureUse::TAPPED)
struct Resource {
  Resource(std::string path, PictureUse use = PictureUse::SCALED)
      : path(std::move(path)), use(use) {}
  Resource(const char* path, PictureUse use = PictureUse::SCALED) : path(path), use(use) {}
  Resource(std::string_view path, PictureUse use = PictureUse::SCALED) : path(path), use(use) {}
  auto operator<=>(const Resource&) const = default;

  std::string path;
  PictureUse use;
};
using Resources = std::vector<Resource>;

// A list of resources on its way. Whoever holds it holds what was loaded, so that later uses are
// instant: pictures lie on the graphics card, shaders are compiled.
class Loading {
 public:
  bool done() const { return left_ == 0; }
  double progress() const { return total_ ? 1.0 - double(left_) / total_ : 1; }
  // Paths that could not be loaded.
  const std::vector<std::string>& failed() const { return failed_; }

  Signal<> finished;

 private:
  friend struct LoaderWork;
  size_t total_ = 0, left_ = 0;
  std::vector<std::string> failed_;
  std::vector<std::shared_ptr<const void>> held_;
};
using LoadingRef = std::shared_ptr<Loading>;

namespace Loader {

// Work about a packaged file names it: browsers fetch it before the work begins.
BackgroundTaskRef run(std::string name, std::function<void(BackgroundTask&)> work,
                      bool urgent = false, std::string_view file = {});

LoadingRef load(const Resources& resources);

// Once a frame on the main thread: raises the signals of what is finished and makes what has come
// ready to be drawn, as much as fits into the time.
void poll(double seconds = 0.004);

// While one of these lives everything waits for files, and nothing moves but a loading bar, if
// anything: frames may take long, and loading may take most of them.
class Rush {
 public:
  static constexpr double FRAME = 0.1;  // seconds
  static bool on() { return alive_ > 0; }

  Rush() { ++alive_; }
  ~Rush() { --alive_; }
  Rush(const Rush&) = delete;
  Rush& operator=(const Rush&) = delete;

 private:
  static inline int alive_ = 0;
};

// Drops work that nobody has begun, waits for the rest and ends the threads.
void stop();

}  // namespace Loader

}  // namespace kelbrin
