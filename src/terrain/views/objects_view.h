// A layer of a field with all that stands on the map and is drawn together: what a plateau tier
// hides, or what stands in the open. Buildings and vehicles live in it too, in the same order.
#pragma once

#include "engine/element.h"
#include "terrain/map_objects.h"

namespace kelbrin {

class Scenery;
class Sprite;

class IsoV2ObjectsView : public Element {
 public:
  static constexpr int UNDER_DECK = IsoV2Objects::UNDER_DECK;

  // The layers of `IsoV2Objects::layer_of`.
  explicit IsoV2ObjectsView(int behind_level = 0);
  std::string_view kind() const override { return "IsoV2ObjectsView"; }

  // A sprite that lies where the object stands, marked with "iso_object" and its kind.
  static std::unique_ptr<Sprite> make_sprite(Scenery& scenery, const IsoObject& object);

  int behind_level() const { return behind_level_; }
  // Makes the sprites anew; everything else in the layer stays.
  void rebuild();

 protected:
  void on_enter() override { rebuild(); }

 private:
  int behind_level_;
};

}  // namespace kelbrin
