// Fonts: a chain of faces, in which the first that has a sign draws it.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace kelbrin {

class FontFace;

class Font {
 public:
  // The two fonts of the program, with signs and colour emoji behind them.
  static const Font& text();
  static const Font& bold();

  // Distances in shares of the font size.
  float ascent() const { return ascent_; }
  float descent() const { return descent_; }
  float line_height() const { return ascent_ + descent_; }

  // The face that draws a character in front of that other one, which may give it a colour, a skin
  // tone or company; null when no packaged one has it.
  const FontFace* face_for(char32_t character, char32_t next = 0) const;
  const FontFace* first_face() const { return faces_.front(); }
  // Characters of a text for which no packaged font has a sign.
  std::u32string missing(std::string_view text) const;
  // The letters, signs and emoji that screens rely on: several carry meaning by themselves.
  static const char* const NEEDED;

 private:
  explicit Font(const FontFace* first);
  std::vector<const FontFace*> faces_;
  float ascent_ = 0.95f, descent_ = 0.25f;
};

}  // namespace kelbrin
