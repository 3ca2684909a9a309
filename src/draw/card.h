// The graphics card as the renderer uses it.
#pragma once

#include "draw/card_clock.h"
#include "draw/draw_stream.h"
#include "draw/shader_program.h"

namespace kelbrin {

// What the card holds at the moment, so that only differences are sent.
struct Renderer::Card {
  static constexpr int MOST_UNITS = MASK_UNIT + 1;  // textures at once
  // Buffers take turns: one is filled while the card may still read the others.
  struct Buffers {
    GLuint vertex_array = 0, vertices = 0, indices = 0;
    size_t vertex_room = 0, index_room = 0;
  };
  static constexpr int TURNS = 3;

  uint32_t context = 0;
  Buffers buffers[TURNS];
  int turn = 0;
  CardClock clock;
  GLuint shared = 0;
  GLuint samplers[3][3] = {};
  ShaderRef standard = Shader::standard();

  Shader::Program* program = nullptr;
  int active_unit = -1;
  GLuint textures[MOST_UNITS] = {};
  GLuint unit_samplers[MOST_UNITS] = {};

  // Draws the calls of a stream into the present target.
  void submit(Stream& stream, int width, int height, bool window, const Transform& to_field);
  void prepare();
  void forget();
  void upload(Pile<CardVertex>& vertices, Pile<uint32_t>& indices);
  void use(const DrawKey& key, const Clip* clip);
  void use_texture(int unit, const Texture& texture, const Sampling& sampling);
  void use_parameters(const Material& material);
  void place(const float* axes, const float* origin);
};

}  // namespace kelbrin
