#include "terrain/views/cube_frames_view.h"

#include <algorithm>
#include <cmath>

#include "core/projection.h"
#include "terrain/cube_look.h"
#include "terrain/views/cubes_view.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

namespace {

constexpr Color OBJECT{0.9f, 0.18f, 0.15f, 0.4f}, OBJECT_LINE{1, 0.75f, 0.72f, 0.9f};
constexpr int BUILDING = 3;  // levels
constexpr double WIDTH = 1.2;

struct Box {
  int low = 0, high = 0;
};

CellGrid<Box> closed_boxes(const Scenery& scenery, const IsoV2Layout::BuiltSlots& built) {
  CellGrid<Box> boxes({});
  const auto add = [&](Cell cell, int height) {
    const int low = std::max(0, IsoV2Cubes::height_at(scenery.terrain->plateau, cell));
    boxes.set(cell, {low, low + height});
  };
  const IsoV2Layout& layout = scenery.terrain->layout;
  for (const IsoObject& object : scenery.objects) {
    const bool in_use = object.slot.empty() || layout.slot_active(object.slot, built);
    if (object.is_edge() || object.cells.empty() || !in_use) continue;
    const int height = IsoV2CubeFramesView::box_height(object);
    for (const Cell cell : object.cells) add(cell, height);
  }
  for (const CellRect& pad : layout.pad_rects(built)) {
    pad.each([&](Cell cell) { add(cell, BUILDING); });
  }
  return boxes;
}

bool hidden(const IsoV2GridPlateau& plateau, Cell cell, double height) {
  const Vec2 screen = IsoV2Math::project(cell.centre(), height);
  return std::ranges::any_of(plateau.tiers(), [&](const IsoV2PlateauTier& tier) {
    return IsoV2Cubes::hides(tier, screen, height);
  });
}

}  // namespace

int IsoV2CubeFramesView::box_height(const IsoObject& object) {
  CellRect block;
  for (const Cell cell : object.cells) block = block.united({cell.x, cell.y, 1, 1});
  // The picture's rise over its anchor, less the depth of the ground that it covers.
  const double rise = object.anchor.y * object.scale - (block.w + block.h) * 8;
  return std::max(1, int(std::ceil(rise / IsoV2Math::LEVEL_HEIGHT - 0.05)));
}

void IsoV2CubeFramesView::on_draw(Canvas& canvas) {
  const MapHost* field = above<MapHost>();
  const IsoV2Terrain& terrain = terrain_of(*this);
  if (!terrain.look.on || !field->blocked_visible()) return;
  const CellGrid<Box> boxes = closed_boxes(*field->scenery(), field->built_slots());
  IsoV2Cubes::Mesh2D mesh;
  back_to_front(CellGrid<Box>::SIZE, [&](Cell cell) {
    const auto [low, high] = boxes[cell];
    if (low == high || hidden(terrain.plateau, cell, low)) return;
    const auto at = [cell](int k, double height) {
      const Cell corner = cell + IsoV2Cubes::CORNER[k];
      return Vec3{double(corner.x), double(corner.y), height};
    };
    // The part of a wall that no neighbouring box covers.
    const auto wall = [&](Cell step, int a, int b, const Color& color) {
      const Box next = boxes[cell + step];
      const int from = next.low <= low && next.high > low ? std::min(next.high, high) : low;
      if (from >= high) return;
      mesh.face({at(a, high), at(b, high), at(b, from), at(a, from)}, color);
      for (int level = from; level <= high; ++level) {
        mesh.line(at(a, level), at(b, level), WIDTH, OBJECT_LINE);
      }
      for (const int k : {a, b}) mesh.line(at(k, high), at(k, from), WIDTH, OBJECT_LINE);
    };
    wall({1, 0}, 1, 2, OBJECT.darken(0.15f));
    wall({0, 1}, 3, 2, OBJECT);
    mesh.face({at(0, high), at(1, high), at(2, high), at(3, high)}, OBJECT.lighten(0.1f));
    for (int k = 0; k < 4; ++k) mesh.line(at(k, high), at((k + 1) % 4, high), WIDTH, OBJECT_LINE);
  });
  mesh.draw(canvas);
}

}  // namespace kelbrin
