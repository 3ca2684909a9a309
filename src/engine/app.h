// The program with a picture: a window (or none), the tree, and the loop that runs them.
//
//   int main() {
//     auto app = App::open({.title = "Kelbrin"});
//     if (!app) return 1;
//     app->tree().stage().change("screens/splash");
//     return app->run();
//   }
//
// Without a display, tests and screenshot runs feed input to `tree().input()`, call `frame`
// themselves and take pictures.
#pragma once

#include <memory>

#include "engine/frame_pace.h"
#include "engine/painter.h"
#include "engine/screen.h"
#include "engine/tree.h"

union SDL_Event;
struct SDL_KeyboardEvent;

namespace kelbrin {

class App {
 public:
  // Null when there is no way to draw; the log says why.
  static std::unique_ptr<App> open(const Screen::Options& options);
  ~App();
  // The program's app; null in programs without a picture.
  static App* current();

  Tree& tree() { return tree_; }
  Screen& screen() { return *screen_; }
  Painter& painter() { return painter_; }

  // Runs until `quit` and answers its code.
  int run();
  // One frame that is given its time; false after `quit`.
  bool frame(double seconds);
  void quit(int code = 0);
  // What closing the window and the system's back request do while nobody else answers them.
  void quit_on_back(bool on) { quit_on_back_ = on; }

  // The window's size in pixels; the view follows: its shorter side has 720 units.
  void resize(int width, int height);
  // The picture of the last frame.
  Pixels picture() const { return screen_->capture(); }
  // Writes it as PNG; the log tells why it could not.
  bool save_picture(std::string_view path) const;
  Color background{0, 0, 0, 1};

 private:
  class SystemDevice;
  App() = default;
  static int hear_notice(void* self, SDL_Event* event);
  void take_system_events(bool cancelled = false);
  void wheel(Vec2 at, double notches);
  void open_sound(uint32_t event);
  void take_key(const SDL_KeyboardEvent& key);
  int finger_number(int64_t id, bool lifted);
  void fit_view();
  double enough_pictures(double now) const;
  double display_rate() const;
  bool is_minimised() const;

  std::unique_ptr<Screen> screen_;
  std::unique_ptr<SystemDevice> device_;
  Tree tree_;
  Painter painter_;
  static constexpr int64_t NO_FINGER = INT64_MIN;
  std::vector<int64_t> finger_ids_;
  double last_ = 0;
  double touched_ = 0;  // the last tap, move or key
  FramePace pace_;
  RestPace rest_;
  int exit_code_ = 0;
  int fonts_ = 0;       // that had come late at the last frame
  double painted_ = 0;  // when the last frame was
  bool quitting_ = false, quit_on_back_ = true, sound_asked_ = false;
  bool changed_ = true;    // the last frame showed something new
  double changed_at_ = 0;  // when one did
};

}  // namespace kelbrin
