// From records to draw calls.
#include "draw/renderer.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "core/log.h"
#include "draw/draw_stream.h"
#include "draw/glyph_atlas.h"
#include "draw/shader_program.h"

namespace kelbrin {

namespace {

constexpr int MOST_UNITS = 16;  // textures at once

int16_t tint_part(float value) {
  return int16_t(std::clamp(value, 0.0f, 7.99f) * 4096 + 0.5f);
}

TintBits tint_bits(const Color& tint, bool glow) {
  const int16_t opacity = tint_part(tint.a);
  return {tint_part(tint.r), tint_part(tint.g), tint_part(tint.b),
          glow ? int16_t(-opacity) : opacity};
}

// Orders whole numbers like the reals they are made from.
uint32_t sortable(float value) {
  const uint32_t bits = std::bit_cast<uint32_t>(value == 0 ? 0.0f : value);
  return bits & 0x80000000u ? ~bits : bits | 0x80000000u;
}

void set_attributes(bool with_tint) {
  const GLsizei stride = with_tint ? sizeof(CardVertex) : sizeof(Vertex);
  auto attribute = [&](Attribute place, GLint size, GLenum type, size_t offset) {
    glEnableVertexAttribArray(GLuint(place));
    glVertexAttribPointer(GLuint(place), size, type, GL_FALSE, stride,
                          reinterpret_cast<const void*>(offset));
  };
  attribute(Attribute::POINT, 2, GL_FLOAT, 0);
  attribute(Attribute::UV, 2, GL_FLOAT, 8);
  attribute(Attribute::COLOR, 4, GL_FLOAT, 16);
  if (with_tint) attribute(Attribute::TINT, 4, GL_SHORT, 32);
}

}  // namespace

// ── The graphics card's side ─────────────────────────────────────────────────────────────────────

// What the card holds at the moment, so that only differences are sent.
struct Renderer::Card {
  // Buffers take turns: one is filled while the card may still read the others.
  struct Buffers {
    GLuint vertex_array = 0, vertices = 0, indices = 0;
  };
  static constexpr int TURNS = 3;

  uint32_t context = 0;
  Buffers buffers[TURNS];
  int turn = 0;
  GLuint shared = 0;
  GLuint samplers[3][3] = {};
  ShaderRef standard = Shader::from_source("standard", "vec4 paint() { return picture_color(); }");

  Shader::Program* program = nullptr;
  int active_unit = -1;
  GLuint textures[MOST_UNITS] = {};
  GLuint unit_samplers[MOST_UNITS] = {};

  void prepare();
  void forget();
  void upload(Pile<CardVertex>& vertices, Pile<uint32_t>& indices);
  void use(const DrawKey& key);
  void use_texture(int unit, const Texture& texture, const Sampling& sampling);
  void use_parameters(const Material& material);
  void place(const float* axes, const float* origin);
};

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
    set_attributes(true);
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
  // Buffers that keep their size keep their memory, so sizes go up in steps.
  auto send = [](GLenum target, GLuint name, auto& pile) {
    constexpr size_t STEP = 1 << 14;
    const size_t room = (pile.size() + STEP) / STEP * STEP;
    pile.reserve(room);
    glBindBuffer(target, name);
    glBufferData(target, GLsizeiptr(room * sizeof(pile[0])), pile.data(), GL_STREAM_DRAW);
  };
  send(GL_ARRAY_BUFFER, next.vertices, vertices);
  send(GL_ELEMENT_ARRAY_BUFFER, next.indices, indices);
}

void Renderer::Card::use_texture(int unit, const Texture& texture, const Sampling& sampling) {
  if (active_unit != unit) {
    glActiveTexture(GL_TEXTURE0 + GLenum(unit));
    active_unit = unit;
  }
  Sampling::Filter filter = sampling.filter;
  const bool levels = texture.has_levels();
  if (filter == Sampling::Filter::MIPMAP && !levels) filter = Sampling::Filter::LINEAR;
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
      if (unit < MOST_UNITS)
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

void Renderer::Card::use(const DrawKey& key) {
  const Material* material = key.material;
  const Shader* shader = material ? material->shader_.get() : standard.get();
  if (!shader->compile()) {
    // What cannot be painted its own way is painted plain.
    material = nullptr;
    shader = standard.get();
    shader->compile();
  }
  if (program != shader->program_.get()) {
    program = shader->program_.get();
    glUseProgram(program->name);
  }
  use_texture(0, key.texture ? *key.texture : *Texture::white(), key.sampling);
  if (material) use_parameters(*material);
}

void Renderer::Card::place(const float* axes, const float* origin) {
  constexpr float PLAIN_AXES[4] = {1, 0, 0, 1}, PLAIN_ORIGIN[2] = {0, 0};
  if (!axes && !program->moved) return;
  glUniform4fv(program->axes, 1, axes ? axes : PLAIN_AXES);
  glUniform2fv(program->origin, 1, axes ? origin : PLAIN_ORIGIN);
  program->moved = axes != nullptr;
}

// ── Meshes ───────────────────────────────────────────────────────────────────────────────────────

Mesh::Mesh(Triangles triangles) : triangles_(std::move(triangles)) {
  Vec2 least{1e30, 1e30}, most{-1e30, -1e30};
  for (const Vertex& vertex : triangles_.vertices) {
    least = {std::min<double>(least.x, vertex.x), std::min<double>(least.y, vertex.y)};
    most = {std::max<double>(most.x, vertex.x), std::max<double>(most.y, vertex.y)};
  }
  if (!triangles_.vertices.empty()) bounds_ = Rect::between(least, most);
}

Mesh::~Mesh() {
  if (!vertex_array_ || context_ != gl::context()) return;
  glDeleteVertexArrays(1, &vertex_array_);
  glDeleteBuffers(2, buffers_);
}

void Mesh::bind() const {
  if (vertex_array_ && context_ == gl::context()) {
    glBindVertexArray(vertex_array_);
    return;
  }
  context_ = gl::context();
  glGenVertexArrays(1, &vertex_array_);
  glGenBuffers(2, buffers_);
  glBindVertexArray(vertex_array_);
  glBindBuffer(GL_ARRAY_BUFFER, buffers_[0]);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers_[1]);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(triangles_.vertices.size() * sizeof(Vertex)),
               triangles_.vertices.data(), GL_STATIC_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(triangles_.indices.size() * 4),
               triangles_.indices.data(), GL_STATIC_DRAW);
  set_attributes(false);
}

// ── Collecting ───────────────────────────────────────────────────────────────────────────────────

Renderer::Renderer() : stream_(std::make_unique<Stream>()), card_(std::make_unique<Card>()) {}
Renderer::~Renderer() = default;

void Renderer::begin(const RenderTarget* target, int width, int height, const Color& background) {
  target_ = target;
  width_ = width;
  height_ = height;
  counts_ = {};
  stream_->clear();
  GlyphAtlas::get().make_room();
  if (target) {
    target->bind();
  } else {
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
  }
  glViewport(0, 0, width, height);
  glDisable(GL_SCISSOR_TEST);
  glClearColor(background.r * background.a, background.g * background.a,
               background.b * background.a, background.a);
  glClear(GL_COLOR_BUFFER_BIT);
}

// Does any of a record reach into the picture and its clip?
bool Renderer::visible(const Rect& bounds, const Transform& to_screen,
                       const DrawState& state) const {
  if (state.tint.a <= 0) return false;
  const double w = bounds.w / 2, h = bounds.h / 2;
  const Vec2 centre = to_screen * Vec2{bounds.x + w, bounds.y + h};
  const double x = std::abs(to_screen.x.x) * w + std::abs(to_screen.y.x) * h;
  const double y = std::abs(to_screen.x.y) * w + std::abs(to_screen.y.y) * h;
  if (centre.x + x < 0 || centre.y + y < 0 || centre.x - x > width_ || centre.y - y > height_)
    return false;
  return !state.clipped || state.clip.overlaps({centre.x - x, centre.y - y, 2 * x, 2 * y});
}

void Renderer::draw(const TextureRef& texture, const Rect& rect, const Rect& region,
                    const Transform& to_screen, const DrawState& state, const Sampling& sampling) {
  if (!texture || state.tint.a <= 0) return;
  // The four corners: two steps from the first.
  const Vec2 start = to_screen * rect.position();
  const auto x = float(start.x), y = float(start.y);
  const auto ax = float(to_screen.x.x * rect.w), ay = float(to_screen.x.y * rect.w);
  const auto bx = float(to_screen.y.x * rect.h), by = float(to_screen.y.y * rect.h);
  const float left = x + std::min(ax, 0.0f) + std::min(bx, 0.0f),
              right = x + std::max(ax, 0.0f) + std::max(bx, 0.0f);
  const float top = y + std::min(ay, 0.0f) + std::min(by, 0.0f),
              bottom = y + std::max(ay, 0.0f) + std::max(by, 0.0f);
  if (right < 0 || bottom < 0 || left > float(width_) || top > float(height_) ||
      (state.clipped && !state.clip.overlaps({left, top, right - left, bottom - top}))) {
    ++counts_.hidden;
    return;
  }
  ++counts_.records;
  const DrawKey key{texture.get(), state.material, sampling, false,
                    state.clipped ? stream_->clip_number(state.clip) : -1};
  CardVertex* out = stream_->quads(key, 4);
  const float across = texture->density() / float(texture->pixel_width());
  const float down = texture->density() / float(texture->pixel_height());
  const float u0 = float(region.x) * across, u1 = float(region.right()) * across;
  const float v0 = float(region.y) * down, v1 = float(region.bottom()) * down;
  const TintBits tint = tint_bits(state.tint, false);
  out[0] = {x, y, u0, v0, {}, tint};
  out[1] = {x + ax, y + ay, u1, v0, {}, tint};
  out[2] = {x + ax + bx, y + ay + by, u1, v1, {}, tint};
  out[3] = {x + bx, y + by, u0, v1, {}, tint};
}

void Renderer::draw(const Canvas& canvas, const Transform& given, const DrawState& state) {
  if (canvas.empty()) return;
  Transform to_screen = given;
  if (canvas.fits_pixels(given)) {
    const Vec2 recorded = canvas.to_screen_.origin, moved = given.origin - recorded;
    to_screen.origin = recorded + Vec2{std::round(moved.x), std::round(moved.y)};
  }
  if (!visible(canvas.bounds_, to_screen, state)) {
    ++counts_.hidden;
    return;
  }
  ++counts_.records;
  const int clip = state.clipped ? stream_->clip_number(state.clip) : -1;
  for (const Canvas::Command& command : canvas.commands_) {
    const Material* material = command.material ? command.material.get() : state.material;
    const DrawKey key{command.texture.get(), material, command.sampling, command.plain, clip};
    const TintBits tint = tint_bits(state.tint, command.glow);
    using Kind = Canvas::Command::Kind;
    if (command.kind == Kind::TEXT) {
      draw_text(canvas, canvas.texts_[command.first_index], to_screen, key, tint);
      continue;
    }
    if (command.kind == Kind::MESH) {
      const Canvas::PlacedMesh& placed = canvas.meshes_[command.first_index];
      const Transform t = to_screen * placed.place;
      stream_->mesh(key, {placed.mesh.get(),
                          {float(t.x.x), float(t.x.y), float(t.y.x), float(t.y.y)},
                          {float(t.origin.x), float(t.origin.y)},
                          {float(tint.r), float(tint.g), float(tint.b), float(tint.a)}});
      continue;
    }
    CardVertex* out =
        command.kind == Kind::QUADS
            ? stream_->quads(key, command.vertex_count)
            : stream_->triangles(key, command.vertex_count,
                                 canvas.indices_.data() + command.first_index, command.index_count);
    const Vertex* vertex = canvas.vertices_.data() + command.first_vertex;
    for (uint32_t i = 0; i < command.vertex_count; ++i, ++vertex) {
      const Vec2 point = to_screen * Vec2{vertex->x, vertex->y};
      out[i] = {float(point.x), float(point.y), vertex->u, vertex->v, vertex->color, tint};
    }
  }
}

void Renderer::draw_text(const Canvas& canvas, const Canvas::Text& text, const Transform& to_screen,
                         DrawKey key, const TintBits& tint) {
  const Transform place = to_screen * text.place;
  const bool upright = std::abs(place.x.y) < 1e-6 && std::abs(place.y.x) < 1e-6 && place.x.x > 0 &&
                       std::abs(place.x.x - place.y.y) < 1e-3 * place.x.x;
  const double scale = upright ? place.x.x : std::sqrt(std::abs(place.determinant()));
  if (scale <= 0) return;
  const std::vector<Vertex>& letters = canvas.letters(text, float(scale));
  key.texture = GlyphAtlas::get().texture().get();
  key.sampling = {Sampling::Filter::LINEAR, Sampling::Edge::CLAMP};
  CardVertex* out = stream_->quads(key, letters.size());
  // Upright texts start on whole pixels, so that every letter shows as it was drawn.
  const Vec2 start =
      upright ? Vec2{std::round(place.origin.x), std::round(place.origin.y)} : place.origin;
  const Vec2 right = upright ? Vec2{1, 0} : place.x / scale,
             down = upright ? Vec2{0, 1} : place.y / scale;
  for (const Vertex& letter : letters) {
    const Vec2 point = start + right * letter.x + down * letter.y;
    *out++ = {float(point.x), float(point.y), letter.u, letter.v, letter.color, tint};
  }
}

void Renderer::begin_sorted() {
  stream_->sorted_since.push_back(uint32_t(stream_->units.size()));
  stream_->piece_open = false;
}

void Renderer::sort_key(double y) {
  stream_->begin_unit(sortable(float(y)));
}

void Renderer::end_sorted() {
  stream_->sort_units();
}

// ── Submitting ───────────────────────────────────────────────────────────────────────────────────

void Renderer::end() {
  Stream& stream = *stream_;
  Card& card = *card_;
  card.prepare();
  card.forget();

  // One index list in the order of drawing; a new call only where something has to change.
  struct Call {
    DrawKey key;
    size_t first, count;
    int mesh;
  };
  static std::vector<Call> calls;
  static Pile<uint32_t> indices;
  calls.clear();
  indices.clear();
  uint32_t last_key = ~0u;
  for (const uint32_t number : stream.order) {
    const Piece& piece = stream.pieces[number];
    if (piece.mesh >= 0) {
      calls.push_back({stream.keys[piece.key], 0, 0, piece.mesh});
      last_key = ~0u;
      continue;
    }
    if (piece.key != last_key) {
      const DrawKey& key = stream.keys[piece.key];
      if (calls.empty() || calls.back().mesh >= 0 || !calls.back().key.joins(key)) {
        calls.push_back({key, indices.size(), 0, -1});
      } else if (calls.back().key.plain && !key.plain) {
        calls.back().key = key;
      }
      last_key = piece.key;
    }
    const uint32_t base = piece.first_vertex;
    if (piece.index_count) {
      uint32_t* out = indices.grow(piece.index_count);
      const uint32_t* from = stream.indices.data() + piece.first_index;
      for (uint32_t i = 0; i < piece.index_count; ++i) out[i] = base + from[i];
    } else {
      uint32_t* out = indices.grow(piece.vertex_count / 4 * 6);
      for (uint32_t v = base; v < base + piece.vertex_count; v += 4, out += 6) {
        out[0] = v;
        out[1] = v + 1;
        out[2] = v + 2;
        out[3] = v;
        out[4] = v + 2;
        out[5] = v + 3;
      }
    }
    calls.back().count = indices.size() - calls.back().first;
  }

  if (!calls.empty()) {
    SharedValues shared;
    const bool upside_down = target_ == nullptr;  // windows count their rows from the bottom
    const float down = upside_down ? -1.0f : 1.0f;
    shared.to_square[0] = 2.0f / float(width_);
    shared.to_square[1] = down * 2.0f / float(height_);
    shared.to_square[2] = -1;
    shared.to_square[3] = -down;
    shared.time = float(time_);
    shared.world_shadow = world_shadow_;
    glBindBuffer(GL_UNIFORM_BUFFER, card.shared);
    glBufferData(GL_UNIFORM_BUFFER, sizeof(shared), &shared, GL_DYNAMIC_DRAW);
    glBindBufferBase(GL_UNIFORM_BUFFER, SHARED_BINDING, card.shared);

    card.upload(stream.vertices, indices);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glDisable(GL_DEPTH_TEST);
    glDisable(GL_CULL_FACE);
    int clip = -1;
    for (const Call& call : calls) {
      card.use(call.key);
      if (call.key.clip != clip) {
        clip = call.key.clip;
        if (clip < 0) {
          glDisable(GL_SCISSOR_TEST);
        } else {
          const auto& [left, top, right, bottom] = stream.clips[size_t(clip)];
          glEnable(GL_SCISSOR_TEST);
          glScissor(left, upside_down ? height_ - bottom : top, std::max(0, right - left),
                    std::max(0, bottom - top));
        }
      }
      if (call.mesh >= 0) {
        const MeshDraw& draw = stream.meshes[size_t(call.mesh)];
        draw.mesh->bind();
        glVertexAttrib4fv(GLuint(Attribute::TINT), draw.tint);
        card.place(draw.axes, draw.origin);
        glDrawElements(GL_TRIANGLES, GLsizei(draw.mesh->index_count()), GL_UNSIGNED_INT, nullptr);
        glBindVertexArray(card.buffers[card.turn].vertex_array);
      } else {
        card.place(nullptr, nullptr);
        glDrawElements(GL_TRIANGLES, GLsizei(call.count), GL_UNSIGNED_INT,
                       reinterpret_cast<const void*>(call.first * 4));
      }
    }
    glBindVertexArray(0);
    glDisable(GL_SCISSOR_TEST);
    for (GLuint unit = 0; unit < MOST_UNITS; ++unit) {
      if (card.unit_samplers[unit]) glBindSampler(unit, 0);
    }
  }
  counts_.draw_calls = uint32_t(calls.size());
  counts_.vertices = uint32_t(stream.vertices.size());
  if (target_) target_->resolve();
}

Pixels Renderer::read(int x, int y, int width, int height) const {
  if (target_) return target_->read().crop(x, y, width, height);
  Pixels pixels(width, height);
  glBindFramebuffer(GL_FRAMEBUFFER, 0);
  glReadPixels(x, height_ - y - height, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
  // Windows have no opacity, and their lowest row comes first.
  const size_t row = size_t(width) * 4;
  for (int top = 0, bottom = height - 1; top < bottom; ++top, --bottom) {
    std::swap_ranges(pixels.data() + top * row, pixels.data() + (top + 1) * row,
                     pixels.data() + bottom * row);
  }
  for (size_t i = 3; i < row * height; i += 4) pixels.data()[i] = 255;
  return pixels;
}

}  // namespace kelbrin
