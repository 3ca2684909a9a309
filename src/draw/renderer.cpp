// Collecting what records draw.
#include "draw/renderer.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "draw/card.h"
#include "draw/glyph_atlas.h"

namespace kelbrin {

namespace {

int16_t tint_part(float value) {
  return int16_t(std::clamp(value, 0.0f, 7.99f) * 4096 + 0.5f);
}

TintBits tint_bits(const Color& tint, bool glow) {
  if (tint == Color{} && !glow) return {4096, 4096, 4096, 4096};
  const int16_t opacity = tint_part(tint.a);
  return {tint_part(tint.r), tint_part(tint.g), tint_part(tint.b),
          glow ? int16_t(-opacity) : opacity};
}

struct OutlinedText {
  Color outline, letters;
};

// The colours in which an outlined text fades like one picture. Its letters lie over the outline,
// which would shine through and make them muddy. So they are drawn in the colour that is still
// missing there:
//
//     wanted = kept * outline as it is drawn + (1 - kept) * missing
//
// `kept` is the share of what lies below that the letters let through. It follows from the ground:
// outline and letters must together leave as much of it as the one picture would.
OutlinedText faded(const Color& letters, const Color& outline, float opacity) {
  // Some texts are faded by their own colours.
  const float most = std::max(letters.a, outline.a), shown = opacity * most;
  // The outline fades ahead, or it would stand out where those of neighbours overlap.
  const float ring = shown * shown * outline.a / most;
  const Color around = outline.with_opacity(ring / opacity);
  // Letters can only add light. Towards the end they would have to take away half of the outline's:
  // dark ones in a bright outline stay as they are.
  constexpr float UNSEEN = 0.25f;
  if (std::max({outline.r - 2 * letters.r, outline.g - 2 * letters.g, outline.b - 2 * letters.b}) >
      UNSEEN)
    return {around, letters};
  const float letter = letters.a / most, behind = (1 - letter) * outline.a / most;
  const float kept = (1 - shown * (letter + behind)) / (1 - ring);
  const auto missing = [&](float of_letter, float of_outline) {
    const float wanted = shown * (letter * of_letter + behind * of_outline);
    return (wanted - kept * ring * of_outline) / (1 - kept);
  };
  return {around,
          {missing(letters.r, outline.r), missing(letters.g, outline.g),
           missing(letters.b, outline.b), (1 - kept) / opacity}};
}

// Orders whole numbers like the reals they are made from.
uint32_t sortable(float value) {
  const uint32_t bits = std::bit_cast<uint32_t>(value == 0 ? 0.0f : value);
  return bits & 0x80000000u ? ~bits : bits | 0x80000000u;
}

}  // namespace

// ── Collecting ──────────────────────────────────────────────────────────────────────────────────

// With room for the fullest page: growing would hold up its first picture.
Renderer::Renderer() : stream_(std::make_unique<Stream>()), card_(std::make_unique<Card>()) {
  constexpr size_t VERTICES = 1 << 15, INDICES = 1 << 17;
  stream_->vertices.reserve(VERTICES);
  stream_->indices.reserve(INDICES);
  stream_->joined.reserve(INDICES);
}
Renderer::~Renderer() = default;

void Renderer::begin(const RenderTarget* target, int width, int height, const Color& background) {
  target_ = target;
  width_ = width;
  height_ = height;
  counts_ = {};
  field_ = {};
  stream_->clear();
  GlyphAtlas::get().make_room();
  background_ = background;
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
  constexpr Color WHITE;
  out[0] = {x, y, u0, v0, WHITE, tint};
  out[1] = {x + ax, y + ay, u1, v0, WHITE, tint};
  out[2] = {x + ax + bx, y + ay + by, u1, v1, WHITE, tint};
  out[3] = {x + bx, y + by, u0, v1, WHITE, tint};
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
    DrawKey key{command.texture.get(), material, command.sampling, command.plain, clip};
    if (command.mask >= 0) [[unlikely]] {
      const Canvas::Mask& mask = canvas.masks_[size_t(command.mask)];
      key.clip = stream_->masked_clip(clip, *mask.texture, to_screen * mask.place);
    }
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
  const auto add = [&](size_t from, size_t end, const Color& color) {
    for (size_t i = from; i < end; ++i) {
      const Vertex& letter = letters[i];
      const Vec2 point = start + right * letter.x + down * letter.y;
      *out++ = {float(point.x), float(point.y), letter.u, letter.v, color, tint};
    }
  };
  constexpr float UNSEEN = 1e-4f;
  const float opacity = float(tint.a) / 4096;
  const float shown = opacity * std::max(text.color.a, text.outline_color.a);
  const bool fades = text.outlines_end > 0 && shown > UNSEEN && shown < 1;
  const OutlinedText colors = fades ? faded(text.color, text.outline_color, opacity)
                                    : OutlinedText{text.outline_color, text.color};
  add(0, text.outlines_end, colors.outline);
  add(text.outlines_end, text.letters_end, colors.letters);
  add(text.letters_end, letters.size(), {1, 1, 1, text.color.a});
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

// ── Submitting ──────────────────────────────────────────────────────────────────────────────────

void Renderer::join() {
  stream_->join_pieces(width_, height_);
  counts_.draw_calls = uint32_t(stream_->calls.size());
  counts_.vertices = uint32_t(stream_->vertices.size());
  counts_.bytes =
      stream_->vertices.size() * sizeof(CardVertex) + stream_->joined.size() * sizeof(uint32_t);
}

void Renderer::end() {
  join();
  shown_ = 0;
  submit();
}

bool Renderer::end_if_changed() {
  join();
  const uint64_t picture = digest();
  if (picture && picture == shown_) return false;
  submit();
  shown_ = picture;
  return true;
}

uint64_t Renderer::digest() const {
  uint64_t seed = target_ ? target_->texture()->serial() : 0;
  for (const double part :
       {double(width_), double(height_), double(gl::context()), double(background_.r),
        double(background_.g), double(background_.b), double(background_.a), field_.x.x, field_.x.y,
        field_.y.x, field_.y.y, field_.origin.x, field_.origin.y,
        double(shader_globals().world_shadow)}) {
    seed = seed * 1000003 ^ std::bit_cast<uint64_t>(part);
  }
  return stream_->digest(seed);
}

void Renderer::submit() {
  if (target_) {
    target_->bind();
  } else {
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    card_->clock.begin();
  }
  glViewport(0, 0, width_, height_);
  glDisable(GL_SCISSOR_TEST);
  glClearColor(background_.r * background_.a, background_.g * background_.a,
               background_.b * background_.a, background_.a);
  glClear(GL_COLOR_BUFFER_BIT);
  card_->submit(*stream_, width_, height_, target_ == nullptr, field_.inverse());
  if (target_) {
    target_->resolve();
  } else {
    card_->clock.end();
  }
}

double Renderer::card_time() const {
  return card_->clock.seconds();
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
