// A plateau tier as the model in whole levels: instead of its painted art, or see-through over it.
#pragma once

#include <vector>

#include "engine/element.h"

namespace kelbrin {

class IsoV2PlateauTier;

class IsoV2CubesView : public Element {
 public:
  explicit IsoV2CubesView(int level) : level_(level) {}
  std::string_view kind() const override { return "IsoV2CubesView"; }

 protected:
  void on_enter() override;
  void on_draw(Canvas& canvas) override;

 private:
  class Over;
  const IsoV2PlateauTier* tier() const;
  void draw_cubes(Canvas& canvas) const;
  // Round every cliff picture of the tier, with its cells and name.
  void draw_frames(Canvas& canvas) const;

  int level_;
  Over* over_ = nullptr;  // above everything that stands on the map
};

// Cells in the order in which what stands on them is drawn.
template <class Visit>
void back_to_front(Cell size, const Visit& visit) {
  for (int d = 0; d < size.x + size.y - 1; ++d) {
    for (int x = std::max(0, d - size.y + 1); x < std::min(size.x, d + 1); ++x) {
      visit(Cell{x, d - x});
    }
  }
}

}  // namespace kelbrin
