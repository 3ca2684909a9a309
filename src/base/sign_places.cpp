#include "base/sign_places.h"

namespace kelbrin {

std::vector<Vec2> keep_apart(const std::vector<Rect>& signs) {
  constexpr int ROUNDS = 24;
  constexpr double GAP = 4, FARTHEST = 90;  // view units
  std::vector<Vec2> moved(signs.size());
  for (int round = 0; round < ROUNDS; ++round) {
    bool settled = true;
    for (size_t i = 0; i < signs.size(); ++i) {
      for (size_t j = i + 1; j < signs.size(); ++j) {
        if (signs[i].empty() || signs[j].empty()) continue;
        const Rect a = signs[i].moved(moved[i]).grown(GAP / 2);
        const Rect b = signs[j].moved(moved[j]).grown(GAP / 2);
        const Rect shared = a.clipped(b);
        if (shared.empty()) continue;
        settled = false;
        // Both give way, along the shorter side of what they share.
        const Vec2 way = b.centre() - a.centre();
        const Vec2 push = shared.w < shared.h ? Vec2{std::copysign(shared.w / 2, way.x), 0}
                                              : Vec2{0, std::copysign(shared.h / 2, way.y)};
        moved[i] -= push;
        moved[j] += push;
      }
    }
    for (Vec2& way : moved) {
      if (way.length() > FARTHEST) way = way.normalized() * FARTHEST;
    }
    if (settled) break;
  }
  return moved;
}

}  // namespace kelbrin
