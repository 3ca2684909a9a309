// What pages keep free. It depends on how the view is held, and stands in the theme, so that pages
// need not ask: columns of these looks have the gaps, and margins of this one the room in a card.
#pragma once

#include <string_view>

#include "kit/view_shape.h"

namespace kelbrin {

class Theme;

namespace UiKit {

inline constexpr std::string_view BLOCKS = "PageBlocks";  // a column of cards and headings
inline constexpr std::string_view LINES = "CardLines";    // a column of texts inside a card
inline constexpr std::string_view CARD_ROOM = "CardRoom";

// In view units.
struct PageRoom {
  int edge, bottom;  // around the page
  int gap;           // between blocks
  int across, down;  // inside a card
  int lines;         // between the lines there
};
constexpr PageRoom page_room(ViewShape shape) {
  switch (shape) {
    case ViewShape::UPRIGHT:
      return {.edge = 44, .bottom = 44, .gap = 24, .across = 32, .down = 24, .lines = 12};
    case ViewShape::SQUARISH:
      return {.edge = 24, .bottom = 16, .gap = 16, .across = 20, .down = 14, .lines = 7};
    case ViewShape::WIDE:
      return {.edge = 44, .bottom = 16, .gap = 16, .across = 20, .down = 14, .lines = 7};
  }
}

void apply_page_room(Theme& theme, ViewShape shape);

}  // namespace UiKit
}  // namespace kelbrin
