// Placing glyph pictures in rows of one texture.
#include "draw/glyph_atlas.h"

#include <algorithm>
#include <cmath>

#include "draw/font_face.h"

namespace kelbrin {

namespace {
constexpr int WIDTH = 2048, LEAST_HEIGHT = 1024, MOST_HEIGHT = 2048;
constexpr float MOST_SIZE = 256;
// Places between two pixels for which small letters are drawn one by one.
constexpr int SHIFTS = 4;
constexpr float SHIFTED_BELOW = 40;
}  // namespace

GlyphAtlas& GlyphAtlas::get() {
  static GlyphAtlas atlas;
  return atlas;
}

GlyphAtlas::GlyphAtlas() {
  start(LEAST_HEIGHT);
}

float GlyphAtlas::stepped(float size) {
  const float step = size < 32 ? 0.5f : size < 64 ? 1.0f : size < 128 ? 2.0f : 4.0f;
  return std::clamp(std::round(size / step) * step, 1.0f, MOST_SIZE);
}

const GlyphSlot& GlyphAtlas::find(const FontFace& face, uint32_t glyph, float size, float x,
                                  float outline) {
  const int shift =
      size < SHIFTED_BELOW && !face.colored() ? std::min(int(x * SHIFTS), SHIFTS - 1) : 0;
  const auto ring = uint64_t(std::clamp(outline, 0.0f, 63.0f) * 4 + 0.5f);
  const uint64_t key = uint64_t(face.number()) << 48 | uint64_t(glyph & 0xffff) << 32 |
                       uint64_t(size * 2) << 16 | ring << 4 | uint64_t(shift);
  auto [found, fresh] = slots_.try_emplace(key);
  GlyphSlot& slot = found->second;
  if (!fresh) return slot;

  const GlyphPicture picture = face.draw(glyph, size, float(shift) / SHIFTS, float(ring) / 4);
  if (picture.width == 0 || picture.height == 0) return slot;
  int left = 0, top = 0;
  if (!place(picture.width, picture.height, left, top)) {
    full_ = true;  // missing for this one frame; the next one starts with an empty texture
    return slot;
  }
  texture_->write(picture.texels.data(), left, top, picture.width, picture.height);
  slot.left = float(picture.left);
  slot.top = -float(picture.top);
  slot.width = float(picture.width);
  slot.height = float(picture.height);
  slot.u0 = float(left) / WIDTH;
  slot.v0 = float(top) / float(height_);
  slot.u1 = float(left + picture.width) / WIDTH;
  slot.v1 = float(top + picture.height) / float(height_);
  return slot;
}

bool GlyphAtlas::place(int width, int height, int& x, int& y) {
  constexpr int GAP = 1;
  if (x_ + width + GAP > WIDTH) {
    x_ = 0;
    y_ += row_height_;
    row_height_ = 0;
  }
  if (y_ + height + GAP > height_) return false;
  x = x_;
  y = y_;
  x_ += width + GAP;
  row_height_ = std::max(row_height_, height + GAP);
  return true;
}

void GlyphAtlas::make_room() {
  // What fills so soon after a new start are the letters of the screen itself: they get a larger
  // texture, as they must not be drawn anew all the time.
  constexpr int SOON = 300;
  ++frames_;
  if (!full_ && y_ < height_ * 3 / 4) return;
  const bool soon = frames_ < SOON;
  if (soon && !full_ && height_ == MOST_HEIGHT) return;
  start(soon ? MOST_HEIGHT : height_);
}

void GlyphAtlas::start(int height) {
  std::vector<uint8_t> clear(size_t(WIDTH) * height * 4);
  if (height == height_) {
    texture_->write(clear.data(), 0, 0, WIDTH, height);
  } else {
    texture_ = Texture::from_texels(WIDTH, height_ = height, std::move(clear));
  }
  slots_.clear();
  x_ = y_ = row_height_ = frames_ = 0;
  full_ = false;
  ++version_;
}

}  // namespace kelbrin
