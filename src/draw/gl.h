// The graphics library as the drawing code sees it: OpenGL ES 3.0, which is WebGL 2 in browsers.
#pragma once

#include <cstdint>

#include <GLES3/gl3.h>

#include "core/signal.h"

namespace kelbrin::gl {

// Number of the context in use, 0 when there is none. Names of an older context are gone: whoever
// holds one makes its object anew.
uint32_t context();
void begin_context();
// Raised when another context has taken the place of a lost one.
Signal<>& renewed();
void end_context();

int most_texture_side();

}  // namespace kelbrin::gl
