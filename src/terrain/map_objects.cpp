#include "terrain/map_objects.h"

#include <span>

#include "core/projection.h"
#include "fields/prop_art.h"
#include "terrain/grid_plateau.h"
#include "terrain/layout.h"
#include "terrain/placement.h"
#include "terrain/terrain.h"

namespace kelbrin::IsoV2Objects {

namespace {

std::vector<Cell> block(Cell corner, Cell size) {
  std::vector<Cell> cells;
  for (int y = 0; y < size.y; ++y) {
    for (int x = 0; x < size.x; ++x) cells.push_back(corner + Cell{x, y});
  }
  return cells;
}

Vec2 real(Cell cell) {
  return {double(cell.x), double(cell.y)};
}

IsoObject made(std::string_view kind, std::string_view sprite, Vec2 foot, Vec2 anchor_at) {
  const IsoV2Art::Prop* prop = IsoV2Art::find(sprite);
  return {.kind = kind,
          .name = std::string(sprite),
          .texture = IsoV2Art::texture(sprite),
          .anchor = prop ? prop->anchor : Vec2(),
          .anchor_at = anchor_at,
          .scale = prop ? prop->scale : 1,
          .foot = foot,
          .lift = IsoV2Terrain::height_at(foot),
          .cells = {}};
}

Cell footprint(std::string_view sprite) {
  const IsoV2Art::Prop* prop = IsoV2Art::find(sprite);
  return prop ? prop->footprint : Cell{1, 1};
}

void add_drill(std::vector<IsoObject>& objects) {
  for (const IsoV2Layout::DrillSpot& spot : IsoV2Layout::drill_cells()) {
    if (IsoV2Art::has(spot.sprite)) {
      objects.push_back(decor_object(spot.cell, spot.sprite, true, "drill"));
    }
  }
}

void add_rocks(std::vector<IsoObject>& objects) {
  if (!IsoV2Art::names("rocks").empty()) {
    for (const IsoV2Layout::LayoutRock& rock : IsoV2Layout::rocks()) {
      objects.push_back(rock_object(rock.cell, rock.variant));
    }
  }
  const std::vector<std::string_view> boulders = IsoV2Art::names("shore", "boulder");
  if (boulders.empty()) return;
  for (const IsoV2Layout::LayoutRock& rock : IsoV2Layout::big_rocks()) {
    objects.push_back(shore_object(rock.cell, boulders[modulo(rock.variant, boulders.size())]));
  }
}

void add_decor(std::vector<IsoObject>& objects) {
  for (const IsoV2Layout::LayoutDecor& decor : IsoV2Layout::decor()) {
    if (!IsoV2Art::has(decor.sprite)) continue;
    const bool pylon = decor.sprite.starts_with("pylon");
    objects.push_back(
        decor_object(decor.cell, decor.sprite, decor.blocks, pylon ? "pylon" : "decor"));
    if (pylon) objects.back().slot = "power";
  }
}

// The painted map shows everything else itself.
std::vector<IsoObject> objects_of_map() {
  std::vector<IsoObject> objects;
  if (IsoV2Terrain::cell_map()) {
    add_drill(objects);
    return objects;
  }
  objects = IsoV2GridPlateau::objects();
  const size_t cliffs = objects.size();
  add_rocks(objects);
  add_decor(objects);
  add_drill(objects);
  for (const IsoV2Layout::ShoreProp& prop : IsoV2Layout::shore_props()) {
    objects.push_back(shore_object(prop.cell, prop.sprite));
  }
  for (const IsoV2Layout::LayoutTree& tree : IsoV2Layout::trees()) {
    objects.push_back(tree_object(tree.cell, tree.sprite));
  }
  for (IsoObject& object : std::span(objects).subspan(cliffs)) {
    object.behind = behind_level(object.foot, object.lift);
  }
  return objects;
}

IsoV2Terrain::Made<std::vector<IsoObject>> known;

}  // namespace

const std::vector<IsoObject>& catalog() {
  return known.get(objects_of_map);
}

void clear() {
  known.drop();
}

IsoObject cell_object(std::string_view kind, Cell cell, std::string_view sprite, bool blocks) {
  IsoObject object = made(kind, sprite, cell.centre(), real(cell));
  if (blocks) object.cells = {cell};
  return object;
}

// Without pictures of rocks there is nothing to see, but the cell stays closed.
IsoObject rock_object(Cell cell, int variant) {
  const std::vector<std::string_view> rocks = IsoV2Art::names("rocks");
  return cell_object("rock", cell,
                     rocks.empty() ? std::string_view() : rocks[modulo(variant, rocks.size())]);
}

IsoObject tree_object(Cell cell, std::string_view sprite) {
  const Cell size = footprint(sprite);
  const Vec2 foot = real(cell) + real(size) / 2;
  IsoObject object = made("tree", sprite, foot, foot);
  object.cells = block(cell, size);
  return object;
}

// Stands on the last cell of its footprint, nearest to the viewer.
IsoObject shore_object(Cell cell, std::string_view sprite) {
  const Cell size = footprint(sprite);
  const Vec2 foot = real(cell + size) - Vec2{0.5, 0.5};
  IsoObject object = made("shore", sprite, foot, foot);
  object.cells = block(cell, size);
  return object;
}

IsoObject decor_object(Cell cell, std::string_view sprite, bool blocks, std::string_view kind) {
  const Cell size = footprint(sprite);
  IsoObject object = made(kind, sprite, real(cell) + real(size) / 2, real(cell));
  if (blocks) object.cells = block(cell, size);
  return object;
}

IsoObject blocker_object(Cell cell, Cell size) {
  IsoObject object = made("blocker", {}, real(cell) + real(size) / 2, real(cell));
  object.name = "blocker";
  object.cells = block(cell, size);
  return object;
}

int behind_level(Vec2 foot, double lift) {
  if (IsoV2Terrain::cell_map()) return 0;
  return IsoV2GridPlateau::hides_level(IsoV2Math::project(foot, lift), lift);
}

std::string layer_of(int level) {
  if (level == UNDER_DECK) return "UnderDeck";
  if (level == 0) return "Objects";
  return level == 1 ? "Behind" : "Behind" + std::to_string(level);
}

}  // namespace kelbrin::IsoV2Objects
