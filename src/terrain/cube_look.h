// How the land in whole levels is shown: over or instead of the painted cliffs. Also what it hides
// on the screen, its slopes as lines, and the triangles that its views draw with.
#pragma once

#include <array>
#include <vector>

#include "core/projection.h"
#include "draw/mesh.h"
#include "terrain/cubes.h"

namespace kelbrin {

class Canvas;

namespace IsoV2Cubes {

// What developers have chosen, for the main thread. Fields hear of a change from `DevMode`.
Look chosen_look();
void set_part(bool Look::* part, bool on);

// Do the tier's cubes cover a point of the screen for what stands at a height?
bool hides(const IsoV2PlateauTier& tier, Vec2 screen, double lift);

// Steps and sides of ramps, and the slopes of a ridge. Points are (x, y, height).
std::vector<std::array<Vec3, 2>> slope_lines(const IsoV2PlateauTier& tier);

// Faces and lines in map space, drawn in the order of adding.
class Mesh2D {
 public:
  void quad(const std::array<Vec2, 4>& corners, const Color& color);
  void face(const std::array<Vec3, 4>& corners, const Color& color);
  void line(Vec3 a, Vec3 b, double width, const Color& color);
  void draw(Canvas& canvas);
  const Triangles& triangles() const { return triangles_; }

 private:
  Triangles triangles_;
};

}  // namespace IsoV2Cubes
}  // namespace kelbrin
