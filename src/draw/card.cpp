// Buffers, samplers and parameters on the graphics card.
#include "draw/card.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>

namespace kelbrin {

void Renderer::Card::prepare() {
  if (context == gl::context()) return;
  *this = Card();
  context = gl::context();
  for (Buffers& each : buffers) {
    glGenVertexArrays(1, &each.vertex_array);
    glGenBuffers(1, &each.vertices);
    glGenBuffers(1, &each.indices);
    glBindVertexArray(each.vertex_array);
    glBindBuffer(GL_ARRAY_BUFFER, each.vertices);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, each.indices);
    describe_vertices(sizeof(CardVertex));
    glEnableVertexAttribArray(GLuint(Attribute::TINT));
    glVertexAttribPointer(GLuint(Attribute::TINT), 4, GL_SHORT, GL_FALSE, sizeof(CardVertex),
                          reinterpret_cast<const void*>(offsetof(CardVertex, tint)));
  }
  glGenBuffers(1, &shared);
  glGenSamplers(9, &samplers[0][0]);
  constexpr GLint SMALLER[] = {GL_NEAREST, GL_LINEAR, GL_LINEAR_MIPMAP_LINEAR};
  constexpr GLint EDGES[] = {GL_CLAMP_TO_EDGE, GL_REPEAT, GL_MIRRORED_REPEAT};
  for (int filter = 0; filter < 3; ++filter) {
    for (int edge = 0; edge < 3; ++edge) {
      const GLuint sampler = samplers[filter][edge];
      glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER, SMALLER[filter]);
      glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, filter == 0 ? GL_NEAREST : GL_LINEAR);
      glSamplerParameteri(sampler, GL_TEXTURE_WRAP_S, EDGES[edge]);
      glSamplerParameteri(sampler, GL_TEXTURE_WRAP_T, EDGES[edge]);
    }
  }
}

// Others (model views, texture uploads) use the card too: nothing it held before counts.
void Renderer::Card::forget() {
  program = nullptr;
  active_unit = -1;
  std::fill(std::begin(textures), std::end(textures), 0);
  std::fill(std::begin(unit_samplers), std::end(unit_samplers), 0);
}

void Renderer::Card::upload(Pile<CardVertex>& vertices, Pile<uint32_t>& indices) {
  turn = (turn + 1) % TURNS;
  Buffers& next = buffers[turn];
  glBindVertexArray(next.vertex_array);
  // Buffers that keep their size keep their memory, so sizes go up in steps: of an eighth at most,
  // since all of it is sent; and down only by two, or a picture between two sizes would get new
  // memory all the time.
  auto send = [](GLenum target, GLuint name, auto& pile, size_t& room) {
    const size_t step = std::max<size_t>(64, std::bit_floor(pile.size()) / 8);
    const size_t least = (pile.size() + step - 1) / step * step;
    if (room < least || room > least + step) room = least;
    pile.reserve(room);
    glBindBuffer(target, name);
    glBufferData(target, GLsizeiptr(room * sizeof(pile[0])), pile.data(), GL_STREAM_DRAW);
  };
  send(GL_ARRAY_BUFFER, next.vertices, vertices, next.vertex_room);
  send(GL_ELEMENT_ARRAY_BUFFER, next.indices, indices, next.index_room);
}

void Renderer::Card::use_texture(int unit, const Texture& texture, const Sampling& sampling) {
  if (active_unit != unit) {
    glActiveTexture(GL_TEXTURE0 + GLenum(unit));
    active_unit = unit;
  }
  Sampling::Filter filter = sampling.filter;
  if (filter == Sampling::Filter::MIPMAP && !texture.has_levels())
    filter = Sampling::Filter::LINEAR;
  if (texture.only_nearest()) filter = Sampling::Filter::NEAREST;
  const GLuint name = texture.gl_name(filter == Sampling::Filter::MIPMAP);
  if (textures[unit] != name) {
    glBindTexture(GL_TEXTURE_2D, name);
    textures[unit] = name;
  }
  const GLuint sampler = samplers[int(filter)][int(sampling.edge)];
  if (unit_samplers[unit] != sampler) {
    glBindSampler(GLuint(unit), sampler);
    unit_samplers[unit] = sampler;
  }
}

void Renderer::Card::use_parameters(const Material& material) {
  const auto& parameters = material.shader_->parameters();
  const bool same = program->material == material.serial() && program->version == material.version_;
  program->material = material.serial();
  program->version = material.version_;
  int unit = 1;
  for (size_t i = 0; i < parameters.size(); ++i) {
    const ShaderParameter& parameter = parameters[i];
    if (parameter.type == ShaderParameter::Type::TEXTURE) {
      const TextureRef& texture = material.textures_[i];
      if (unit < MASK_UNIT)
        use_texture(unit++, texture ? *texture : *Texture::white(), parameter.sampling);
      continue;
    }
    if (same) continue;
    const GLint place = program->places[i];
    const float* numbers = material.numbers_[i].data();
    const GLsizei count = std::max(parameter.count, 1);
    switch (parameter.type) {
      case ShaderParameter::Type::FLOAT:
        glUniform1fv(place, count, numbers);
        break;
      case ShaderParameter::Type::VEC2:
        glUniform2fv(place, count, numbers);
        break;
      case ShaderParameter::Type::VEC3:
        glUniform3fv(place, count, numbers);
        break;
      case ShaderParameter::Type::VEC4:
        glUniform4fv(place, count, numbers);
        break;
      default: {
        GLint whole[64];
        for (int k = 0; k < count; ++k) whole[k] = GLint(std::lround(numbers[k]));
        glUniform1iv(place, count, whole);
      }
    }
  }
}

void Renderer::Card::use(const DrawKey& key, const Clip* clip) {
  const Material* material = key.material;
  const Shader* shader = material ? material->shader_.get() : standard.get();
  const bool masked = clip && clip->mask;
  if (!shader->compile(masked)) {
    // What cannot be painted its own way is painted plain.
    material = nullptr;
    shader = standard.get();
    shader->compile(masked);
  }
  if (program != shader->programs_[masked].get()) {
    program = shader->programs_[masked].get();
    glUseProgram(program->name);
  }
  use_texture(0, key.texture ? *key.texture : *Texture::white(), key.sampling);
  if (masked) {
    use_texture(MASK_UNIT, *clip->mask, {});
    glUniform4fv(program->mask_axes, 1, clip->axes);
    glUniform2fv(program->mask_origin, 1, clip->origin);
  }
  if (material) use_parameters(*material);
}

void Renderer::Card::place(const float* axes, const float* origin) {
  constexpr float PLAIN_AXES[4] = {1, 0, 0, 1}, PLAIN_ORIGIN[2] = {0, 0};
  if (!axes && !program->moved) return;
  glUniform4fv(program->axes, 1, axes ? axes : PLAIN_AXES);
  glUniform2fv(program->origin, 1, axes ? origin : PLAIN_ORIGIN);
  program->moved = axes != nullptr;
}

// ── Drawing ─────────────────────────────────────────────────────────────────────────────────────

void Renderer::Card::submit(Stream& stream, int width, int height, bool window,
                            const Transform& to_field) {
  prepare();
  forget();
  if (stream.calls.empty()) return;
  const float down = window ? -1.0f : 1.0f;  // windows count their rows from the bottom
  const SharedValues values{
      {2.0f / float(width), down * 2.0f / float(height), -1, -down},
      float(shader_globals().time),
      shader_globals().world_shadow,
      {float(to_field.origin.x), float(to_field.origin.y)},
      {float(to_field.x.x), float(to_field.x.y), float(to_field.y.x), float(to_field.y.y)}};
  glBindBuffer(GL_UNIFORM_BUFFER, shared);
  glBufferData(GL_UNIFORM_BUFFER, sizeof(values), &values, GL_DYNAMIC_DRAW);
  glBindBufferBase(GL_UNIFORM_BUFFER, SHARED_BINDING, shared);

  upload(stream.vertices, stream.joined);
  glEnable(GL_BLEND);
  glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  glDisable(GL_DEPTH_TEST);
  glDisable(GL_CULL_FACE);
  int clip = -1;
  for (const DrawCall& call : stream.calls) {
    const Clip* limit = call.key.clip < 0 ? nullptr : &stream.clips[size_t(call.key.clip)];
    use(call.key, limit);
    if (call.key.clip != clip) {
      clip = call.key.clip;
      if (!limit || limit->everywhere) {
        glDisable(GL_SCISSOR_TEST);
      } else {
        const auto& [left, top, right, bottom] = limit->sides;
        glEnable(GL_SCISSOR_TEST);
        glScissor(left, window ? height - bottom : top, std::max(0, right - left),
                  std::max(0, bottom - top));
      }
    }
    if (call.mesh >= 0) {
      const MeshDraw& draw = stream.meshes[size_t(call.mesh)];
      draw.mesh->bind();
      glVertexAttrib4fv(GLuint(Attribute::TINT), draw.tint);
      place(draw.axes, draw.origin);
      glDrawElements(GL_TRIANGLES, GLsizei(draw.mesh->index_count()), GL_UNSIGNED_INT, nullptr);
      glBindVertexArray(buffers[turn].vertex_array);
    } else {
      place(nullptr, nullptr);
      glDrawElements(GL_TRIANGLES, GLsizei(call.index_count), GL_UNSIGNED_INT,
                     reinterpret_cast<const void*>(call.first_index * 4));
    }
  }
  glBindVertexArray(0);
  glDisable(GL_SCISSOR_TEST);
  for (GLuint unit = 0; unit < MOST_UNITS; ++unit) {
    if (unit_samplers[unit]) glBindSampler(unit, 0);
  }
}

}  // namespace kelbrin
