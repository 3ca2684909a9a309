// The browser draws the letters, whatever fonts it takes them from.
#include <string>
#include <unordered_map>
#include <vector>

#include "core/browser_page.h"
#include "core/text.h"
#include "draw/font_face.h"
#include "draw/system_letters.h"

namespace kelbrin {

namespace {

// Thai is written without spaces; only its marks hang on the letter before.
bool begins_thai(char32_t c) {
  return c >= 0xE00 && c <= 0xE7F && c != 0xE31 && !(c >= 0xE33 && c <= 0xE3A) &&
         !(c >= 0xE47 && c <= 0xE4E);
}

class BrowserFont : public FontFace {
 public:
  BrowserFont() : FontFace({}, false, 64) {}
  bool has(char32_t) const override { return true; }

  // Glyph numbers are those of the pieces, in the order of their first use. Letters that join their
  // neighbours stay one piece; Chinese, Japanese, Korean and Thai ones do not.
  void shape(std::u32string_view text, std::vector<Glyph>& out) const override {
    constexpr char32_t FIRST_APART = 0x2E80;
    constexpr size_t MOST_PIECES = 0xFFFF, LONGEST = 24;  // letters: a piece fits on a line
    float pen = 0;
    for (size_t start = 0, end = 0; start < text.size(); start = end) {
      do {
        ++end;
      } while (end < text.size() && end - start < LONGEST && text[start] < FIRST_APART &&
               text[end] < FIRST_APART && !begins_thai(text[end]));
      const std::string piece = from_characters(text.substr(start, end - start));
      auto [found, fresh] = numbers_.try_emplace(piece, uint32_t(pieces_.size()));
      if (fresh && pieces_.size() < MOST_PIECES) pieces_.push_back(piece);
      const float advance = place(piece, MEASURED, 0).advance / MEASURED;
      out.push_back({found->second, uint32_t(start), pen, 0, advance});
      pen += advance;
    }
  }

  GlyphPicture draw(uint32_t index, float size, float, float outline) const override {
    if (index >= pieces_.size()) return {};
    const Place around = place(pieces_[index], size, outline);
    GlyphPicture picture{
        int(around.width), int(around.height), int(around.left), int(around.top), {}};
    std::vector<uint8_t> covered(size_t(picture.width) * picture.height);
    page_draw_letters(pieces_[index].c_str(), size, outline, covered.data());
    for (const uint8_t one : covered) picture.texels.insert(picture.texels.end(), 4, one);
    return picture;
  }

 private:
  static constexpr float MEASURED = 100;  // px; exact enough for all sizes
  struct Place {
    float left, top, width, height, advance;
  };
  static Place place(const std::string& text, double size, double outline) {
    float all[5];
    page_measure_letters(text.c_str(), size, outline, all);
    return {all[0], all[1], all[2], all[3], all[4]};
  }

  mutable std::vector<std::string> pieces_;
  mutable std::unordered_map<std::string, uint32_t> numbers_;
};

}  // namespace

const FontFace* SystemLetters::face_for(char32_t character) {
  static const BrowserFont font;
  // Emoji would lose their colours; most of them are on their way.
  const bool picture = character >= 0x1F000 && character < 0x20000;
  return picture ? nullptr : &font;
}

int SystemLetters::found() {
  return 0;
}

}  // namespace kelbrin
