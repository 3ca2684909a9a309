// Texts as players see them: lengths and cuts count characters, letters are Latin and Cyrillic.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace kelbrin {

// Broken bytes read as U+FFFD, one a byte.
std::u32string to_characters(std::string_view text);
std::string from_characters(std::u32string_view characters);
void append_character(std::string& text, char32_t character);
// Reads the character at a byte position and moves the position behind it.
char32_t next_character(std::string_view text, size_t& position);

size_t character_count(std::string_view text);
// The first characters, never cutting one.
std::string first_characters(std::string_view text, size_t count);

char32_t upper(char32_t character);
char32_t lower(char32_t character);
std::string to_upper(std::string_view text);
std::string to_lower(std::string_view text);
bool is_letter(char32_t character);
inline bool is_digit(char32_t character) {
  return character >= '0' && character <= '9';
}
// Spaces, tabs and ends of lines.
inline bool is_blank(char32_t character) {
  return character == ' ' || (character >= '\t' && character <= '\r');
}
// Letter case makes no difference.
bool same_name(std::string_view a, std::string_view b);

std::string trimmed(std::string_view text);
std::vector<std::string> split(std::string_view text, char separator);
std::string join(const std::vector<std::string>& parts, std::string_view separator);
std::string replaced(std::string_view text, std::string_view from, std::string_view to);

// Is a before b, ignoring letter case and reading runs of digits as numbers?
bool natural_less(std::string_view a, std::string_view b);

// Whole number from a text of digits with an optional sign, saturating; the default for anything
// else.
int64_t read_whole(std::string_view text, int64_t otherwise = 0);
// Finite numbers only.
double read_real(std::string_view text, double otherwise = 0);

// A name or message from another player, fit to be drawn: no control, direction or line characters,
// few combining marks, limited length.
std::string harmless(std::string_view text, size_t most_characters = 1000);
// One line for a log: control characters become blanks.
std::string log_safe(std::string_view text);

}  // namespace kelbrin
