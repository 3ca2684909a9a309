// A shader as the graphics card runs it.
#pragma once

#include <vector>

#include "draw/gl.h"
#include "draw/shader.h"

namespace kelbrin {

// Program-wide values, and the way from px of the target to the card's own square. Layout std140.
struct SharedValues {
  float to_square[4];  // factors x, y, then offsets
  float time = 0;
  float world_shadow = 0;
  // From px of the target to those of the field.
  float field_origin[2];
  float field_axes[4];
};
static_assert(sizeof(SharedValues) == 48);
constexpr GLuint SHARED_BINDING = 0;
constexpr GLint MASK_UNIT = 15;  // the last one that every graphics card has

// Vertex attributes, by position.
enum class Attribute : GLuint { POINT, UV, COLOR, TINT };
// The parts of `Vertex`, at the start of every `stride` bytes of the buffer in use.
void describe_vertices(GLsizei stride);

struct Shader::Program {
  uint32_t context = 0;
  GLuint name = 0;
  bool broken = false;
  GLint axes = -1, origin = -1, mask_axes = -1, mask_origin = -1;
  std::vector<GLint> places;  // of the parameters
  // What the program holds at the moment.
  uint64_t material = 0;
  uint32_t version = 0;
  bool moved = true;  // the axes are not those of plain px

  ~Program();
};

GLuint build_program(const char* vertex, const char* fragment, std::string_view name);

}  // namespace kelbrin
