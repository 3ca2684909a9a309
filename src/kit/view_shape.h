// What pages and HUD ask before they lay themselves out: how the view is held.
#pragma once

#include <cstdint>

#include "core/geometry.h"

namespace kelbrin {

// A phone held upright: it has more room above each other than a tablet.
constexpr bool is_tall(Vec2 view) {
  return view.y >= 1100;
}

enum class ViewShape : uint8_t {
  UPRIGHT,
  SQUARISH,  // not high enough for everything above each other, nor wide enough to stand beside
  WIDE,
};

// `view` in view units.
constexpr ViewShape view_shape(Vec2 view) {
  constexpr double LEAST_WIDE = 1250, LEAST_UPRIGHT = 920;
  if (view.y >= LEAST_UPRIGHT) return ViewShape::UPRIGHT;
  return view.x < LEAST_WIDE ? ViewShape::SQUARISH : ViewShape::WIDE;
}

// Squarish or wide: height is scarce.
constexpr bool is_low(Vec2 view) {
  return view_shape(view) != ViewShape::UPRIGHT;
}

}  // namespace kelbrin
