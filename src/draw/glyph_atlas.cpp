// Placing glyph pictures in rows of one texture.
#include "draw/glyph_atlas.h"

#include <algorithm>
#include <cmath>

#include "draw/font_face.h"

namespace kelbrin {

namespace {
constexpr int WIDTH = 2048, LEAST_HEIGHT = 1024, MOST_HEIGHT = 2048;
constexpr int RIM = 1;  // clear texels round every glyph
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
  const int width = picture.width + 2 * RIM, height = picture.height + 2 * RIM;
  int left = 0, top = 0;
  if (!place(width, height, left, top)) {
    full_ = true;  // missing for this one frame; the next one starts with an empty texture
    return slot;
  }
  // With its rim, as something else may have stood there.
  std::vector<uint8_t> rimmed(size_t(width) * height * 4);
  const size_t row = size_t(picture.width) * 4;
  for (int y = 0; y < picture.height; ++y) {
    std::copy_n(picture.texels.data() + y * row, row,
                rimmed.data() + (size_t(y + RIM) * width + RIM) * 4);
  }
  texture_->write(rimmed.data(), left, top, width, height);
  left += RIM;
  top += RIM;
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
  if (x_ + width > WIDTH) {
    x_ = 0;
    y_ += row_height_;
    row_height_ = 0;
  }
  if (y_ + height > height_) return false;
  x = x_;
  y = y_;
  x_ += width;
  row_height_ = std::max(row_height_, height);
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
  // The old letters stay until others take their places: clearing all would hold up a frame.
  if (height != height_) {
    height_ = height;
    texture_ =
        Texture::from_texels(WIDTH, height, std::vector<uint8_t>(size_t(WIDTH) * height * 4));
  }
  slots_.clear();
  x_ = y_ = row_height_ = frames_ = 0;
  full_ = false;
  ++version_;
}

}  // namespace kelbrin
