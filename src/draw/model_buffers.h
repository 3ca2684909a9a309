// A model's triangles on the graphics card.
#pragma once

#include <vector>

#include "draw/gl.h"
#include "draw/model.h"

namespace kelbrin {

struct Model::Buffers {
  struct Surface {
    GLuint vertex_array = 0, vertices = 0, indices = 0;
  };
  uint32_t context = 0;
  std::vector<Surface> surfaces;  // the body's, then the turret's

  explicit Buffers(const Model& model);
  ~Buffers();
};

}  // namespace kelbrin
