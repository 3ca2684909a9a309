// Shaping words once, and breaking them into lines.
#include "draw/text_layout.h"

#include <algorithm>
#include <string>
#include <unordered_map>

#include "core/text.h"
#include "draw/font_face.h"
#include "draw/longest_word.h"
#include "draw/shaped_word.h"
#include "draw/system_letters.h"

namespace kelbrin {

namespace {

// Signs that belong to the one before them: joiners, looks, skin tones, marks above and below.
bool joins(char32_t c) {
  return c == 0x200D || c == 0xFE0E || c == 0xFE0F || c == 0x20E3 ||
         (c >= 0x1F3FB && c <= 0x1F3FF) || (c >= 0x300 && c <= 0x36F) ||
         (c >= 0x20D0 && c <= 0x20FF) || (c >= 0xE0020 && c <= 0xE007F);
}

// Numbers and lone signs belong to the word before them: "Lv. 12", "1 700", "300 ◆", "5 ★", "a —".
bool follows(char32_t first) {
  constexpr std::u32string_view SIGNS = U"+−×%/—–·→◆★₽";
  return (first >= U'0' && first <= U'9') || SIGNS.find(first) != SIGNS.npos;
}

std::shared_ptr<const ShapedWord> shape(const Font& font, std::string_view bytes) {
  std::u32string text = to_characters(bytes);
  // The full-width sign stands in no font of ours.
  std::replace(text.begin(), text.end(), U'\uFF20', U'@');
  auto word = std::make_shared<ShapedWord>();
  word->characters = uint32_t(text.size());
  word->follows = !text.empty() && follows(text[0]);

  std::vector<FontFace::Glyph> glyphs;
  for (size_t start = 0; start < text.size();) {
    // One piece for each face: the longest run of characters that it draws.
    auto face_at = [&](size_t i) {
      constexpr char32_t FOREIGN = 0x250;  // all letters before it are ours
      const FontFace* face = font.face_for(text[i], i + 1 < text.size() ? text[i + 1] : 0);
      return face || text[i] < FOREIGN ? face : SystemLetters::face_for(text[i]);
    };
    const FontFace* face = face_at(start);
    size_t end = start + 1;
    while (end < text.size() &&
           (joins(text[end]) || text[end - 1] == 0x200D || face_at(end) == face))
      ++end;
    if (!face) face = font.first_face();  // draws its box for a missing sign
    glyphs.clear();
    face->shape(std::u32string_view(text).substr(start, end - start), glyphs);
    const float base = word->full_width;
    for (const FontFace::Glyph& glyph : glyphs) {
      word->glyphs.push_back({face, glyph.index, base + glyph.x, glyph.y,
                              base + glyph.x + glyph.advance, uint32_t(start) + glyph.cluster});
      word->full_width += glyph.advance;
    }
    start = end;
  }
  word->width = word->full_width;
  for (size_t i = word->glyphs.size(); i-- > 0 && text[word->glyphs[i].character] == ' ';) {
    word->width = word->glyphs[i].x;
  }
  return word;
}

struct TextHash {
  using is_transparent = void;
  size_t operator()(std::string_view text) const { return std::hash<std::string_view>{}(text); }
};
using WordCache =
    std::unordered_map<std::string, std::shared_ptr<const ShapedWord>, TextHash, std::equal_to<>>;
constexpr size_t MOST_WORDS = 20000;

const std::shared_ptr<const ShapedWord>& shaped(const Font& font, std::string_view bytes) {
  static WordCache caches[2];
  static int fonts = 0;
  if (const int now = FontFace::arrived(); now != fonts) {
    fonts = now;
    for (WordCache& old : caches) old.clear();
  }
  WordCache& cache = caches[&font == &Font::bold()];
  auto found = cache.find(bytes);
  if (found != cache.end()) return found->second;
  if (cache.size() >= MOST_WORDS) {
    std::erase_if(cache, [](const auto& entry) { return entry.second.use_count() == 1; });
  }
  return cache.emplace(std::string(bytes), shape(font, bytes)).first->second;
}

// Chinese and Japanese know no spaces: a line may end behind any of their letters.
bool stands_alone(char32_t c) {
  return (c >= 0x3000 && c <= 0x30FF) || (c >= 0x3400 && c <= 0x9FFF) ||
         (c >= 0xF900 && c <= 0xFAFF) || (c >= 0xFF00 && c <= 0xFF60) ||
         (c >= 0x20000 && c <= 0x3FFFF);
}
// But none begins with these, or ends with those.
bool ends_phrase(char32_t c) {
  constexpr std::u32string_view SIGNS =
      U"、。，．・：；？！）」』】〉》〕ー々ぁぃぅぇぉっゃゅょァィゥェォッャュョ";
  return SIGNS.find(c) != SIGNS.npos;
}
bool begins_phrase(char32_t c) {
  constexpr std::u32string_view SIGNS = U"（「『【〈《〔";
  return SIGNS.find(c) != SIGNS.npos;
}

// How many bytes of a text without spaces belong together.
size_t together(std::string_view text) {
  constexpr uint8_t FIRST_ALONE = 0xE3;  // byte of such a letter
  char32_t last = 0;
  for (size_t at = 0; at < text.size();) {
    if (uint8_t(text[at]) < FIRST_ALONE) {
      const bool sign = std::string_view(",.!?:;)").find(text[at]) != std::string_view::npos;
      if (stands_alone(last) && !begins_phrase(last) && !sign) return at;
      if (!sign) last = 0;
      ++at;
      continue;
    }
    size_t next = at;
    const char32_t letter = next_character(text, next);
    const bool parts = stands_alone(letter) || stands_alone(last);
    if (at > 0 && parts && !ends_phrase(letter) && !begins_phrase(last)) return at;
    last = letter;
    at = next;
  }
  return text.size();
}

// A word with the spaces behind it. A line break is a word of its own.
std::string_view next_word(std::string_view text, size_t& position) {
  const size_t start = position;
  if (text[position] == '\n') return text.substr(position++, 1);
  uint8_t highest = 0;
  while (position < text.size() && text[position] != ' ' && text[position] != '\n')
    highest = std::max(highest, uint8_t(text[position++]));
  if (highest >= 0xE3) {
    const size_t end = start + together(text.substr(start, position - start));
    if (end < position) return text.substr(start, (position = end) - start);
  }
  while (position < text.size() && text[position] == ' ') ++position;
  return text.substr(start, position - start);
}

size_t bytes_of(std::string_view text, size_t characters) {
  size_t position = 0;
  while (characters-- > 0 && position < text.size()) next_character(text, position);
  return position;
}

// How many whole characters of a word fit into a width given in shares of the font size.
size_t characters_that_fit(const ShapedWord& word, float width) {
  size_t fitting = word.characters;
  for (size_t i = word.glyphs.size(); i-- > 0 && word.glyphs[i].end > width;) {
    fitting = word.glyphs[i].character;
  }
  return fitting;
}

}  // namespace

TextLayout::TextLayout(std::string_view text, const TextStyle& style, const TextBox& box)
    : style_(style) {
  const Font& font = style.face();
  const float size = style.size;
  line_height_ = font.line_height() * size;
  ascent_ = font.ascent() * size;
  if (size <= 0) return;
  // A hair more, so that a text fits into its own measured width.
  const float most = box.width > 0 ? box.width / size + 1e-3f : 1e30f;
  const bool wrap = box.wrap && box.width > 0;

  float x = box.indent / size;  // of the next piece, in shares of the font size
  float visible = x;            // without the spaces at the end
  uint32_t character = 0;
  lines_.push_back({0, 0, 0, 0});
  pieces_.reserve(size_t(std::ranges::count(text, ' ')) + 1);
  auto end_line = [&](size_t next) {
    lines_.back().piece_count = uint32_t(next) - lines_.back().first_piece;
    lines_.back().width = visible * size;
  };
  // The last pieces may move along.
  auto next_line = [&](size_t moving = 0) {
    if (box.most_lines > 0 && int(lines_.size()) >= box.most_lines) return false;
    const size_t first = pieces_.size() - moving;
    const float start = moving > 0 ? pieces_[first].x / size : x;
    if (moving > 0) visible = pieces_[first - 1].x / size + pieces_[first - 1].word->width;
    end_line(first);
    lines_.push_back({uint32_t(first), 0, 0, 0});
    for (size_t i = first; i < pieces_.size(); ++i) pieces_[i].x -= start * size;
    x -= start;
    visible = 0;
    return true;
  };
  // How many pieces the word takes along to the next line; none when little were left of a line.
  auto taken_along = [&](const ShapedWord& word) -> size_t {
    size_t first = pieces_.size();
    for (bool follows = word.follows; follows; follows = pieces_[first].word->follows) {
      if (--first <= lines_.back().first_piece) return 0;
    }
    const float width = first < pieces_.size() ? x - pieces_[first].x / size : 0;
    return width < most * 2 / 3 && width + word.width <= most ? pieces_.size() - first : 0;
  };
  auto place = [&](const std::shared_ptr<const ShapedWord>& word) {
    pieces_.push_back({word, x * size, character});
    visible = x + word->width;
    x += word->full_width;
    character += word->characters;
  };

  for (size_t position = 0; position < text.size() && !cut_;) {
    std::string_view word = next_word(text, position);
    if (word == "\n") {
      ++character;
      cut_ = !next_line();
      continue;
    }
    const std::shared_ptr<const ShapedWord>* whole = &shaped(font, word);
    if (wrap && x > 0 && x + (*whole)->width > most && !next_line(taken_along(**whole))) {
      cut_ = true;
      if (!box.ellipsis) break;
    }
    // A word that fits on no line is broken where it must.
    while (wrap && !cut_ && (*whole)->width > most) {
      const size_t fitting = std::max<size_t>(1, characters_that_fit(**whole, most));
      if (fitting >= (*whole)->characters) break;
      const size_t bytes = bytes_of(word, fitting);
      place(shaped(font, word.substr(0, bytes)));
      word.remove_prefix(bytes);
      whole = &shaped(font, word);
      cut_ = !next_line();
    }
    if (!cut_ || box.ellipsis) place(*whole);
  }
  end_line(pieces_.size());

  if (box.ellipsis && box.width > 0 && (cut_ || lines_.back().width > box.width + size * 1e-3f)) {
    cut_ = true;
    shorten(text, most);
  }
  for (Line& line : lines_) {
    width_ = std::max(width_, line.width);
    if (box.width <= 0) continue;
    const float rest = box.width - line.width;
    line.x = box.align == TextAlign::CENTRE ? rest / 2 : box.align == TextAlign::RIGHT ? rest : 0;
  }
}

// Takes characters from the end of the last line until "…" fits behind them.
void TextLayout::shorten(std::string_view text, float most) {
  const Font& font = style_.face();
  const auto dots = shaped(font, "…");
  Line& line = lines_.back();
  while (pieces_.size() > line.first_piece) {
    const Piece piece = pieces_.back();
    pieces_.pop_back();
    const float start = piece.x / style_.size, room = most - dots->width - start;
    size_t keep = room > 0 ? characters_that_fit(*piece.word, room) : 0;
    const size_t from = bytes_of(text, piece.first_character);
    std::string_view rest = text.substr(from, bytes_of(text.substr(from), keep));
    while (rest.ends_with(' ')) rest.remove_suffix(1);
    if (rest.empty() && pieces_.size() > line.first_piece) continue;
    float x = piece.x;
    if (!rest.empty()) {
      const auto& word = shaped(font, rest);
      pieces_.push_back({word, x, piece.first_character});
      x += word->full_width * style_.size;
    }
    pieces_.push_back({dots, x, piece.first_character + uint32_t(character_count(rest))});
    line.width = x + dots->width * style_.size;
    break;
  }
  line.piece_count = uint32_t(pieces_.size()) - line.first_piece;
}

float TextLayout::caret_x(size_t character) const {
  const float shift = lines_.empty() ? 0 : lines_[0].x;
  float x = 0;
  for (const Piece& piece : pieces_) {
    for (const auto& glyph : piece.word->glyphs) {
      if (piece.first_character + glyph.character >= character)
        return shift + piece.x + glyph.x * style_.size;
      x = piece.x + glyph.end * style_.size;
    }
  }
  return shift + x;
}

size_t TextLayout::caret_at(float x) const {
  if (lines_.empty()) return 0;
  x -= lines_[0].x;
  size_t end = 0;
  for (const Piece& piece : pieces_) {
    for (const auto& glyph : piece.word->glyphs) {
      const float middle = piece.x + (glyph.x + glyph.end) / 2 * style_.size;
      if (x < middle) return piece.first_character + glyph.character;
    }
    end = piece.first_character + piece.word->characters;
  }
  return end;
}

Vec2 text_size(std::string_view text, const TextStyle& style, float width) {
  return TextLayout(text, style, {.width = width}).size();
}

int fitting_size(int size, double width, double room, int least) {
  room = std::max(room, 0.0);  // boxes that are not laid out yet may have none
  if (width <= room) return size;
  return std::max(least, static_cast<int>(size * room / width));
}

float longest_word(std::string_view text, const TextStyle& style) {
  float longest = 0, before = 0;  // of the words that the next one may belong to
  for (size_t position = 0; position < text.size();) {
    const std::string_view bytes = next_word(text, position);
    if (bytes == "\n") {
      before = 0;
      continue;
    }
    const ShapedWord& word = *shaped(style.face(), bytes);
    if (!word.follows) before = 0;
    longest = std::max(longest, before + word.width);
    before += word.full_width;
  }
  return longest * style.size;
}

}  // namespace kelbrin
