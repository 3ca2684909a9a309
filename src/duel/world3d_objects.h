// What the objects of a duel map block at each stage of damage, and how they break
// ("world3d/objects/ID/object.json").
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace kelbrin {

struct ObjectLayers {
  bool move = false, shot = false;
  bool any() const { return move || shot; }
};

namespace World3dObjects {

struct Stage {
  double share = -1;   // reached at this share of hit points left
  std::string frame;   // empty: nothing is left of it
  ObjectLayers block;  // with everything that earlier stages changed
};

struct Template {
  ObjectLayers block;
  std::vector<Stage> stages;
  bool fire = true;   // damaged, it smokes and burns
  bool rock = false;  // it breaks like rock, not like a house
  double crater = 0;  // left by its last stage, cells
};

// Read on first use and kept; an object without a template blocks nothing.
const Template& of(std::string_view id);

ObjectLayers block(std::string_view id, int stage = 0);
// The picture for a stage; the object's own at stage 0.
std::string frame(std::string_view id, int stage = 0);
// The stage that belongs to a share of hit points left.
int stage_at(std::string_view id, double share);

}  // namespace World3dObjects
}  // namespace kelbrin
