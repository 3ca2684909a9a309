#include "base/editor_preview.h"

#include "base/iso_warmup.h"
#include "base/iso_world.h"
#include "base/ore_field.h"
#include "core/projection.h"
#include "engine/app.h"
#include "engine/sprite.h"
#include "fields/building_art.h"
#include "fields/vehicle_art.h"
#include "game/catalogue/buildings.h"
#include "terrain/views/objects_view.h"

namespace kelbrin::BaseEditorPreview {

namespace {

std::string named(std::string_view what) {
  return std::string(PREFIX) + "_" + std::string(what);
}

void place_building(Element& world, const IsoV2Terrain& terrain,
                    const IsoV2Layout::LayoutBuilding& lot) {
  const int tier = Buildings::tier(LEVEL);
  const BuildingArt::Body art = BuildingArt::body(lot.kind, tier);
  if (!art.texture) return;
  const Rect rect = lot.footprint.real();
  const double height = terrain.height_at(rect.centre());
  Element* layer =
      world.at(IsoV2Objects::layer_name(terrain, rect.centre(), height) + "/Buildings");
  if (!layer) return;
  Element* holder = layer->add<Element>()->name(named(lot.slot));
  holder->position(IsoV2Math::project(rect.centre()));
  const Vec2 corner = IsoV2Math::project(rect.position(), height) - holder->position() -
                      art.anchor * BuildingArt::SCALE;
  holder->add<Sprite>(art.texture)->centred(false)->position(corner)->scale(BuildingArt::SCALE);
  for (const BuildingArt::Part* part : BuildingArt::parts(lot.kind, tier)) {
    holder->add<Sprite>(BuildingArt::texture(part->file))
        ->sheet(part->columns, (part->count + part->columns - 1) / part->columns)
        ->centred(false)
        ->position(corner + part->offset * BuildingArt::SCALE)
        ->scale(BuildingArt::SCALE * part->scale);
  }
}

void place_tank(Element& world, const IsoV2Terrain& terrain) {
  const auto art = IsoV2VehicleArt::named(IsoV2TankView::ASSET);
  Element* layer = world.at("Objects/Buildings");
  if (!art || !art->is_ready() || !layer) return;
  const Vec2 at = IsoWorld::TANK_START;
  Element* holder = layer->add<Element>()->name(named("Tank"))->position(IsoV2Math::project(at));
  const Vec2 ground = IsoV2Math::project(at, terrain.height_at(at)) - holder->position();
  const int step = art->yaw_step(PI / 2);
  art->show(*holder->add<Sprite>(), art->frame(IsoV2VehicleArt::SHADOW, step), ground);
  art->show(*holder->add<Sprite>(), art->frame(IsoV2VehicleArt::BODY, step), ground);
  art->show(*holder->add<Sprite>(), art->frame(IsoV2VehicleArt::TURRET, step),
            ground + art->mount_offset(step));
}

void place_ore(Element& world, Scenery& scenery) {
  const IsoV2Terrain& terrain = *scenery.terrain;
  Element* ground = world.child("Ground");
  if (!ground || terrain.layout.from_cells()) return;
  Element* layer = ground->add<Element>()->name(named("Ore"))->depth_sorted(true);
  for (const BaseFields::Spot& spot : BaseFields::ore_spots(terrain)) {
    Sprite* lump = layer->add(IsoV2ObjectsView::make_sprite(
        scenery, IsoV2Objects::cell_object(terrain, "piece", spot.cell, spot.sprite, false)));
    lump->position(lump->position() + IsoV2Math::project(spot.shift));
  }
}

}  // namespace

void build_now(Element& world, Scenery& scenery) {
  clear(world);
  const IsoV2Terrain& terrain = *scenery.terrain;
  for (const IsoV2Layout::LayoutBuilding& lot : terrain.layout.buildings()) {
    if (terrain.layout.on_map(lot.slot)) place_building(world, terrain, lot);
  }
  place_ore(world, scenery);
  place_tank(world, terrain);
}

void clear(Element& world) {
  for (Element* layer : world.all_below<Element>()) {
    if (layer->name().starts_with(PREFIX)) layer->free();
  }
}

int save_picture(std::string_view path) {
  constexpr int WIDTH = 2560, HEIGHT = 1280;
  const auto app = App::open({.title = "", .width = WIDTH, .height = HEIGHT, .offscreen = true});
  if (!app) return 1;
  IsoV2Warmup warmup;
  warmup.start();
  auto* world = app->tree().root().add<IsoWorld>(IsoWorld::STILL, warmup.take());
  const Rect all = IsoV2Terrain::frame_rect();
  world->camera().zoom_min = 0;
  world->restore_state({{"zoom", app->tree().view_size().x / all.w}});
  // The lake gets its mirror only after some frames.
  do {
    app->frame(1.0 / 60);
  } while (world->scenery()->lake().baking);
  app->frame(1.0 / 60);
  return app->save_picture(path) ? 0 : 1;
}

}  // namespace kelbrin::BaseEditorPreview
