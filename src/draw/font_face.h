// One font file: which signs it has, how words are shaped, how a glyph looks at a size.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct FT_FaceRec_;
struct hb_blob_t;
struct hb_font_t;

namespace kelbrin {

// Premultiplied texels of one glyph; `left` and `top` lead from its origin on the baseline to the
// corner.
struct GlyphPicture {
  int width = 0, height = 0, left = 0, top = 0;
  std::vector<uint8_t> texels;
};

class FontFace {
 public:
  // None of its signs lies outside `first` to `last`.
  FontFace(std::string path, bool colored, uint8_t number, char32_t first = 0,
           char32_t last = 0x10FFFF)
      : path_(std::move(path)), first_(first), last_(last), number_(number), colored_(colored) {}
  virtual ~FontFace();
  FontFace(const FontFace&) = delete;

  // How many fonts have come that were missing when a text asked for them: in browsers, and those
  // of the system. Texts that were laid out before are to be laid out anew.
  static int arrived();

  uint8_t number() const { return number_; }  // small and unique, for keys
  bool colored() const { return colored_; }
  // The file is opened at the first question. A missing, damaged or coming one has no signs.
  virtual bool has(char32_t character) const;
  bool usable() const { return open(); }
  float ascent() const;
  float descent() const;

  struct Glyph {
    uint32_t index;
    uint32_t cluster;     // position of its first character in the shaped text
    float x, y, advance;  // in shares of the font size
  };
  virtual void shape(std::u32string_view text, std::vector<Glyph>& out) const;

  // At a size in px. `shift` moves it right by a part of a px; `outline` is the radius around the
  // letters.
  virtual GlyphPicture draw(uint32_t index, float size, float shift, float outline) const;

 protected:
  // The file's bytes; null when it is missing.
  virtual hb_blob_t* read() const;
  std::string path_;
  unsigned index_ = 0;  // of the font in its file

 private:
  bool open() const;
  GlyphPicture draw_colored(uint32_t index, float size) const;

  char32_t first_, last_;
  uint8_t number_;
  bool colored_;
  mutable bool tried_ = false;
  mutable FT_FaceRec_* face_ = nullptr;
  mutable hb_font_t* shaper_ = nullptr;
  mutable float em_ = 1;  // font units in the font size
};

}  // namespace kelbrin
