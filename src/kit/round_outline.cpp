// Walking round a box.
#include "kit/round_outline.h"

namespace kelbrin {

std::vector<Vec2> round_outline(const Rect& rect, double radius, int pieces) {
  const Rect inner = rect.grown(-radius);
  const Vec2 centres[] = {{inner.right(), inner.y},
                          {inner.right(), inner.bottom()},
                          {inner.x, inner.bottom()},
                          {inner.x, inner.y}};
  std::vector<Vec2> points;
  for (int corner = 0; corner < 4; ++corner) {
    for (int i = 0; i <= pieces; ++i) {
      const double angle = PI / 2 * (corner - 1 + double(i) / pieces);
      points.push_back(centres[corner] + Vec2::from_angle(angle) * radius);
    }
  }
  return points;
}

}  // namespace kelbrin
