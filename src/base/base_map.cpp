#include "base/base_map.h"

#include <algorithm>

#include "base/base_water.h"
#include "core/projection.h"
#include "engine/scenes.h"
#include "engine/tree.h"
#include "terrain/terrain.h"

namespace kelbrin {

namespace {
const std::string PICTURE = std::string(IsoV2CellMap::DIR) + "art/";
}

IsoV2BaseMap::IsoV2BaseMap() {
  ground_ = add<Element>()->name("Ground");
  Element* objects = add<Element>()->name("Objects")->depth_sorted(true);
  objects->add<Element>()->name("Buildings")->depth_sorted(true);
  add<Element>()->name("Overlays");
  view_ = add<BaseView>();
  view_->name("BaseView");
  camera_ = add<FieldCamera>();
  camera_->name("Camera");
}

Resources IsoV2BaseMap::resources() {
  Resources files = BaseView::resources();
  std::ranges::copy(IsoV2BaseWater::resources(PICTURE), std::back_inserter(files));
  const auto table = TileTable::load(PICTURE);
  if (!table) return files;
  const Tree& tree = Tree::current();
  const IsoV2CellMap& map = IsoV2CellMap::base();
  const Vec2 size = tree.view_size();
  const Vec2 corner = IsoV2Math::project(map.home()) - map.picture_origin() - size / 2;
  std::ranges::move(table->files({corner.x, corner.y, size.x, size.y}, tree.pixels()),
                    std::back_inserter(files));
  std::ranges::move(IsoV2BaseWater::resources(PICTURE), std::back_inserter(files));
  return files;
}

void IsoV2BaseMap::on_enter() {
  IsoV2Terrain::use_old_world(false);
}

void IsoV2BaseMap::on_leave() {
  IsoV2Terrain::use_old_world(true);
}

void IsoV2BaseMap::on_ready() {
  build_picture();
  place_camera();
  // What stands on the plots needs the ground and the camera.
  const auto traffic = std::make_shared<IsoV2Traffic>();
  view_->start_up(traffic);
  tank_ = at("Objects")->add<IsoV2TankView>(traffic, map().tank_start());
  tank_->name("Units");
  view_->plots_changed.connect(*tank_, [this] { tank_->nav_changed(); });
  camera_->field_tapped.connect(this, &IsoV2BaseMap::tap);
  if (picture_) picture_->load_view();
}

void IsoV2BaseMap::build_picture() {
  auto table = TileTable::load(PICTURE);
  if (!table) return;
  picture_ = ground_->add<TilePicture>(std::move(*table));
  picture_->name("Picture")->position(map().picture_origin());
  ground_->add<IsoV2BaseWater>(picture_->size(), PICTURE)->position(picture_->position());
}

// Buildings come first; a tap on open ground sends the tank there.
void IsoV2BaseMap::tap(Vec2 point) {
  if (!view_->tap(canvas_transform().inverse() * point)) tank_->tap(surface_at(point));
}

void IsoV2BaseMap::place_camera() {
  camera_->position(IsoV2Math::project(map().home()));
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

FieldState IsoV2BaseMap::save_state() const {
  return camera_->view_state();
}

void IsoV2BaseMap::restore_state(const FieldState& state) {
  camera_->restore_view(state);
  if (picture_ && in_tree()) picture_->load_view();
}

void add_base_scenes() {
  scenes().add(std::string(IsoV2BaseMap::SCENE),
               {[] { return std::make_unique<IsoV2BaseMap>(); }, &IsoV2BaseMap::resources});
}

}  // namespace kelbrin
