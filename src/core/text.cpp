// Characters, letter case, natural order.
#include "core/text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <span>

#include "core/names.h"
#include "core/value.h"

namespace kelbrin {

char32_t next_character(std::string_view text, size_t& position) {
  const auto byte = [&](size_t at) { return static_cast<unsigned char>(text[at]); };
  const unsigned char first = byte(position);
  if (first < 0x80) {
    ++position;
    return first;
  }
  const int more = first >= 0xF0 && first < 0xF5   ? 3
                   : first >= 0xE0 && first < 0xF0 ? 2
                   : first >= 0xC2 && first < 0xE0 ? 1
                                                   : 0;
  if (more == 0 || position + static_cast<size_t>(more) >= text.size()) {
    ++position;
    return 0xFFFD;
  }
  char32_t code = first & (0x3F >> more);
  for (int i = 1; i <= more; ++i) {
    const unsigned char next = byte(position + static_cast<size_t>(i));
    if ((next & 0xC0) != 0x80) {
      ++position;
      return 0xFFFD;
    }
    code = code << 6 | (next & 0x3F);
  }
  constexpr char32_t LEAST[] = {0, 0x80, 0x800, 0x10000};
  if (code < LEAST[more] || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000)) {
    ++position;
    return 0xFFFD;
  }
  position += static_cast<size_t>(more) + 1;
  return code;
}

std::u32string to_characters(std::string_view text) {
  std::u32string characters;
  characters.reserve(text.size());
  for (size_t at = 0; at < text.size();) characters += next_character(text, at);
  return characters;
}

void append_character(std::string& text, char32_t code) {
  if (code < 0x80) {
    text += static_cast<char>(code);
  } else if (code < 0x800) {
    text += static_cast<char>(0xC0 | code >> 6);
    text += static_cast<char>(0x80 | (code & 63));
  } else if (code < 0x10000) {
    text += static_cast<char>(0xE0 | code >> 12);
    text += static_cast<char>(0x80 | (code >> 6 & 63));
    text += static_cast<char>(0x80 | (code & 63));
  } else {
    text += static_cast<char>(0xF0 | code >> 18);
    text += static_cast<char>(0x80 | (code >> 12 & 63));
    text += static_cast<char>(0x80 | (code >> 6 & 63));
    text += static_cast<char>(0x80 | (code & 63));
  }
}

std::string from_characters(std::u32string_view characters) {
  std::string text;
  text.reserve(characters.size());
  for (const char32_t c : characters) append_character(text, c);
  return text;
}

size_t character_count(std::string_view text) {
  size_t count = 0;
  for (size_t at = 0; at < text.size(); ++count) next_character(text, at);
  return count;
}

std::string first_characters(std::string_view text, size_t count) {
  size_t at = 0;
  while (count-- > 0 && at < text.size()) next_character(text, at);
  return std::string(text.substr(0, at));
}

namespace {
// Ranges of small letters with their distance to the capital ones.
struct CaseRange {
  char32_t first, last;
  int distance;
  bool alternating;  // capital and small letter side by side
};
constexpr CaseRange CASES[] = {
    {'a', 'z', 32, false},   {0xE0, 0xF6, 32, false},   {0xF8, 0xFE, 32, false},
    {0x101, 0x137, 1, true}, {0x13A, 0x148, 1, true},   {0x14B, 0x177, 1, true},
    {0x17A, 0x17E, 1, true}, {0x430, 0x44F, 32, false}, {0x450, 0x45F, 80, false},
    {0x461, 0x481, 1, true}, {0x48B, 0x4BF, 1, true},   {0x4C2, 0x4CE, 1, true},
    {0x4D1, 0x52F, 1, true},
};
}  // namespace

char32_t upper(char32_t c) {
  for (const CaseRange& range : CASES) {
    if (c < range.first || c > range.last) continue;
    if (range.alternating && (c - range.first) % 2 != 0) continue;
    return c - static_cast<char32_t>(range.distance);
  }
  return c;
}

char32_t lower(char32_t c) {
  for (const CaseRange& range : CASES) {
    const char32_t small = c + static_cast<char32_t>(range.distance);
    if (small < range.first || small > range.last) continue;
    if (range.alternating && (small - range.first) % 2 != 0) continue;
    return small;
  }
  return c;
}

std::string to_upper(std::string_view text) {
  std::string out;
  out.reserve(text.size());
  for (size_t at = 0; at < text.size();) append_character(out, upper(next_character(text, at)));
  return out;
}

std::string to_lower(std::string_view text) {
  std::string out;
  out.reserve(text.size());
  for (size_t at = 0; at < text.size();) append_character(out, lower(next_character(text, at)));
  return out;
}

bool is_letter(char32_t c) {
  return upper(c) != lower(c);
}

bool same_name(std::string_view a, std::string_view b) {
  // The next character that shows, in lower case; 0 at the end.
  const auto next = [](std::string_view text, size_t& at) {
    while (at < text.size()) {
      if (const char32_t c = next_character(text, at); !is_invisible(c)) return lower(c);
    }
    return char32_t{0};
  };
  for (size_t i = 0, j = 0;;) {
    const char32_t x = next(a, i), y = next(b, j);
    if (x != y) return false;
    if (x == 0) return true;
  }
}

std::string trimmed(std::string_view text) {
  while (!text.empty() && is_blank(text.front())) text.remove_prefix(1);
  while (!text.empty() && is_blank(text.back())) text.remove_suffix(1);
  return std::string(text);
}

std::vector<std::string> split(std::string_view text, char separator) {
  std::vector<std::string> parts;
  while (true) {
    const size_t end = text.find(separator);
    parts.emplace_back(text.substr(0, end));
    if (end == std::string_view::npos) return parts;
    text.remove_prefix(end + 1);
  }
}

std::string join(const std::vector<std::string>& parts, std::string_view separator) {
  std::string out;
  for (size_t i = 0; i < parts.size(); ++i) {
    if (i) out += separator;
    out += parts[i];
  }
  return out;
}

std::string replaced(std::string_view text, std::string_view from, std::string_view to) {
  std::string out;
  if (from.empty()) return std::string(text);
  while (true) {
    const size_t found = text.find(from);
    out += text.substr(0, found);
    if (found == std::string_view::npos) return out;
    out += to;
    text.remove_prefix(found + from.size());
  }
}

bool natural_less(std::string_view a, std::string_view b) {
  size_t i = 0, j = 0;
  while (i < a.size() && j < b.size()) {
    if (is_digit(static_cast<unsigned char>(a[i])) && is_digit(static_cast<unsigned char>(b[j]))) {
      const auto run = [](std::string_view text, size_t& at) {
        while (at < text.size() && text[at] == '0') ++at;
        const size_t start = at;
        while (at < text.size() && is_digit(static_cast<unsigned char>(text[at]))) ++at;
        return text.substr(start, at - start);
      };
      const std::string_view x = run(a, i), y = run(b, j);
      if (x.size() != y.size()) return x.size() < y.size();
      if (x != y) return x < y;
      continue;
    }
    const char32_t x = lower(next_character(a, i)), y = lower(next_character(b, j));
    if (x != y) return x < y;
  }
  if (i == a.size() && j == b.size()) return a < b;  // differ in case or leading zeros at most
  return i == a.size();
}

int64_t read_whole(std::string_view text, int64_t otherwise) {
  if (text.starts_with('+')) text.remove_prefix(1);
  int64_t number = 0;
  const auto end = text.data() + text.size();
  const auto read = std::from_chars(text.data(), end, number);
  if (text.empty() || read.ptr != end || read.ec == std::errc::invalid_argument) return otherwise;
  if (read.ec == std::errc::result_out_of_range) return text.front() == '-' ? INT64_MIN : INT64_MAX;
  return number;
}

double read_real(std::string_view text, double otherwise) {
  if (text.starts_with('+')) text.remove_prefix(1);
  double number = 0;
  const auto end = text.data() + text.size();
  const auto read = std::from_chars(text.data(), end, number);
  const bool whole_text = !text.empty() && read.ptr == end && read.ec == std::errc();
  return whole_text && std::isfinite(number) ? number : otherwise;  // "nan" and "inf" are read too
}

namespace {

struct CharacterRange {
  char32_t first, last;
};
bool is_in(std::span<const CharacterRange> ranges, char32_t c) {
  return std::ranges::any_of(ranges, [c](const auto& r) { return c >= r.first && c <= r.last; });
}

constexpr CharacterRange CONTROLS[] = {{0, 0x1F}, {0x7F, 0x9F}, {0x2028, 0x2029}};
// They turn the direction of writing, also of what follows, or are not seen at all.
constexpr CharacterRange DIRECTIONS[] = {
    {0x61C, 0x61C}, {0x200E, 0x200F}, {0x202A, 0x202E}, {0x2066, 0x2069}, {0xFEFF, 0xFEFF}};
// Accents and the like, drawn over the character before. The frame of a key (0x20E3) is part of
// emoji.
constexpr CharacterRange MARKS[] = {{0x300, 0x36F},   {0x483, 0x489},   {0x1AB0, 0x1AFF},
                                    {0x1DC0, 0x1DFF}, {0x20D0, 0x20E2}, {0x20E4, 0x20FF},
                                    {0xFE20, 0xFE2F}};

}  // namespace

std::string harmless(std::string_view text, size_t most_characters) {
  constexpr int MOST_MARKS = 2;  // more in a row only smear over the neighbours
  std::string out;
  size_t count = 0;
  int marks = 0;
  for (size_t at = 0; at < text.size() && count < most_characters;) {
    const char32_t c = next_character(text, at);
    if (is_in(CONTROLS, c) || is_in(DIRECTIONS, c)) continue;
    marks = is_in(MARKS, c) ? marks + 1 : 0;
    if (marks > MOST_MARKS) continue;
    append_character(out, c);
    ++count;
  }
  return out;
}

std::string log_safe(std::string_view text) {
  std::string out(text);
  for (char& c : out) {
    if (static_cast<unsigned char>(c) < 0x20 || c == 0x7F) c = ' ';
  }
  return out;
}

}  // namespace kelbrin
