// The interface kit's sizes and button roles, and the rows by which the theme gets the same
// numbers.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/last_tap.h"
#include "kit/chrome.h"

namespace kelbrin {

class Theme;

namespace UiKit {

// In view units.
inline constexpr int TOUCH = 48;      // nothing that is tapped is lower
inline constexpr int CONTROL_H = 60;  // text fields, segments, tabs
inline constexpr int BUTTON_H = 76;
inline constexpr int PAD = 44;        // inside pages and modal windows
inline constexpr int GAP = 24;        // between neighbours
inline constexpr int GAP_BLOCK = 32;  // between blocks of a form; beside the content of a card
inline constexpr int GAP_TIGHT = 12;  // inside a group; between content and scroll bar
inline constexpr int GAP_LIST = 12;   // between the cells of a list grid
inline constexpr int SCROLLBAR = 10;  // width
inline constexpr double TAP_SLOP = LastTap::SLOP;

// Least widths of titles beside a picture, and of keys with values; narrower, words break apart.
inline constexpr int TITLE_WIDTH = 130, PAIR_WIDTH = 190;

inline constexpr Color TEXT = Chrome::TEXT;
inline constexpr Color DIM = Chrome::TEXT_DIM;
inline constexpr Color GOLD = Chrome::GOLD;
inline constexpr Color LACK{1.0f, 0.36f, 0.3f};  // an amount that falls short
inline constexpr Color OK{0.45f, 0.85f, 0.42f};  // an amount that suffices

// What a button is for; each is a look of the theme.
inline constexpr std::string_view RED = "ButtonPrimary";    // decisive or risky
inline constexpr std::string_view GOLDEN = "ButtonAccent";  // claims and purchases
inline constexpr std::string_view LIGHT = "ButtonSwitch";   // builds up; the chosen one of several
inline constexpr std::string_view GREEN = "ButtonGo";       // speeds up, helps, is free
inline constexpr std::string_view DARK = "ButtonDark";      // everything ordinary
inline constexpr std::string_view NAVY = "ButtonNavy";      // a picture that is not chosen
inline constexpr std::string_view OUTLINE = "ButtonOutline";  // leaves

// One number of the theme that a token decides.
struct TokenSlot {
  enum class Kind : uint8_t {
    CONSTANT,  // the look's constant of that name
    PANEL,     // that content margin of the look's box "panel"
    WIDTH,     // the left and right margins of the box of that name, half of it each
  };
  std::string_view look;
  Kind kind;
  std::string_view item;
  int value;
};
std::vector<TokenSlot> token_slots();

// Writes all rows into the theme. A row whose box is missing is logged and skipped.
void apply_tokens(Theme& theme);
// One line for each row that the theme holds another number for.
std::vector<std::string> token_drift(const Theme& theme);

}  // namespace UiKit
}  // namespace kelbrin
