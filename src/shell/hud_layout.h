// Where the parts of the HUD stand over the field, in views of every shape. Each has a room of its
// own, so that nothing covers another when everything is open at once.
#pragma once

#include <cstdint>

#include "draw/canvas.h"

namespace kelbrin {

enum class HudPart : uint8_t {
  HEADER,  // the shade that resources and face stand on
  RESOURCES,
  FACE,
  RAIL,    // as high as its buttons
  HANDLE,  // of the drawer, closed
  DRAWER,  // its body, open; its rows scroll
  QUEST,
  CHAT,
  MAIL,
  FOOTER,
  NEWS,
  HINT,         // of the newest alarm, beside its lamp
  TOAST,        // in low views beside the buttons under a building
  TOAST_ASIDE,  // while the open drawer reaches down to it
  PAGE_NEWS,  // while a page is open: on its title bar, where it covers nothing that can be pressed
  PAGE_TOAST,  // above the highest foot of a page
};

// In view units. What the device takes at the lower edge is not counted.
Rect hud_room(HudPart part, Vec2 view, const Edges& safe);

}  // namespace kelbrin
