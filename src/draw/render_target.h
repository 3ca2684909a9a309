// Off-screen pictures.
#pragma once

#include "core/owner.h"
#include "core/signal.h"
#include "draw/texture.h"

namespace kelbrin {

// An off-screen picture that is drawn by the graphics card and can be used like any texture.
class RenderTarget : public Owner {
 public:
  // Multisampling smooths the edges of 3D models; the nearest offered number of samples is taken.
  RenderTarget(int width, int height, int samples = 0, bool depth = false);
  ~RenderTarget() override;

  const TextureRef& texture() const { return texture_; }
  int width() const { return width_; }
  int height() const { return height_; }
  Pixels read() const;

  // The graphics context went, and the picture with it. There is a new one already; until the owner
  // draws again the picture is clear.
  Signal<> lost;

 private:
  friend class Renderer;
  friend class ModelView;
  void bind() const;  // makes it the target of drawing
  void make() const;
  void release() const;
  void resolve() const;  // brings the samples together into the texture

  int width_, height_, samples_;
  bool depth_;
  TextureRef texture_;
  mutable uint32_t frame_ = 0, sampled_frame_ = 0, color_ = 0, depth_buffer_ = 0;
  mutable uint32_t context_ = 0;
};

}  // namespace kelbrin
