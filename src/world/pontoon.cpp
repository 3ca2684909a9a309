#include "world/pontoon.h"

#include <array>
#include <cmath>
#include <utility>

#include "core/projection.h"
#include "draw/canvas.h"
#include "world/world_look.h"

namespace kelbrin::Pontoon {

std::vector<Stretch> needed(Vec2 from, Vec2 to) {
  constexpr double STEP = 0.1, SHORTEST = 1.2;  // cells
  const double length = from.distance(to);
  std::vector<Stretch> found;
  bool ended = true;
  for (double along = 0; along < length; along += STEP) {
    const WorldLook::Footing footing = WorldLook::now().footing(from.lerp(to, along / length));
    if (footing.afloat) {
      if (std::exchange(ended, false)) found.push_back({along, along});
      found.back().to = along + STEP;
    } else if (!ended) {
      const bool on_bridge = footing.lift > 0;
      ended = on_bridge || along - found.back().to > SHORTEST;
    }
  }
  std::erase_if(found, [](const Stretch& one) { return one.to - one.from < SHORTEST; });
  return found;
}

void draw(Canvas& canvas, Vec2 at, Vec2 way, double time) {
  constexpr Color FOAM{0.88f, 0.96f, 0.94f, 0.75f}, NONE = FOAM.with_opacity(0);
  constexpr Color LINE{0.07f, 0.11f, 0.16f}, SIDE{0.36f, 0.41f, 0.47f}, RIM{0.64f, 0.72f, 0.78f},
      FLOOR{0.385f, 0.42f, 0.46f};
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
  canvas.polygon(plate(HALF_LENGTH, 0.96, 0.02), LINE);
  canvas.polygon(plate(HALF_LENGTH, 0.96, 0.10), SIDE);
  canvas.polygon(plate(HALF_LENGTH, 0.96, DECK), RIM);
  canvas.polygon(plate(1.43, 0.86, DECK), FLOOR);
}

}  // namespace kelbrin::Pontoon
