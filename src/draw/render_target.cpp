// Off-screen pictures.
#include "draw/render_target.h"

#include <algorithm>

#include "core/log.h"
#include "draw/gl.h"

namespace kelbrin {

RenderTarget::RenderTarget(int width, int height, int samples, bool depth)
    : width_(std::max(width, 1)), height_(std::max(height, 1)), samples_(samples), depth_(depth) {
  texture_ = Texture::from_texels(width_, height_, {});
  texture_->target_ = true;
  gl::renewed().connect(*this, [this] {
    if (context_) lost();
  });
}

RenderTarget::~RenderTarget() {
  release();
}

void RenderTarget::release() const {
  if (context_ && context_ == gl::context()) {
    const GLuint frames[] = {frame_, sampled_frame_}, buffers[] = {color_, depth_buffer_};
    glDeleteFramebuffers(2, frames);
    glDeleteRenderbuffers(2, buffers);
  }
  frame_ = sampled_frame_ = color_ = depth_buffer_ = context_ = 0;
}

void RenderTarget::bind() const {
  if (context_ != gl::context()) make();
  ++texture_->version_;
  glBindFramebuffer(GL_FRAMEBUFFER, sampled_frame_ ? sampled_frame_ : frame_);
}

void RenderTarget::make() const {
  release();
  context_ = gl::context();
  const GLuint texture = texture_->gl_name(false);
  glGenFramebuffers(1, &frame_);
  glBindFramebuffer(GL_FRAMEBUFFER, frame_);
  glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);

  GLint most = 0;
  glGetIntegerv(GL_MAX_SAMPLES, &most);
  const GLsizei samples = std::min(samples_, most);
  if (samples > 1) {
    glGenFramebuffers(1, &sampled_frame_);
    glBindFramebuffer(GL_FRAMEBUFFER, sampled_frame_);
    glGenRenderbuffers(1, &color_);
    glBindRenderbuffer(GL_RENDERBUFFER, color_);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, GL_RGBA8, width_, height_);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, color_);
  }
  if (depth_) {
    glGenRenderbuffers(1, &depth_buffer_);
    glBindRenderbuffer(GL_RENDERBUFFER, depth_buffer_);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples > 1 ? samples : 0,
                                     GL_DEPTH_COMPONENT24, width_, height_);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, depth_buffer_);
  }
  if (glCheckFramebufferStatus(GL_FRAMEBUFFER) != GL_FRAMEBUFFER_COMPLETE) {
    log_error("draw", "no off-screen picture of " + std::to_string(width_) + " × " +
                          std::to_string(height_) + "; it stays empty");
  }
}

void RenderTarget::resolve() const {
  if (!sampled_frame_) return;
  glBindFramebuffer(GL_READ_FRAMEBUFFER, sampled_frame_);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, frame_);
  glBlitFramebuffer(0, 0, width_, height_, 0, 0, width_, height_, GL_COLOR_BUFFER_BIT, GL_NEAREST);
}

Pixels RenderTarget::read() const {
  Pixels pixels(width_, height_);
  if (!context_ || context_ != gl::context()) return pixels;
  glBindFramebuffer(GL_FRAMEBUFFER, frame_);
  glReadPixels(0, 0, width_, height_, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
  // Colours come multiplied by their opacity.
  uint8_t* t = pixels.data();
  for (size_t i = 0; i < size_t(width_) * height_; ++i, t += 4) {
    for (int k = 0; k < 3 && t[3] && t[3] < 255; ++k)
      t[k] = uint8_t(std::min(255, t[k] * 255 / t[3]));
  }
  return pixels;
}

}  // namespace kelbrin
