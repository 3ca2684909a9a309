// The four resources, and how numbers and costs are written.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "game/amounts.h"

namespace kelbrin::Res {

inline constexpr std::string_view GOLD = "gold";
inline constexpr std::string_view STEEL = "steel";
inline constexpr std::string_view OIL = "oil";
inline constexpr std::string_view DIAMONDS = "diamonds";
// In the order in which they are shown.
inline constexpr std::array ALL = {GOLD, STEEL, OIL, DIAMONDS};
// What buildings make.
inline constexpr std::array MINED = {GOLD, STEEL, OIL};

constexpr bool known(std::string_view id) {
  for (std::string_view resource : ALL) {
    if (resource == id) return true;
  }
  return false;
}
// Translated; an unknown id is translated as it is.
std::string name_of(std::string_view id);
// The same in lower case, as it stands behind an amount.
std::string lower_name_of(std::string_view id);
// Path of the packaged picture, empty for an unknown id.
std::string_view icon(std::string_view id);
// "999", "1.5K", "123K", "-2M".
std::string short_text(double number);
// "13K oil", which no line break tears.
std::string amount_text(std::string_view id, double amount);
// "1.3K gold · 810 steel".
std::string cost_text(const ResourceCost& cost);
// The same inside a sentence: "12K steel, 300 oil".
std::string amounts_text(const ResourceCost& amounts);

}  // namespace kelbrin::Res
