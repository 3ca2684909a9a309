// The ground of the generated base: one large square, coloured by a shader from three maps that say
// how near every point lies to roads, pads, ore, woods … It also holds the lake.
#pragma once

#include "draw/material.h"
#include "draw/mesh.h"
#include "engine/element.h"
#include "engine/loader.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

class IsoV2GroundView : public Element, public GridSurface {
 public:
  static constexpr double SHADE_SCALE = 1.25;  // the light that is white to the shader
  static constexpr double SKIRT = 140;         // cells of ground around the map

  // The light of a face as the ground's shader takes it.
  static constexpr Color shade_color(double light) {
    const auto grey = float(light / SHADE_SCALE);
    return {grey, grey, grey, 1};
  }

  IsoV2GroundView();
  std::string_view kind() const override { return "IsoV2GroundView"; }
  // What land and water are painted with, to load it ahead.
  static Resources resources();

  // After a change of the scenery.
  void refresh_terrain();
  // Buildings came or went, and their pads with them.
  void refresh_pads();
  std::vector<TerrainLine> grid_lines() const override;

 protected:
  void on_enter() override;
  void on_draw(Canvas& canvas) override;

 private:
  MeshRef mesh_;
};

}  // namespace kelbrin
