// What developers see over the terrain: the grid of its cells, the cells that are closed to
// vehicles, and those with water.
#pragma once

#include <functional>

#include "engine/element.h"

namespace kelbrin {

// A child of a view with a `GridSurface`: its lines, as the field draws them.
class IsoV2GridView : public Element {
 public:
  std::string_view kind() const override { return "IsoV2GridView"; }

 protected:
  void on_enter() override { join("iso_v2_redraw"); }
  void on_draw(Canvas& canvas) override;
};

// On the painted map, and in the look without the cube model: the others mark closed cells by
// boxes.
class IsoV2BlockedView : public Element {
 public:
  explicit IsoV2BlockedView(std::function<bool(Cell)> open) : open_(std::move(open)) {}
  std::string_view kind() const override { return "IsoV2BlockedView"; }

 protected:
  void on_enter() override { join("iso_v2_redraw"); }
  void on_draw(Canvas& canvas) override;

 private:
  std::function<bool(Cell)> open_;  // to vehicles
};

// The squares of the water layer; those with a waterfall are white.
class IsoV2WaterCellsView : public Element {
 public:
  IsoV2WaterCellsView() { draw_order(3000); }
  std::string_view kind() const override { return "IsoV2WaterCellsView"; }

 protected:
  void on_enter() override { join("iso_v2_redraw"); }
  void on_draw(Canvas& canvas) override;
};

}  // namespace kelbrin
