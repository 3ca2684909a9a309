#include "base/base_map.h"

#include <algorithm>

#include "base/base_water.h"
#include "base/iso_warmup.h"
#include "base/iso_world.h"
#include "core/files.h"
#include "core/projection.h"
#include "engine/scenes.h"
#include "engine/sprite.h"
#include "engine/tree.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/features.h"

namespace kelbrin {

namespace {
const std::string PICTURE = std::string(IsoV2CellMap::DIR) + "art/";

// Plots are painted as meadows while their buildings are switched off. This is their paving, empty
// for all others.
std::string paving(std::string_view slot) {
  std::string file = PICTURE + "pad_" + std::string(slot) + ".png";
  return Features::slot(slot) && packaged_files().exists(file) ? file : std::string();
}

// The headquarters, or past them as far as a low view needs to show the sign over the plant behind.
Vec2 home_look(const IsoV2CellMap& map, Vec2 view_size) {
  constexpr double SIGN = 476;  // from the headquarters to the upper end of that sign
  return IsoV2Math::project(map.home()) - Vec2{0, std::max(SIGN - view_size.y / 2, 0.0)};
}

// About where the camera will stand when the field opens.
Vec2 first_look(const IsoV2CellMap& map, Vec2 view_size) {
  const std::string slot = BaseView::first_slot();
  const auto found = map.slots().find(slot);
  if (found == map.slots().end()) return home_look(map, view_size);
  const Cell size = IsoV2Layout::slot_size(slot);
  const Vec2 middle = found->second.centre() + Vec2{size.x - 1.0, size.y - 1.0} / 2;
  return IsoV2Math::project(middle) + BaseView::first_offset(view_size);
}
}  // namespace

Resources IsoV2BaseMap::resources() {
  Resources files = BaseView::resources();
  std::ranges::move(IsoV2BaseWater::resources(PICTURE), std::back_inserter(files));
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    if (std::string file = paving(slot.id); !file.empty()) files.emplace_back(std::move(file));
  }
  const auto table = TileTable::load(PICTURE);
  if (!table) return files;
  const Tree& tree = Tree::current();
  const IsoV2CellMap& map = IsoV2CellMap::base();
  const Vec2 size = tree.view_size();
  const Vec2 corner = first_look(map, size) - map.picture_origin() - size / 2;
  // The camera keeps inside the picture.
  const double x = std::clamp(corner.x, 0.0, std::max(table->size.x - size.x, 0.0)),
               y = std::clamp(corner.y, 0.0, std::max(table->size.y - size.y, 0.0));
  std::ranges::move(table->files({x, y, size.x, size.y}, tree.pixels()), std::back_inserter(files));
  return files;
}

IsoV2BaseMap::IsoV2BaseMap() : BaseField(std::make_shared<Scenery>(IsoV2Terrain::painted())) {}

void IsoV2BaseMap::on_ready() {
  BaseField::on_ready();
  build_picture();
  place_camera();
  populate(map().tank_start());
  if (picture_) picture_->load_view();
}

void IsoV2BaseMap::build_picture() {
  auto table = TileTable::load(PICTURE);
  if (!table) return;
  picture_ = ground_->add<TilePicture>(std::move(*table));
  picture_->name("Picture")->position(map().picture_origin());
  ground_->add<IsoV2BaseWater>(picture_->size(), PICTURE)->position(picture_->position());
  constexpr double DENSITY = 2;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    const std::string file = paving(slot.id);
    if (file.empty()) continue;
    const Rect plot = scenery_->terrain->layout.slot_rect(slot.id).real();
    ground_->add<Sprite>(Texture::load(file))
        ->position(IsoV2Math::project(plot.centre()))
        ->scale(1 / DENSITY);
  }
}

void IsoV2BaseMap::place_camera() {
  camera_->position(home_look(map(), tree()->view_size()));
  if (picture_) {
    const Vec2 origin = picture_->position(), size = picture_->size();
    camera_->set_pan_bounds({origin.x, origin.y, size.x, size.y}, true);
  }
  camera_->set_input_enabled(true);
}

Vec2 IsoV2BaseMap::surface_at(Vec2 canvas_point) const {
  const Vec2 point = IsoV2Math::unproject(canvas_transform().inverse() * canvas_point);
  return map().contains(Cell::of(point)) ? point : Vec2{-1, -1};
}

void IsoV2BaseMap::restore_state(const FieldState& state) {
  BaseField::restore_state(state);
  if (picture_ && in_tree()) picture_->load_view();
}

void add_base_scenes() {
  scenes().add(std::string(IsoV2BaseMap::SCENE),
               {[] { return std::make_unique<IsoV2BaseMap>(); }, &IsoV2BaseMap::resources});
  const auto warmup = std::make_shared<IsoV2Warmup>();
  scenes().add(
      std::string(IsoWorld::SCENE),
      {.build = [warmup] { return std::make_unique<IsoWorld>(IsoWorld::PLAYED, warmup->take()); },
       .resources = &IsoWorld::resources,
       .warm_up = [warmup] { return warmup->start(); }});
}

}  // namespace kelbrin
