// The rows by which the theme gets these numbers.
#include "kit/page_room.h"

#include "engine/theme.h"

namespace kelbrin::UiKit {

void apply_page_room(Theme& theme, ViewShape shape) {
  const PageRoom room = page_room(shape);
  if (const BoxRef window = theme.look("OverlayPage").box("panel")) {
    const auto edge = static_cast<float>(room.edge);
    window->margin = {edge, window->margin.top, edge, static_cast<float>(room.bottom)};
  }
  if (const BoxRef heading = theme.look("HeadingRule").box("panel")) {
    heading->margin.top = heading->margin.bottom = static_cast<float>(room.heading) / 2;
  }
  theme.look(BLOCKS).constant("separation", room.gap);
  theme.look("Spread").constant("h_separation", room.gap).constant("v_separation", room.gap);
  theme.look(LINES).constant("separation", room.lines);
  theme.look(CARD_ROOM)
      .constant("margin_left", room.across)
      .constant("margin_right", room.across)
      .constant("margin_top", room.down)
      .constant("margin_bottom", room.down);
  theme.changed();
}

}  // namespace kelbrin::UiKit
