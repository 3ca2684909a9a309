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

// In view units, for upright views.
struct PageRoom {
  int edge = 44, bottom = 44;  // around the page
  int gap = 24;                // between blocks
  int heading = 48;            // height of one
  int across = 32, down = 24;  // inside a card
  int lines = 12;              // between the lines there
  int button = 60;             // height of one at the end of a line
};
constexpr PageRoom page_room(ViewShape shape) {
  if (shape == ViewShape::UPRIGHT) return {};
  const int edge = shape == ViewShape::WIDE ? 44 : 24;
  return {.edge = edge,
          .bottom = 16,
          .gap = 16,
          .heading = 40,
          .across = 20,
          .down = 14,
          .lines = 7,
          .button = 52};
}

void apply_page_room(Theme& theme, ViewShape shape);

}  // namespace UiKit
}  // namespace kelbrin
