// Everything that stands still on a map, as one kind of record: what it looks like, where it
// stands, which cells it closes. Fields make sprites of them; ways for vehicles leave their cells
// out.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "core/projection.h"
#include "draw/texture.h"
#include "terrain/terrain.h"

namespace kelbrin {

// How the picture of a straight cliff is bent to the wall beside a ramp. In px of the picture.
struct CliffWedge {
  std::array<Vec2, 2> rim_from, rim_to;  // ends of its upper rim
  Vec2 face;                             // from the rim down to the foot: out and down
  Vec2 face_down;                        // only down
  Vec2 cliff;                            // height of the wall at both ends, from 0 to 1
};

struct IsoObject {
  std::string_view kind;  // "tree", "rock", "shore", "decor", "pylon", "drill", "blocker",
                          // "piece", "edge"
  std::string name;       // of the picture
  TextureRef texture;     // null: unseen, but its cells are closed
  Vec2 anchor;            // px of the picture that lies on `anchor_at`
  Vec2 anchor_at;         // map point
  double scale = 1;
  Vec2 foot;                // map point on which it stands, which decides what covers what
  double lift = 0;          // height of the ground there, in levels
  double order = 0;         // px added to that for the order of drawing
  std::vector<Cell> cells;  // closed to vehicles
  std::string slot = {};    // the building plot it belongs to: closed only while that is in use
  Rect region = {};         // part of the picture that is drawn; empty: all of it
  int behind = 0;           // its layer, see `layer_of`

  // The rest is only for cliffs, which are of the kind "edge".
  bool is_edge() const { return kind == "edge"; }
  Cell tile = {};
  int level = 1;      // of the tier
  bool away = false;  // shows only its far side
  bool fall = false;  // does water fall over it?
  std::optional<CliffWedge> wedge = {};
  // Where a ramp lies before a corner, from px to px of the picture: what is below is hidden.
  std::optional<std::array<Vec2, 2>> floor_line = {};
  // On the screen:
  std::vector<Quad> backing = {};                   // soil behind the picture
  std::vector<Quad> turf = {};                      // the same for its rim
  std::vector<std::array<Vec2, 2>> face_rims = {};  // upper rims of the faces in view
  std::vector<OccluderTriangle> occluders = {};     // ground that lies before it
};

namespace IsoV2Objects {

// The layer of what lies under the decks of bridges.
inline constexpr int UNDER_DECK = 99;

// Everything that stands on a ground. Holds textures, which only the main thread may let go of.
std::vector<IsoObject> catalog(const IsoV2Terrain& terrain);

IsoObject cell_object(const IsoV2Terrain& terrain, std::string_view kind, Cell cell,
                      std::string_view sprite, bool blocks = true);
IsoObject rock_object(const IsoV2Terrain& terrain, Cell cell, int variant);
IsoObject tree_object(const IsoV2Terrain& terrain, Cell cell, std::string_view sprite);
IsoObject shore_object(const IsoV2Terrain& terrain, Cell cell, std::string_view sprite);
IsoObject decor_object(const IsoV2Terrain& terrain, Cell cell, std::string_view sprite, bool blocks,
                       std::string_view kind = "decor");
IsoObject blocker_object(const IsoV2Terrain& terrain, Cell cell, Cell size);

// Which plateau tier hides what stands on a point at a height, in levels; 0: none.
inline int behind_level(const IsoV2Terrain& terrain, Vec2 foot, double lift) {
  return terrain.plateau.hides_level(IsoV2Math::project(foot, lift), lift);
}
// The layer of a field that such things are drawn in: "Objects", "Behind", "Behind2", …
std::string layer_of(int level);
inline std::string layer_name(const IsoV2Terrain& terrain, Vec2 foot, double lift) {
  return layer_of(behind_level(terrain, foot, lift));
}

}  // namespace IsoV2Objects
}  // namespace kelbrin
