#include "terrain/views/overlays.h"

#include "core/projection.h"
#include "draw/canvas.h"
#include "kit/dev_mode.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

void IsoV2GridView::on_draw(Canvas& canvas) {
  const MapHost* field = above<MapHost>();
  const GridSurface* surface = above<GridSurface>();
  if (!field || !surface || !field->grid_visible()) return;
  for (const TerrainLine& line : surface->grid_lines()) field->draw_grid_line(canvas, line);
}

void IsoV2BlockedView::on_draw(Canvas& canvas) {
  constexpr Color CLOSED{0.95f, 0.1f, 0.08f, 0.32f}, BLOCKER{0.6f, 0.2f, 0.95f, 0.45f};
  constexpr Color EDGE{1, 0.3f, 0.25f, 0.75f};
  const MapHost* field = above<MapHost>();
  const Scenery& scenery = scenery_of(*this);
  const IsoV2Terrain& terrain = *scenery.terrain;
  const bool boxes = !terrain.cell_map && terrain.look.on;
  if (boxes || !field->blocked_visible()) return;
  const auto mark = [&](Cell cell, const Color& color) {
    const double height = terrain.height_at(cell.centre());
    const Vec2 centre = IsoV2Math::project(cell.centre(), height);
    const bool low = height < PlateauCases::HEIGHT - 0.01;
    if (low && terrain.plateau.hides(centre)) return;
    std::array<Vec2, 5> outline;
    const std::array<Vec2, 4> diamond = IsoV2Math::diamond(cell);
    for (size_t k = 0; k < outline.size(); ++k) {
      outline[k] = diamond[k % 4] - Vec2{0, height * IsoV2Math::LEVEL_HEIGHT};
    }
    canvas.polygon(std::span(outline).first(4), color);
    canvas.stroke(outline, EDGE, 1);
  };
  for (const IsoObject& object : scenery.objects) {
    if (object.kind != "blocker") continue;
    for (const Cell cell : object.cells) mark(cell, BLOCKER);
  }
  const Cell size = terrain.size();
  for (int y = 0; y < size.y; ++y) {
    for (int x = 0; x < size.x; ++x) {
      if (!open_({x, y})) mark({x, y}, CLOSED);
    }
  }
}

void IsoV2WaterCellsView::on_draw(Canvas& canvas) {
  constexpr Color WATER{0.15f, 0.45f, 1, 0.28f}, FALL{1, 1, 1, 0.45f}, EDGE{0.4f, 0.9f, 1, 0.95f};
  const DevMode* switches = DevMode::find();
  if (!switches || !switches->show_water_cells()) return;
  const IsoV2Terrain& terrain = terrain_of(*this);
  const GridLayer& water = terrain.water.layer();
  for (int y = 0; y < water.size().y; ++y) {
    for (int x = 0; x < int(water.mask[size_t(y)].size()); ++x) {
      const Cell square{x, y};
      if (!terrain.water.is_water_cell(square)) continue;
      const double height = terrain.plateau.height(water.centre(square));
      std::array<Vec2, 4> corners;
      for (size_t k = 0; k < 4; ++k) {
        const Cell corner = water.corner(square + PlateauCases::CORNER[k]);
        corners[k] = IsoV2Math::project({double(corner.x), double(corner.y)}, height);
      }
      canvas.polygon(corners, terrain.fall_cell(water.corner(square)) ? FALL : WATER);
      for (size_t k = 0; k < 4; ++k) {  // sides run from one corner to the next, as tiles' do
        if (terrain.water.is_water_cell(square + PlateauCases::SIDE_STEP[k])) continue;
        canvas.line(corners[k], corners[(k + 1) % 4], EDGE, 2);
      }
    }
  }
}

}  // namespace kelbrin
