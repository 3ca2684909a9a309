// Everything that stands still on a map, as one kind of record: what it looks like, where it
// stands, which cells it closes. Fields make sprites of them; ways for vehicles leave their cells
// out.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "draw/texture.h"

namespace kelbrin {

class Sprite;

struct IsoObject {
  std::string_view kind;  // "tree", "rock", "shore", "decor", "drill", "blocker", "piece"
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
};

namespace IsoV2Objects {

// What stands on the map in use; made at the first question after a change of map.
const std::vector<IsoObject>& catalog();

IsoObject cell_object(std::string_view kind, Cell cell, std::string_view sprite,
                      bool blocks = true);
IsoObject rock_object(Cell cell, int variant);
IsoObject tree_object(Cell cell, std::string_view sprite);
IsoObject shore_object(Cell cell, std::string_view sprite);
IsoObject decor_object(Cell cell, std::string_view sprite, bool blocks,
                       std::string_view kind = "decor");
IsoObject blocker_object(Cell cell, Cell size);

// A sprite that lies where the object stands, marked with "iso_object" and its kind.
std::unique_ptr<Sprite> make_sprite(const IsoObject& object);

}  // namespace IsoV2Objects
}  // namespace kelbrin
