// Opening the window and its graphics context.
#include "engine/screen.h"

#include <algorithm>
#include <cstdlib>

#include <SDL.h>
#ifdef __EMSCRIPTEN__
#include <emscripten/html5.h>
#endif

#include "core/build_facts.h"
#include "core/log.h"
#include "draw/gl.h"
#include "draw/renderer.h"

namespace kelbrin {

#ifdef __EMSCRIPTEN__
namespace {
// Browsers take the context away and give it back by themselves.
void watch_context() {
  emscripten_set_webglcontextlost_callback("#canvas", nullptr, false,
                                           [](int, const void*, void*) -> EM_BOOL {
                                             log_warning("draw", "the graphics context was lost");
                                             gl::end_context();
                                             return true;  // it is wanted back
                                           });
  emscripten_set_webglcontextrestored_callback("#canvas", nullptr, false,
                                               [](int, const void*, void*) -> EM_BOOL {
                                                 gl::begin_context();
                                                 return true;
                                               });
}
}  // namespace
#endif

namespace {

// The wanted size, made smaller in proportion where the desktop has no room for it and its frame.
SDL_Point fitting_size(int width, int height) {
  SDL_Rect desktop;
  if (SDL_GetDisplayUsableBounds(0, &desktop) != 0) return {width, height};
  const double room = 0.94 * std::min(double(desktop.w) / width, double(desktop.h) / height);
  return room >= 1 ? SDL_Point{width, height} : SDL_Point{int(width * room), int(height * room)};
}

}  // namespace

std::unique_ptr<Screen> Screen::open(const Options& options) {
  if (options.offscreen) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) {
    log_error("draw", std::string("no way to draw: ") + SDL_GetError());
    return nullptr;
  }
  // Where it finds no display, SDL goes on without one, and nobody would ever see the game.
  const char* wanted = std::getenv("SDL_VIDEODRIVER");
  if (!options.offscreen && !(wanted && *wanted) &&
      std::string_view(SDL_GetCurrentVideoDriver()) == "offscreen") {
    log_error("draw", "the display cannot be reached");
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    return nullptr;
  }
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  SDL_GL_SetAttribute(SDL_GL_ALPHA_SIZE, 0);
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);
  constexpr Uint32 FLAGS = SDL_WINDOW_OPENGL | SDL_WINDOW_ALLOW_HIGHDPI | SDL_WINDOW_RESIZABLE;

  const auto [width, height] = options.offscreen ? SDL_Point{options.width, options.height}
                                                 : fitting_size(options.width, options.height);
  std::unique_ptr<Screen> screen(new Screen);
  screen->window_ = SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED,
                                     SDL_WINDOWPOS_CENTERED, width, height, FLAGS);
  if (!screen->window_ || !screen->make_context()) {
    log_error("draw", std::string("no OpenGL ES 3.0: ") + SDL_GetError());
    return nullptr;
  }
#ifdef __EMSCRIPTEN__
  watch_context();
#endif
  // No more frames than the display shows.
  SDL_GL_SetSwapInterval(options.offscreen ? 0 : 1);
  screen->adapter_ = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
  screen->renderer_ = std::make_unique<Renderer>();
  // A window without display never changes the size of its surface, so frames get a picture of
  // their own.
  if (options.offscreen) {
    screen->picture_ = std::make_unique<RenderTarget>(options.width, options.height);
  }
  return screen;
}

Screen::~Screen() {
  picture_.reset();
  renderer_.reset();
  if (context_) {
    gl::end_context();
    SDL_GL_DeleteContext(context_);
  }
  if (window_) SDL_DestroyWindow(window_);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

int Screen::pixel_width() const {
  if (picture_) return picture_->width();
  int width = 0;
  SDL_GL_GetDrawableSize(window_, &width, nullptr);
  return width;
}

int Screen::pixel_height() const {
  if (picture_) return picture_->height();
  int height = 0;
  SDL_GL_GetDrawableSize(window_, nullptr, &height);
  return height;
}

void Screen::resize(int width, int height) {
  if (picture_) picture_ = std::make_unique<RenderTarget>(width, height);
  SDL_SetWindowSize(window_, width, height);
}

bool Screen::make_context() {
  context_ = SDL_GL_CreateContext(window_);
  if (context_) gl::begin_context();
  return context_ != nullptr;
}

void Screen::present(bool changed) {
  if (!context_ && !make_context()) return;  // a driver that starts anew takes its time
  if (changed && picture_) {
    glFlush();  // or the driver keeps what every frame has sent
  } else if (changed) {
    SDL_GL_SwapWindow(window_);
  }
  constexpr GLenum CONTEXT_LOST = 0x0507;
  if (!BROWSER_BUILD && glGetError() == CONTEXT_LOST) renew_context();
}

void Screen::renew_context() {
  log_warning("draw", "the graphics context was lost and is made anew");
  gl::end_context();
  SDL_GL_DeleteContext(context_);
  if (!make_context()) log_error("draw", std::string("no new context yet: ") + SDL_GetError());
}

Pixels Screen::capture() const {
  return picture_ ? picture_->read() : renderer_->read(0, 0, pixel_width(), pixel_height());
}

}  // namespace kelbrin
