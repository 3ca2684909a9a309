// Woods, rocks, crags and small things along the water, sorted among all that stands on the map.
#pragma once

#include <vector>

#include "engine/sprite.h"
#include "world/world_level.h"

namespace kelbrin {

struct WorldDecor;

class WorldScenery : public Element {
 public:
  WorldScenery();
  std::string_view kind() const override { return "WorldScenery"; }

  // False for what has no picture here.
  bool add(const WorldDecor& decor);
  // Nothing grows where these bases stand.
  void clear_ground(const std::vector<Cell>& homes);
  // In field px.
  void show_only(const Rect& seen, WorldLevel level);

 private:
  struct Thing {
    Sprite* picture;
    Vec2 point;
    bool small;  // not seen from further away
    bool crag;
    bool cleared = false;
  };
  std::vector<Thing> things_;
  TextureRef sheet_;
};

}  // namespace kelbrin
