#include "base/on_ground.h"

#include <cmath>

#include "core/projection.h"
#include "engine/tree.h"
#include "terrain/map_objects.h"

namespace kelbrin {

GroundPose pose_at(const IsoV2Terrain& terrain, Vec2 point) {
  constexpr double REACH = 1.1;     // cells from the middle to the ends
  constexpr double STEEPEST = 1.2;  // levels a cell; a ramp has less
  if (terrain.cell_map) return {};
  const double middle = terrain.height_at(point);
  // Half of it for the rise toward either end, so that it tips over slowly where a ramp begins.
  const auto rise = [&](Vec2 way) {
    double sum = 0;
    for (const double side : {-REACH, REACH}) {
      const double step = (terrain.height_at(point + way * side) - middle) / side;
      if (std::abs(step) <= STEEPEST) sum += step / 2;
    }
    return sum;
  };
  return {middle, std::atan(rise({0, 1}) / 2) - std::atan(rise({1, 0}) / 2)};
}

void follow_ground(const IsoV2Terrain& terrain, Element& unit, Vec2 point) {
  const Vec2 place = IsoV2Math::project(point);
  if (unit.in_tree()) unit.tree()->field_moves(unit.position(), place);
  unit.position(place);
  Element* field = unit.parent() ? unit.parent()->parent() : nullptr;
  if (!field || terrain.cell_map) return;
  Element* layer = field->child(IsoV2Objects::layer_name(terrain, point, terrain.height_at(point)));
  if (layer && layer != unit.parent()) unit.move_under(*layer);
}

}  // namespace kelbrin
