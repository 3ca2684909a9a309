// Laying out texts: what measuring answers is exactly what drawing uses. Shaped words are cached
// for all sizes, so a known text costs next to nothing.
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "draw/font.h"

namespace kelbrin {

struct TextStyle {
  const Font* font = nullptr;  // the program's text font unless set
  float size = 16;
  float outline = 0;  // width of the outline outside the letters

  const Font& face() const { return font ? *font : Font::text(); }
};

enum class TextAlign : uint8_t { LEFT, CENTRE, RIGHT };

struct TextBox {
  // Wraps at words, and inside a word that does not fit. Lines are aligned in this width. 0:
  // endless.
  float width = 0;
  TextAlign align = TextAlign::LEFT;
  bool wrap = true;       // else the width only aligns, and cuts when `ellipsis` is set
  bool ellipsis = false;  // the last line that fits ends with "…"
  int most_lines = 0;     // 0: any number
  float indent = 0;       // of the first line
};

class FontFace;
struct ShapedWord;

class TextLayout {
 public:
  TextLayout() = default;
  TextLayout(std::string_view text, const TextStyle& style, const TextBox& box = {});

  // Widest line and sum of the line heights.
  Vec2 size() const { return {width_, lines_.size() * line_height()}; }
  float line_height() const { return line_height_; }
  size_t line_count() const { return lines_.size(); }
  // From the top of a line to its baseline.
  float ascent() const { return ascent_; }
  const TextStyle& style() const { return style_; }
  // Did the ellipsis or the limit of lines cut something away?
  bool cut() const { return cut_; }

  // For text fields of one line: where the caret stands before the character of that number, and
  // the caret nearest to a point.
  float caret_x(size_t character) const;
  size_t caret_at(float x) const;

 private:
  friend class Canvas;
  struct Piece {
    std::shared_ptr<const ShapedWord> word;
    float x;  // from the left edge of its line, in units
    uint32_t first_character;
  };
  struct Line {
    uint32_t first_piece, piece_count;
    float x, width;
  };
  void shorten(std::string_view text, float most);

  TextStyle style_;
  std::vector<Piece> pieces_;
  std::vector<Line> lines_;
  float width_ = 0, line_height_ = 0, ascent_ = 0;
  bool cut_ = false;
};

// Size of a text in one line, or wrapped in a width.
Vec2 text_size(std::string_view text, const TextStyle& style, float width = 0);
// The largest whole size of letters, of at most `size` and at least `least`, in which a line has
// room that is so wide in `size`.
int fitting_size(int size, double width, double room, int least = 1);

}  // namespace kelbrin
