// The ore of the base: lumps that trucks take away and that grow again, and the drill at work.
#pragma once

#include <string>
#include <vector>

#include "core/geometry.h"
#include "engine/element.h"

namespace kelbrin {

class IsoV2Terrain;
class Scenery;
class Sprite;

class BaseFields : public Element {
 public:
  // Puts the ore on the ground and the drill among the objects of a field.
  BaseFields(Scenery& scenery, Element& ground, Element& objects);
  std::string_view kind() const override { return "BaseFields"; }

  struct Spot {
    Cell cell;
    std::string sprite;
    Vec2 shift;  // in cells
  };
  static std::vector<Spot> ore_spots(const IsoV2Terrain& terrain);
  // To be loaded ahead.
  static std::vector<std::string> texture_paths();

  // Takes the lumps round a point of the map; answers how many.
  int collect(Vec2 point);
  int total() const { return int(ore_.size()); }

 protected:
  void on_frame(double seconds) override;

 private:
  struct Lump {
    Sprite* sprite;
    Vec2 at;
    double back = -1;  // when it grows again; below 0 while it is there
  };
  std::vector<Lump> ore_;
  void find_drill();

  Element& objects_;
  Weak<Sprite> drill_;  // a layer may make its sprites anew
  std::vector<TextureRef> frames_;
  double clock_ = 0;
};

}  // namespace kelbrin
