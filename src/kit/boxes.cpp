// How raised boxes and ribbons are drawn.
#include "kit/raised_box.h"
#include "kit/ribbon_box.h"

namespace kelbrin {

namespace {
// Paints two kinds of background straight onto the canvas. A raised box is a flat box with a step
// below it, a light band along its inner top and a dark one along its inner bottom. A ribbon is a
// fill with two edge lines, all fading out towards the left and right ends. In both, the order of
// painting matters, since later shapes cover earlier ones.
constexpr Color WHITE{1, 1, 1, 1}, BLACK{0, 0, 0, 1};
}

// The light and dark bands are borders of one side: they thin out round the corners.
void RaisedBox::draw(Canvas& canvas, const Rect& rect, const Element& element) const {
  const Rect outer = shape(rect);
  if (step > 0) {
    // The taller box has just a bottom border, as thick as the step, so the colour lands right
    // under the outer shape: with a height of 60 and a step of 4 it fills 60 to 64.
    const Rect below{outer.x, outer.y, outer.w, outer.h + step};
    canvas.box(below, {.border_color = step_color,
                       .border = {0, 0, 0, step},
                       .radius = {0, 0, look.radius[2], look.radius[3]}});
  }
  FlatBox::draw(canvas, rect, element);

  const Edges& border = look.border;
  const Rect inner{outer.x + border.left, outer.y + border.top,
                   outer.w - border.left - border.right, outer.h - border.top - border.bottom};
  std::array<float, 4> radius = look.radius;
  // A corner inside the border is rounder by less: radius 12 within a border of 2 becomes 10, and
  // it stops at 0 for thick borders.
  for (float& r : radius) r = std::max(r - border.top, 0.0f);
  if (light > 0) {
    canvas.box(inner, {.border_color = WHITE.with_opacity(light),
                       .border = {0, light_width, 0, 0},
                       .radius = radius});
  }
  if (foot > 0) {
    canvas.box(inner, {.border_color = BLACK.with_opacity(foot),
                       .border = {0, 0, 0, foot_width},
                       .radius = radius});
  }
}

void RibbonBox::draw(Canvas& canvas, const Rect& rect, const Element&) const {
  const auto band = [&](double y, double height, const Color& color) {
    if (color.a <= 0) return;
    const Rect seen = canvas.on_pixels({rect.x, y, rect.w, height});
    const double top = seen.y, bottom = seen.bottom();
    // Same colour at opacity 0, so that the fade changes opacity alone and not the hue.
    const Color clear = color.with_opacity(0);
    const double left = rect.x + rect.w * fade_left, right = rect.right() - rect.w * fade_right;
    const auto piece = [&](double from, double to, const Color& a, const Color& b) {
      // A fade of 0 makes its end piece empty, and it is left out.
      if (to > from) {
        canvas.quad({Vec2{from, top}, {to, top}, {to, bottom}, {from, bottom}}, {a, b, b, a});
      }
    };
    piece(rect.x, left, clear, color);
    piece(left, right, color, color);
    piece(right, rect.right(), color, clear);
  };
  band(rect.y, rect.h, fill);
  band(rect.y, edge_width, edge);
  band(rect.bottom() - edge_width, edge_width, edge);
}

}  // namespace kelbrin
