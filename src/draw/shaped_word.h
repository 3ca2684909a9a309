// A word as the fonts lay it out, in shares of the font size, so that it serves all sizes.
#pragma once

#include <cstdint>
#include <vector>

namespace kelbrin {

class FontFace;

struct ShapedWord {
  struct Glyph {
    const FontFace* face;
    uint32_t index;
    float x, y;  // of its origin, from the start of the word on the baseline
    float end;   // where the next one starts
    uint32_t character;
  };
  std::vector<Glyph> glyphs;
  float width = 0;  // without the spaces at the end
  float full_width = 0;
  uint32_t characters = 0;
  bool follows = false;  // stays on the line of the word before it
};

}  // namespace kelbrin
