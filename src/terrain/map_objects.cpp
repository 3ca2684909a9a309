#include "terrain/map_objects.h"

#include <algorithm>
#include <span>

#include "fields/prop_art.h"
#include "terrain/plateau_edges.h"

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

IsoObject made(const IsoV2Terrain& terrain, std::string_view kind, std::string_view sprite,
               Vec2 foot, Vec2 anchor_at) {
  const IsoV2Art::Prop* prop = IsoV2Art::find(sprite);
  return {.kind = kind,
          .name = std::string(sprite),
          .texture = IsoV2Art::texture(sprite),
          .anchor = prop ? prop->anchor : Vec2(),
          .anchor_at = anchor_at,
          .scale = prop ? prop->scale : 1,
          .foot = foot,
          .lift = terrain.height_at(foot),
          .cells = {}};
}

Cell footprint(std::string_view sprite) {
  const IsoV2Art::Prop* prop = IsoV2Art::find(sprite);
  return prop ? prop->footprint : Cell{1, 1};
}

void add_drill(const IsoV2Terrain& terrain, std::vector<IsoObject>& objects) {
  for (const IsoV2Layout::DrillSpot& spot : terrain.layout.drill_cells()) {
    if (IsoV2Art::has(spot.sprite)) {
      objects.push_back(decor_object(terrain, spot.cell, spot.sprite, true, "drill"));
    }
  }
}

void add_rocks(const IsoV2Terrain& terrain, std::vector<IsoObject>& objects) {
  if (!IsoV2Art::names("rocks").empty()) {
    for (const IsoV2Layout::LayoutRock& rock : terrain.layout.rocks()) {
      objects.push_back(rock_object(terrain, rock.cell, rock.variant));
    }
  }
  const std::vector<std::string_view> boulders = IsoV2Art::names("shore", "boulder");
  if (boulders.empty()) return;
  for (const IsoV2Layout::LayoutRock& rock : terrain.layout.big_rocks()) {
    objects.push_back(
        shore_object(terrain, rock.cell, boulders[modulo(rock.variant, boulders.size())]));
  }
}

void add_decor(const IsoV2Terrain& terrain, std::vector<IsoObject>& objects) {
  for (const IsoV2Layout::LayoutDecor& decor : terrain.layout.decor()) {
    if (!IsoV2Art::has(decor.sprite)) continue;
    const bool pylon = decor.sprite.starts_with("pylon");
    objects.push_back(
        decor_object(terrain, decor.cell, decor.sprite, decor.blocks, pylon ? "pylon" : "decor"));
    if (pylon) objects.back().slot = "power";
  }
}

}  // namespace

// The painted map shows everything else itself.
std::vector<IsoObject> catalog(const IsoV2Terrain& terrain) {
  std::vector<IsoObject> objects;
  if (terrain.cell_map) {
    add_drill(terrain, objects);
    return objects;
  }
  if (const PlateauArtSet* art = terrain.plateau.art()) {
    for (const IsoV2PlateauTier& tier : terrain.plateau.tiers()) {
      std::ranges::move(PlateauEdges::objects(terrain, tier, *art), std::back_inserter(objects));
    }
  }
  const size_t cliffs = objects.size();
  add_rocks(terrain, objects);
  add_decor(terrain, objects);
  add_drill(terrain, objects);
  for (const IsoV2Layout::ShoreProp& prop : terrain.layout.shore_props()) {
    objects.push_back(shore_object(terrain, prop.cell, prop.sprite));
  }
  for (const IsoV2Layout::LayoutTree& tree : terrain.layout.trees()) {
    objects.push_back(tree_object(terrain, tree.cell, tree.sprite));
  }
  for (IsoObject& object : std::span(objects).subspan(cliffs)) {
    object.behind = behind_level(terrain, object.foot, object.lift);
  }
  return objects;
}

IsoObject cell_object(const IsoV2Terrain& terrain, std::string_view kind, Cell cell,
                      std::string_view sprite, bool blocks) {
  IsoObject object = made(terrain, kind, sprite, cell.centre(), real(cell));
  if (blocks) object.cells = {cell};
  return object;
}

// Without pictures of rocks there is nothing to see, but the cell stays closed.
IsoObject rock_object(const IsoV2Terrain& terrain, Cell cell, int variant) {
  const std::vector<std::string_view> rocks = IsoV2Art::names("rocks");
  return cell_object(terrain, "rock", cell,
                     rocks.empty() ? std::string_view() : rocks[modulo(variant, rocks.size())]);
}

IsoObject tree_object(const IsoV2Terrain& terrain, Cell cell, std::string_view sprite) {
  const Cell size = footprint(sprite);
  const Vec2 foot = real(cell) + real(size) / 2;
  IsoObject object = made(terrain, "tree", sprite, foot, foot);
  object.cells = block(cell, size);
  return object;
}

// Stands on the last cell of its footprint, nearest to the viewer.
IsoObject shore_object(const IsoV2Terrain& terrain, Cell cell, std::string_view sprite) {
  const Cell size = footprint(sprite);
  const Vec2 foot = real(cell + size) - Vec2{0.5, 0.5};
  IsoObject object = made(terrain, "shore", sprite, foot, foot);
  object.cells = block(cell, size);
  return object;
}

IsoObject decor_object(const IsoV2Terrain& terrain, Cell cell, std::string_view sprite, bool blocks,
                       std::string_view kind) {
  const Cell size = footprint(sprite);
  IsoObject object = made(terrain, kind, sprite, real(cell) + real(size) / 2, real(cell));
  if (blocks) object.cells = block(cell, size);
  return object;
}

IsoObject blocker_object(const IsoV2Terrain& terrain, Cell cell, Cell size) {
  IsoObject object = made(terrain, "blocker", {}, real(cell) + real(size) / 2, real(cell));
  object.name = "blocker";
  object.cells = block(cell, size);
  return object;
}

std::string layer_of(int level) {
  if (level == UNDER_DECK) return "UnderDeck";
  if (level == 0) return "Objects";
  return level == 1 ? "Behind" : "Behind" + std::to_string(level);
}

}  // namespace kelbrin::IsoV2Objects
