// The one texture in which all letters and colour signs lie that are being shown, each drawn for
// the exact size it is seen at.
#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "draw/texture.h"

namespace kelbrin {

class FontFace;

struct GlyphSlot {
  float left = 0, top = 0, width = 0,
        height = 0;  // px from the glyph's origin; no width: nothing to see
  float u0 = 0, v0 = 0, u1 = 0, v1 = 0;
};

class GlyphAtlas {
 public:
  static GlyphAtlas& get();

  // Sizes come in steps that the eye does not tell apart, so that growing texts do not fill the
  // texture.
  static float stepped(float size);

  // `x` is where the origin falls between two pixels, from 0 to below 1: small letters are drawn
  // for that.
  const GlyphSlot& find(const FontFace& face, uint32_t glyph, float size, float x, float outline);

  const TextureRef& texture() const { return texture_; }
  // Changes when all places change.
  uint32_t version() const { return version_; }
  // Between two frames: starts anew when the texture is nearly full, with a larger one where a
  // screen needs it.
  void make_room();

 private:
  GlyphAtlas();
  void start(int height);
  bool place(int width, int height, int& x, int& y);

  TextureRef texture_;
  int height_ = 0;
  uint32_t version_ = 0;
  std::unordered_map<uint64_t, GlyphSlot> slots_;
  int x_ = 0, y_ = 0, row_height_ = 0;
  bool full_ = false;
  int frames_ = 0;  // since the last new start
};

}  // namespace kelbrin
