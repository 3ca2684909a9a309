// The pictures of what stands in the relief world's land, all on one sheet: hundreds of trees are
// then few draw calls.
#pragma once

#include <string_view>

#include "core/geometry.h"
#include "world/world_decor.h"

namespace kelbrin::ReliefThings {

inline constexpr std::string_view SHEET = "world/relief/things.png",
                                  TABLE = "world/relief/things.json";

struct Picture {
  Rect area;  // of the sheet, in its px
  Vec2 foot;  // px of the area that stands on the ground
};
// Null for what has no picture there.
const Picture* picture_of(const WorldDecor& decor);

}  // namespace kelbrin::ReliefThings
