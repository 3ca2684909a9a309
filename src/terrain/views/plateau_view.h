// A plateau of the generated base: its flat tops and ramps in the material of the ground. Cliffs
// are things among others, see `plateau_edges.h`.
#pragma once

#include "engine/element.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

class IsoV2PlateauTier;

// The field gives it the ground's material. Its children: "GridShade", the shade along the rim, and
// "Cubes", the plain look.
class IsoV2PlateauView : public Element, public GridSurface {
 public:
  explicit IsoV2PlateauView(int level = 1) : level_(level) {}
  std::string_view kind() const override { return "IsoV2PlateauView"; }

  int level() const { return level_; }
  // Null when the map has no such tier.
  const IsoV2PlateauTier* tier() const;
  std::vector<TerrainLine> grid_lines() const override;

 protected:
  void on_enter() override;
  void on_draw(Canvas& canvas) override;

 private:
  int level_;
};

// Darkens the plateau along its rim, where a cliff falls off.
class IsoV2GridPlateauShade : public Element {
 public:
  static constexpr double WIDTH = 0.75;  // cells
  static constexpr Color EDGE{0.12f, 0.13f, 0.05f, 0.42f};

  explicit IsoV2GridPlateauShade(int level) : level_(level) {}
  std::string_view kind() const override { return "IsoV2GridPlateauShade"; }

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  int level_;
};

}  // namespace kelbrin
