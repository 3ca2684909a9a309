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
class MapHost;

namespace IsoV2Cubes {

struct Look {
  bool on = true;        // off only for the plain set of cliff pictures
  bool sprites = true;   // painted cliffs are drawn
  bool overlay = false;  // see-through cubes over them
  bool smooth = false;   // a surface instead of steps
  bool shells = false;   // the room of every cliff, and the lines of slopes
  bool frames = false;   // frames round the pictures of cliffs
  bool operator==(const Look&) const = default;
};
extern Look look;

// The land is drawn plain: neither the painted plateaus nor their cliffs are seen.
inline bool art_hidden() {
  return look.on && !look.sprites;
}
inline bool edges_hidden() {
  return art_hidden();
}

// Switches of the developer sheet. The field, where there is one, is built or drawn anew.
void set_on(bool on, MapHost* field = nullptr);
void set_overlay(bool on, MapHost* field = nullptr);
void set_frames(bool on, MapHost* field = nullptr);
void set_shells(bool on, MapHost* field = nullptr);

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
