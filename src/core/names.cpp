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

namespace {

// Letters that also come as two characters, the second of them a mark.
struct Composition {
  char32_t mark;
  std::u32string_view plain, whole;
};
constexpr Composition COMPOSITIONS[] = {
    {0x300, U"AEIOUaeiouЕИеи", U"ÀÈÌÒÙàèìòùЀЍѐѝ"},
    {0x301, U"AEIOUYaeiouyCcLlNnRrSsZzГКгк", U"ÁÉÍÓÚÝáéíóúýĆćĹĺŃńŔŕŚśŹźЃЌѓќ"},
    {0x302, U"AEIOUaeiouCcGgHhJjSsWwYy", U"ÂÊÎÔÛâêîôûĈĉĜĝĤĥĴĵŜŝŴŵŶŷ"},
    {0x303, U"ANOanoIiUu", U"ÃÑÕãñõĨĩŨũ"},
    {0x304, U"AaEeIiOoUuИиУу", U"ĀāĒēĪīŌōŪūӢӣӮӯ"},
    {0x306, U"AaEeGgIiOoUuУИиуЖжАаЕе", U"ĂăĔĕĞğĬĭŎŏŬŭЎЙйўӁӂӐӑӖӗ"},
    {0x307, U"CcEeGgIZz", U"ĊċĖėĠġİŻż"},
    {0x308, U"AEIOUaeiouyYЕІеіАаӘәЖжЗзИиОоӨөЭэУуЧчЫы", U"ÄËÏÖÜäëïöüÿŸЁЇёїӒӓӚӛӜӝӞӟӤӥӦӧӪӫӬӭӰӱӴӵӸӹ"},
    {0x30A, U"AaUu", U"ÅåŮů"},
    {0x30B, U"OoUuУу", U"ŐőŰűӲӳ"},
    {0x30C, U"CcDdEeLlNnRrSsTtZz", U"ČčĎďĚěĽľŇňŘřŠšŤťŽž"},
    {0x327, U"CcGgKkLlNnRrSsTt", U"ÇçĢģĶķĻļŅņŖŗŞşŢţ"},
    {0x328, U"AaEeIiUu", U"ĄąĘęĮįŲų"},
};

// The letter that both make, or 0.
char32_t composed(char32_t letter, char32_t mark) {
  for (const Composition& row : COMPOSITIONS) {
    if (row.mark != mark) continue;
    const size_t place = row.plain.find(letter);
    return place == std::u32string_view::npos ? 0 : row.whole[place];
  }
  return 0;
}

}  // namespace

std::string look_of(std::string_view name) {
  constexpr std::u32string_view CYRILLIC = U"АВЕКМНОРСТУХЅІЈЁЇЀҪҮҺԚԜӒӐӖӦӸӔѴԀԌ",
                                LATIN = U"ABEKMHOPCTYXSIJËÏÈÇYHQWÄĂĔÖŸÆVDG";
  static_assert(CYRILLIC.size() == LATIN.size());
  std::u32string look = to_characters(to_upper(shown_name(name)));
  for (char32_t& c : look) {
    if (const size_t place = CYRILLIC.find(c); place != std::u32string_view::npos) c = LATIN[place];
  }
  return from_characters(look);
}

std::string shown_name(std::string_view text) {
  std::u32string shown;
  for (const char32_t c : to_characters(text)) {
    if (is_invisible(c)) continue;
    const char32_t whole = shown.empty() ? 0 : composed(shown.back(), c);
    if (whole) {
      shown.back() = whole;
    } else {
      shown += c;
    }
  }
  return trimmed(from_characters(shown));
}

}  // namespace kelbrin
