/*
 * Paints a raft from flat polygons around a map point, first its foam, then plates of one outline
 * at rising heights. Corners are given in cells along and across the way and only then projected.
 * Later polygons cover earlier ones, so the calls have to keep their order from the water up.
 */
#include "world/pontoon.h"

#include <array>
#include <cmath>

#include "core/projection.h"
#include "draw/canvas.h"

namespace kelbrin {

void Pontoon::draw(Canvas& canvas) const {
  constexpr Color FOAM{0.88f, 0.96f, 0.94f, 0.75f}, NONE = FOAM.with_opacity(0);
  constexpr Color LINE{0.07f, 0.11f, 0.16f}, SIDE{0.36f, 0.41f, 0.47f}, RIM{0.64f, 0.72f, 0.78f},
      FLOOR{0.385f, 0.42f, 0.46f};
  // A quarter turn of the way, which has to be of length 1, or the raft would be stretched.
  const Vec2 side{-way.y, way.x};
  const auto point = [&](double along, double across, double height = 0) {
    return IsoV2Math::project(at + way * along + side * across, height);
  };
  // Blunt at the stern, with cut corners at the bow.
  const auto plate = [&](double length, double width, double height) {
    return std::array{point(length, width * 0.7, height),  point(length, -width * 0.7, height),
                      point(length * 0.8, -width, height), point(-length, -width, height),
                      point(-length, width, height),       point(length * 0.8, width, height)};
  };
  // Swings by 0.12 cells each way, once in about 2.1 seconds.
  const double beat = 0.12 * std::sin(3 * time);
  for (const double s : {-1.0, 1.0}) {
    canvas.polygon(std::array{point(1.5, s * 0.9), point(-1.3, s * 1.25),
                              point(-4.2 - beat, s * 1.9), point(-1.5, s * 0.9)},
                   std::array{FOAM, FOAM.with_opacity(0.6f), NONE, FOAM.with_opacity(0.5f)});
  }
  canvas.polygon(std::array{point(-1.4, -0.9), point(-1.4, 0.9), point(-3.6 + beat, 0.35),
                            point(-3.6 + beat, -0.35)},
                 std::array{FOAM, FOAM, NONE, NONE});
  canvas.polygon(plate(1.70 + beat / 3, 1.12 + beat / 4, 0), FOAM);
  // What a higher plate leaves uncovered of the one below shows as the hull's thickness.
  canvas.polygon(plate(HALF_LENGTH, 0.96, 0.02), LINE);
  canvas.polygon(plate(HALF_LENGTH, 0.96, 0.10), SIDE);
  canvas.polygon(plate(HALF_LENGTH, 0.96, DECK), RIM);
  canvas.polygon(plate(1.43, 0.86, DECK), FLOOR);
}

}  // namespace kelbrin
