// Where the parts of the HUD stand over the field, in views of every shape.
#pragma once

#include <cstdint>

#include "engine/control.h"

namespace kelbrin {

enum class HudPart : uint8_t {
  HEADER,  // the shade that resources and face stand on
  RESOURCES,
  FACE,
  RAIL,
  DRAWER,  // the handle; its body opens beside it
  QUEST,
  CHAT,
  MAIL,
  FOOTER,
  NEWS,
  PAGE_NEWS,  // while a page is open: on its title bar, where it covers nothing that can be pressed
  TOAST,
  PAGE_TOAST,  // above the highest foot of a page; in low views on its title bar, beside the title
};

// Inside what the device leaves free; its lower edge is not counted.
void place_hud_part(HudPart part, Control* control, Vec2 view, const Edges& safe);

}  // namespace kelbrin
