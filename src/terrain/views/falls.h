// Where water runs over the edge of a plateau, and how the painted curtain is cut and laid along
// such an edge.
#pragma once

#include <span>
#include <vector>

#include "core/geometry.h"
#include "core/value.h"
#include "draw/mesh.h"

namespace kelbrin {
class IsoV2Terrain;
}

namespace kelbrin::Falls {

// A quarter of a cliff edge. Points lie on the map, heights are levels.
struct Face {
  Vec2 a, b;
  Vec2 normal;  // toward the low side
  double top = 0, low = 0;
  bool away = false;  // the viewer sees only its crest
  bool flat = false;  // of the ridge tier, which counts as level ground
  int level = 1;
  // Its share of the chain it belongs to, and the chain's length in cells.
  double u0 = 0, u1 = 1, run = 0;
};

std::vector<Face> faces(const IsoV2Terrain& terrain);
// Neighbours in a row, one chain after the other; each face then runs from a to b along its chain.
std::vector<Face> chains(std::span<const Face> faces);

// A straight stretch of edges that face the viewer.
struct Run {
  Vec2 a, b, normal;
  double top, low;
  bool flat;
  int level;
};
std::vector<Run> runs(std::span<const Face> chained);

// The painted waterfall. Numbers are px of its picture.
struct Kit {
  Rect rect;                   // what the maps of the water cover
  Vec2 crest;                  // a point on the line where the water tips over
  double slope = 0.5;          // of that line
  double left = 0, right = 0;  // the curtain's own width
  double height = 0;           // and height

  static Kit read(const View<>& from);
  bool there() const { return right > left && height > 0 && !rect.empty(); }
};

// A slice of the picture, laid from `at` on; at a border that another slice covers it fades.
struct Slice {
  double from, to;
  double at, end;
  float seen_from = 1, seen_to = 1;
};
// Slices that cover a length with a picture from `start` to `end` whose middle part, from `low` to
// `high`, is stretched: a share of it repeats. What is too narrow to repeat is drawn out instead.
struct Span {
  double start, low, high, end;
};
std::vector<Slice> slices(const Span& picture, double length, double overlap);

// The curtain along a run, `drop` cells longer than the cliff; or only its crest.
void add_curtain(Triangles& mesh, const Kit& kit, const Run& run, double drop, bool crest_only);

}  // namespace kelbrin::Falls
