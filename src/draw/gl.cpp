// Which graphics context is in use.
#include "draw/gl.h"

namespace kelbrin::gl {

namespace {
uint32_t last_context = 0, current_context = 0;
int texture_side = 4096;
}  // namespace

uint32_t context() {
  return current_context;
}

// Numbers are not used twice in a row of contexts, so a name kept from an older one is recognised.
// The settings come before the signal, whose listeners may already load textures.
void begin_context() {
  current_context = ++last_context;
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  glGetIntegerv(GL_MAX_TEXTURE_SIZE, &texture_side);
  renewed()();
}

Signal<>& renewed() {
  static Signal<> signal;
  return signal;
}

void end_context() {
  current_context = 0;
}

int most_texture_side() {
  return texture_side;
}

}  // namespace kelbrin::gl
