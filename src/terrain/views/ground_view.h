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
  static constexpr double EDGE_RANGE = 3;      // cells on both sides of an edge that the maps tell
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

  // After a change of the terrain.
  void refresh_terrain();
  // Buildings came or went, and their pads with them.
  void refresh_pads();
  std::vector<TerrainLine> grid_lines() const override;

  // Makes the maps that do not change with the game, on whichever thread calls first.
  static void warm_maps();
  // Lines (roads, paving, tracks), sites (ore, oil, pads), zones (gravel, meadow, forest).
  static TextureRef material_map();
  static TextureRef material_map2();
  static TextureRef material_map3();
  // Cells to the next wood, negative inside.
  static double forest_distance(Vec2 point);

 protected:
  void on_enter() override;
  void on_draw(Canvas& canvas) override;

 private:
  MeshRef mesh_;
};

}  // namespace kelbrin
