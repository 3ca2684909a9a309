// The window's graphics: one OpenGL ES 3.0 context, on screen or without any display.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "core/geometry.h"
#include "draw/pixels.h"

struct SDL_Window;

namespace kelbrin {

class Renderer;
class RenderTarget;

class Screen {
 public:
  struct Options {
    std::string title;
    int width = 1280, height = 720;  // in points of the desktop
    bool offscreen = false;          // no display server needed: tests, screenshots, baking
  };

  // Null when there is no way to draw; the log says why.
  static std::unique_ptr<Screen> open(const Options& options);
  ~Screen();

  SDL_Window* window() const { return window_; }
  Renderer& renderer() const { return *renderer_; }
  // Where frames are drawn: null for the window, a picture of its size when there is no display.
  const RenderTarget* target() const { return picture_.get(); }
  int pixel_width() const;
  int pixel_height() const;
  void resize(int width, int height);
  const std::string& adapter() const { return adapter_; }

  // Shows what was drawn, and notices a lost graphics context.
  void present(bool changed = true);
  // Textures, shaders and meshes follow by themselves; what the graphics card itself has drawn into
  // off-screen pictures must be drawn again. Until there is a new context `gl::context` answers 0.
  void renew_context();
  // The frame just drawn; valid until `present`.
  Pixels capture() const;

 private:
  Screen() = default;
  bool make_context();
  SDL_Window* window_ = nullptr;
  void* context_ = nullptr;
  std::unique_ptr<Renderer> renderer_;
  std::unique_ptr<RenderTarget> picture_;
  std::string adapter_;
};

}  // namespace kelbrin
