// The window's events, and the loop.
#include "engine/app.h"

#include <algorithm>
#include <cmath>

#include <SDL.h>
#ifdef __EMSCRIPTEN__
#include <emscripten.h>
#endif

#include "core/build_facts.h"
#include "core/clock.h"
#include "core/files.h"
#include "core/log.h"
#include "core/messages.h"
#include "core/text.h"
#include "draw/font_face.h"
#include "draw/gl.h"
#include "engine/audio.h"
#include "engine/device.h"
#include "engine/loader.h"
#include "engine/system_device.h"
#include "engine/tooltips.h"
#include "engine/way_out.h"

namespace kelbrin {

namespace {
constexpr double SHORT_SIDE = 720;  // view units
App* in_use = nullptr;
}  // namespace

#ifdef __EMSCRIPTEN__
// Phones open their keyboard only inside the touch itself, not in the next frame. What ends now may
// have been taken away by the system.
static std::function<void(bool)> take_events;
extern "C" EMSCRIPTEN_KEEPALIVE void kelbrin_touched(bool cancelled) {
  if (take_events) take_events(cancelled);
}
#endif

std::unique_ptr<App> App::open(const Screen::Options& options) {
  // The engine makes its own copies between touch and mouse, and marks them.
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
  SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
  SDL_SetHint(SDL_HINT_ANDROID_TRAP_BACK_BUTTON, "1");
  auto screen = Screen::open(options);
  if (!screen) return nullptr;
  std::unique_ptr<App> app(new App);
  app->device_ = std::make_unique<SystemDevice>(screen->window());
  app->screen_ = std::move(screen);
  replace_device(app->device_.get());
  in_use = app.get();
#ifdef __EMSCRIPTEN__
  take_events = [app = app.get()](bool cancelled) { app->take_system_events(cancelled); };
#endif
  app->fit_view();
  app->last_ = clock().steady();
  SDL_AddEventWatch(&App::hear_notice, app.get());
  WayOut::watch([app = app.get()] { app->tree_.noticed(Notice::CLOSE); });
  // Where a keyboard would cover the screen, text fields ask for it.
  if (!SDL_HasScreenKeyboardSupport()) SDL_StartTextInput();
  app->tree_.root().add<Tooltips>();
  // Without workers the loading itself has to fit into the frames.
  constexpr double LOADING_SEC = BROWSER_BUILD ? 0.012 : 0.004;
  app->tree_.hand_over.connect(app->tree_.root(), [] { Loader::poll(LOADING_SEC); });
  if (!options.offscreen && !BROWSER_BUILD) Audio::open();
  if (DEBUG_BUILD) {
    const std::string missing = from_characters(Font::text().missing(Font::NEEDED));
    if (!missing.empty()) log_warning("text", "no font has " + missing);
  }
  return app;
}

App::~App() {
  SDL_DelEventWatch(&App::hear_notice, this);
  WayOut::watch({});
  if (in_use == this) in_use = nullptr;
  replace_device(nullptr);
  Audio::close();
  Loader::stop();
}

App* App::current() {
  return in_use;
}

int App::run() {
#ifdef __EMSCRIPTEN__
  // The page calls back for every frame; this function never returns.
  emscripten_set_main_loop_arg(
      [](void* self) {
        App& app = *static_cast<App*>(self);
        const double now = clock().steady();
        const bool passes = app.rest_.passes(now, app.enough_pictures(now));
        if (passes && !SDL_HasEvents(SDL_FIRSTEVENT, SDL_LASTEVENT)) return;
        if (!app.frame(app.pace_.even(now - std::exchange(app.last_, now))))
          emscripten_cancel_main_loop();
      },
      this, 0, true);
#endif
  // Where nothing waits for a display the processor gets its rest here. Behind a minimised window
  // game and link go on, slowly.
  constexpr double SHORTEST_FRAME = 0.004, UNSEEN_FRAME = 0.1;
  while (!quitting_) {
    const double now = clock().steady();
    frame(pace_.even(now - std::exchange(last_, now)));
    const double rest = (is_minimised() ? UNSEEN_FRAME : SHORTEST_FRAME) - (clock().steady() - now);
    if (rest > 0) SDL_Delay(static_cast<uint32_t>(std::ceil(rest * 1000)));
    const double drawn = clock().steady();
    double left = rest_.left(now, drawn, display_rate(), enough_pictures(drawn));
    // No display holds up what shows nothing new.
    constexpr double REST_OF_A_FRAME = 0.012;
    if (left == 0 && !changed_) left = REST_OF_A_FRAME;
    // A tap ends the rest.
    if (left > 0) SDL_WaitEventTimeout(nullptr, static_cast<int>(std::ceil(left * 1000)));
  }
  // Whoever asked for the end, with all that the last frame brought.
  tree_.noticed(Notice::CLOSE);
  return exit_code_;
}

// The hand that holds the phone stays cool.
double App::enough_pictures(double now) const {
  constexpr double AWAKE = 5;  // seconds after the last touch
  return now - touched_ < AWAKE ? 0 : tree_.enough_pictures();
}

double App::display_rate() const {
  SDL_DisplayMode mode{};
  SDL_GetCurrentDisplayMode(std::max(SDL_GetWindowDisplayIndex(screen_->window()), 0), &mode);
  return mode.refresh_rate > 0 ? mode.refresh_rate : 60;
}

bool App::is_minimised() const {
  return SDL_GetWindowFlags(screen_->window()) & SDL_WINDOW_MINIMIZED;
}

bool App::frame(double seconds) {
  take_system_events();
  fit_view();
  // Texts with signs of a font that was missing are laid out anew.
  if (std::exchange(fonts_, FontFace::arrived()) != fonts_) messages().changed();
  tree_.frame(seconds);

  const double began = clock().steady();
  // In browsers the graphics card shares its time between pictures of the waiting and what is
  // waited for.
  const bool waiting =
      BROWSER_BUILD && Loader::Rush::on() && began - painted_ < Loader::Rush::FRAME;
  const bool unseen = is_minimised() || waiting;
  if (!unseen) painted_ = began;
  changed_ = true;
  if (gl::context() && !unseen) {
    Renderer& renderer = screen_->renderer();
    renderer.begin(screen_->target(), screen_->pixel_width(), screen_->pixel_height(), background);
    painter_.paint(tree_, renderer);
    // After `present` a window's picture cannot be read: who waits for it gets a new one. Browsers
    // may drop the picture of a resting page without a word.
    constexpr double LONGEST_REST = 1;  // seconds
    if (!tree_.drawn_waits().empty() || (BROWSER_BUILD && began - changed_at_ > LONGEST_REST)) {
      renderer.forget_shown();
    }
    changed_ = renderer.end_if_changed();
    if (changed_) changed_at_ = began;
  }
  tree_.frame_drawn(clock().steady() - began);
  if (!unseen) screen_->present(changed_);
  return !quitting_;
}

void App::quit(int code) {
  quitting_ = true;
  exit_code_ = code;
}

bool App::save_picture(std::string_view path) const {
  const std::vector<uint8_t> png = picture().png();
  const Failure failure =
      Folder(".").write(path, {reinterpret_cast<const char*>(png.data()), png.size()});
  if (failure) log_error("picture", failure.about(path).reason());
  return !failure;
}

void App::resize(int width, int height) {
  screen_->resize(width, height);
  fit_view();
}

// The shorter side always has the same number of units; the longer one shows more.
void App::fit_view() {
  const double width = screen_->pixel_width(), height = screen_->pixel_height();
  if (width <= 0 || height <= 0) return;  // minimised
  const double pixels = std::min(width, height) / SHORT_SIDE;
  tree_.view({width / pixels, height / pixels}, pixels);
}

// ── System events ───────────────────────────────────────────────────────────────────────────────

namespace {

// Notices are answered inside the system's own call: a phone may end the process right after it.
bool notice_of(const SDL_Event& event, Notice& notice) {
  switch (event.type) {
    case SDL_APP_TERMINATING:  // all that a closing page says
      return notice = Notice::CLOSE, true;
    case SDL_APP_WILLENTERBACKGROUND:
      return notice = Notice::PAUSED, true;
    case SDL_APP_DIDENTERFOREGROUND:
      return notice = Notice::RESUMED, true;
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST)
        return notice = Notice::FOCUS_LOST, true;
      if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) {
        return notice = Notice::FOCUS_GAINED, true;
      }
      // Another tab is in front: no frames come until this one returns.
      if (BROWSER_BUILD && event.window.event == SDL_WINDOWEVENT_HIDDEN)
        return notice = Notice::PAUSED, true;
      if (BROWSER_BUILD && event.window.event == SDL_WINDOWEVENT_SHOWN)
        return notice = Notice::RESUMED, true;
      return false;
    default:
      return false;
  }
}

PointerButton button_of(uint8_t button) {
  switch (button) {
    case SDL_BUTTON_LEFT:
      return PointerButton::LEFT;
    case SDL_BUTTON_RIGHT:
      return PointerButton::RIGHT;
    case SDL_BUTTON_MIDDLE:
      return PointerButton::MIDDLE;
    default:
      return PointerButton::NONE;
  }
}

}  // namespace

int App::hear_notice(void* self, SDL_Event* event) {
  Notice notice;
  if (!notice_of(*event, notice)) return 0;
  Tree& tree = static_cast<App*>(self)->tree_;
  if (notice == Notice::PAUSED || notice == Notice::FOCUS_LOST) tree.input().cancel_all();
  tree.noticed(notice);
  return 0;
}

void App::take_system_events(bool cancelled) {
  Input& input = tree_.input();
  // Window points → pixels → view units.
  int points = 0;
  SDL_GetWindowSize(screen_->window(), &points, nullptr);
  const double unit = tree_.view_size().x / std::max(points, 1);
  const auto at = [unit](int x, int y) { return Vec2{x * unit, y * unit}; };
  SDL_Event event;
  while (SDL_PollEvent(&event)) {
    touched_ = clock().steady();
    if (BROWSER_BUILD) open_sound(event.type);
    switch (event.type) {
      case SDL_QUIT:
        quit();
        break;
      case SDL_RENDER_DEVICE_RESET:  // Android comes back without the old graphics context
        screen_->renew_context();
        break;
      case SDL_MOUSEMOTION:
        input.motion(at(event.motion.x, event.motion.y));
        break;
      case SDL_MOUSEBUTTONDOWN:
      case SDL_MOUSEBUTTONUP:
        input.button(at(event.button.x, event.button.y), event.type == SDL_MOUSEBUTTONDOWN,
                     button_of(event.button.button));
        // Motion and release reach the window wherever the pointer goes meanwhile.
        SDL_CaptureMouse(event.type == SDL_MOUSEBUTTONDOWN ? SDL_TRUE : SDL_FALSE);
        break;
      case SDL_MOUSEWHEEL:
        wheel(at(event.wheel.mouseX, event.wheel.mouseY), event.wheel.preciseY);
        break;
      case SDL_WINDOWEVENT:
        screen_->renderer().forget_shown();  // it may have been covered
        if (event.window.event == SDL_WINDOWEVENT_LEAVE) input.leave();
        break;
      case SDL_FINGERDOWN:
      case SDL_FINGERUP:
      case SDL_FINGERMOTION: {
        const Vec2 place = Vec2{event.tfinger.x, event.tfinger.y} * tree_.view_size();
        const int finger = finger_number(event.tfinger.fingerId, event.type == SDL_FINGERUP);
        if (event.type == SDL_FINGERMOTION) {
          input.drag(finger, place);
        } else {
          input.post({.type = InputEvent::Type::TOUCH,
                      .at = place,
                      .finger = finger,
                      .pressed = event.type == SDL_FINGERDOWN,
                      .cancelled = cancelled});
        }
        break;
      }
      case SDL_KEYDOWN:
      case SDL_KEYUP:
        take_key(event.key);
        break;
      case SDL_TEXTINPUT:
        input.type(event.text.text);
        break;
      default:
        break;
    }
  }
}

// Touchpads and fine wheels turn by parts of a notch.
void App::wheel(Vec2 at, double notches) {
  if (notches == 0) return;
  tree_.input().post({.type = InputEvent::Type::BUTTON,
                      .at = at,
                      .button = notches > 0 ? PointerButton::WHEEL_UP : PointerButton::WHEEL_DOWN,
                      .pressed = true,
                      .factor = std::abs(notches)});
}

// Pages may only sound once the player has touched them, and until then the device would hold up
// the start.
void App::open_sound(uint32_t event) {
  if (sound_asked_) return;
  sound_asked_ = event == SDL_MOUSEBUTTONUP || event == SDL_FINGERUP || event == SDL_KEYUP;
  if (sound_asked_) Audio::open();
}

void App::take_key(const SDL_KeyboardEvent& key) {
  const bool pressed = key.type == SDL_KEYDOWN;
  if (key.keysym.scancode == SDL_SCANCODE_AC_BACK) {
    if (!pressed) return;
    // Inside the coming frame, so that all sources of a back action share its number.
    tree_.later(tree_.root(), [this] {
      if (tree_.back_requested.receivers()) {
        tree_.back_requested();
      } else if (quit_on_back_) {
        quit();
      }
    });
    return;
  }
  tree_.input().post({.type = InputEvent::Type::KEY,
                      .key = static_cast<Key>(key.keysym.scancode),
                      .pressed = pressed,
                      .repeat = key.repeat != 0,
                      .ctrl = (key.keysym.mod & (KMOD_CTRL | KMOD_GUI)) != 0,
                      .shift = (key.keysym.mod & KMOD_SHIFT) != 0,
                      .alt = (key.keysym.mod & KMOD_ALT) != 0});
}

// The system's finger names are any numbers; ours are the lowest free ones.
int App::finger_number(int64_t id, bool lifted) {
  auto place = std::ranges::find(finger_ids_, id);
  if (place == finger_ids_.end()) {
    place = std::ranges::find(finger_ids_, NO_FINGER);
    if (place == finger_ids_.end()) place = finger_ids_.insert(place, NO_FINGER);
    *place = id;
  }
  const int number = static_cast<int>(place - finger_ids_.begin());
  if (lifted) *place = NO_FINGER;
  return number;
}

}  // namespace kelbrin
