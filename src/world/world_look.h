// What tells the pictures of the two worlds apart: the ground, what is strewn over it, and how
// squads get across. Everything else on the map is drawn in the same way on both.
#pragma once

#include <string_view>
#include <utility>
#include <vector>

#include "draw/mesh.h"
#include "draw/texture.h"
#include "engine/loader.h"
#include "world/world_decor.h"

namespace kelbrin {

struct GroundLook {
  struct Part {
    std::string_view shader;
    MeshRef mesh;
    MeshRef distant = nullptr;  // with fewer triangles, for zooms at which a cell is a few px wide
    TextureRef picture = nullptr;
  };
  std::vector<Part> below, above;  // the ground of the sites; in the order of drawing
  bool level = false;              // the first part is a meadow without hills
  Part afar;                       // takes the place of all these, on one level
  std::vector<Part> around;        // the table and the sides of the board, over both
  std::vector<std::pair<std::string_view, TextureRef>> maps;  // for shaders that ask for them
};

class WorldLook {
 public:
  virtual ~WorldLook() = default;
  // Of the world at hand.
  static const WorldLook& now();
  // What it needs; from now on it is worked out in the background.
  static Resources prepare();

  virtual const GroundLook& ground() const = 0;
  virtual const std::vector<WorldDecor>& decor() const = 0;

  // Do squads drive between the things on the map? Else they lie beneath all of them.
  virtual bool drives_among_things() const = 0;
  struct Footing {
    double lift = 0;  // levels over the ground, on a bridge or a raft
    bool afloat = false;
  };
  virtual Footing footing(Vec2 point) const = 0;
};

}  // namespace kelbrin
