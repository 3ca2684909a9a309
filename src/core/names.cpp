#include "core/names.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "core/text.h"

namespace kelbrin {

bool is_invisible(char32_t c) {
  constexpr std::pair<char32_t, char32_t> RANGES[] = {
      {0xAD, 0xAD},       {0x34F, 0x34F},     {0x61C, 0x61C},   {0x115F, 0x1160}, {0x17B4, 0x17B5},
      {0x180B, 0x180F},   {0x200B, 0x200F},   {0x202A, 0x202E}, {0x2060, 0x206F}, {0x2800, 0x2800},
      {0x3164, 0x3164},   {0xFE00, 0xFE0F},   {0xFEFF, 0xFEFF}, {0xFFA0, 0xFFA0}, {0xFFF0, 0xFFF8},
      {0x1D173, 0x1D17A}, {0xE0000, 0xE0FFF},
  };
  return c < 0x20 || (c >= 0x7F && c < 0xA0) ||
         std::any_of(
             std::begin(RANGES), std::end(RANGES),
             [c](const auto& range) { return c >= range.first && c <= range.second; });
}

std::string shown_name(std::string_view text) {
  std::u32string characters = to_characters(text);
  std::erase_if(characters, is_invisible);
  return trimmed(from_characters(characters));
}

}  // namespace kelbrin
