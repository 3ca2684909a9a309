// How things that drive stand on the ground.
#pragma once

#include "core/geometry.h"

namespace kelbrin {

class Element;
class IsoV2Terrain;

struct GroundPose {
  double height = 0;  // in levels
  double tilt = 0;    // the angle by which a picture made for level ground turns on a slope
};
// Of a vehicle in the middle of which that point lies. Cliffs beside it do not count.
GroundPose pose_at(const IsoV2Terrain& terrain, Vec2 point);

// Puts an element that stands in a field where the order of drawing wants it: into the layer of the
// plateau that hides it there, by its place on level ground.
void follow_ground(const IsoV2Terrain& terrain, Element& unit, Vec2 point);

}  // namespace kelbrin
