// The wooden bridges of the generated base, drawn from the cells that the map marks. One view draws
// the decks, another one, under the deck, their shadow on the water. Front rails stand among the
// things of the field, piers among what lies below the deck, so that both cover and are covered
// like everything else.
#pragma once

#include <vector>

#include "engine/element.h"

namespace kelbrin {

class IsoV2Bridge;

class IsoV2BridgeView : public Element {
 public:
  // Marks of the rails and piers among other elements.
  static constexpr std::string_view RAIL_META = "bridge_rail", PIER_META = "bridge_pier";

  explicit IsoV2BridgeView(bool under) : under_(under) {}
  std::string_view kind() const override { return "IsoV2BridgeView"; }

  // Once the layers of the field are there, and after a change of the terrain.
  void rebuild();

  // Points lie on the map, heights are levels.
  struct Rail {
    Vec2 a, b;
    double height;
  };
  struct Pier {
    Vec2 middle, along;  // `along` leads to its right or left border
    double top, foot;
  };
  // On the sides of a bridge cell that run along the bridge and have no other cell beside them.
  static std::vector<Rail> rails_of(const IsoV2Bridge& bridge, Cell cell, bool front);
  static std::vector<Pier> piers_of(const IsoV2Bridge& bridge, Cell cell);

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  void place_rails();
  void place_piers();

  bool under_;
};

}  // namespace kelbrin
