#include "battle/world3d_field.h"

#include "battle/world3d_decor.h"
#include "battle/world3d_ground.h"
#include "core/projection.h"
#include "duel/world3d_layer.h"
#include "duel/world3d_map.h"
#include "duel/world3d_objects.h"

namespace kelbrin {

Resources World3dField::resources() {
  Resources files = World3dGround::resources();
  files.push_back(std::string(World3dDecor::SHADER) + ".glsl");
  return files;
}

World3dField::World3dField(std::shared_ptr<const DuelMap> map) : map_(std::move(map)) {
  World3dMap::use(map_);
  shadows_ = std::make_unique<World3dShadows>(*map_);
  auto* ground = add<World3dGround>(*map_)->name("Ground");
  auto* decor = add<World3dDecor>(*map_, true)->name("Decor");
  for (const Element* shaded : {static_cast<Element*>(ground), static_cast<Element*>(decor)}) {
    if (shaded->own_material()) shadows_->bind(*shaded->own_material());
  }
  ruins_ = add<Element>()->name("Ruins")->depth_sorted(true);
  add<World3dDecor>(*map_, false)->name("Plants");
  objects_ = add<Element>()->name("Objects")->depth_sorted(true);
  units_ = objects_->add<Element>()->name("Units")->depth_sorted(true);
  overlays_ = add<Element>()->name("Overlays");
  camera_ = add<FieldCamera>();
  camera_->name("Camera");

  const TextureRef sheet = Texture::load(World3dLayer::SHEET);
  for (const PlacedObject& object : map_->placed) {
    const AtlasFrame* frame = World3dLayer::row_frame(object);
    const bool in_ground = frame && !frame->parts.empty();
    rows_.push_back({in_ground ? nullptr : objects_->add<Sprite>(sheet)->centred(false)});
    if (!in_ground) place(object, 0, *rows_.back().sprite);
  }
}

World3dField::Row* World3dField::find(int row) {
  return row >= 0 && size_t(row) < rows_.size() && rows_[row].sprite ? &rows_[row] : nullptr;
}

int World3dField::stage(int row) const {
  return row >= 0 && size_t(row) < rows_.size() ? rows_[row].stage : 0;
}

const Sprite* World3dField::sprite(int row) const {
  return row >= 0 && size_t(row) < rows_.size() ? rows_[row].sprite : nullptr;
}

void World3dField::show_stage(int row, int stage) {
  Row* shown = find(row);
  if (!shown || shown->stage == stage) return;
  shown->stage = stage;
  shadows_->show_stage(row, stage);
  place(map_->placed[row], stage, *shown->sprite);
}

// The sprite's position is where it stands in the order of drawing; the offset puts the picture
// where it belongs all the same.
void World3dField::place(const PlacedObject& object, int stage, Sprite& sprite) {
  const AtlasFrame* frame = World3dLayer::row_frame(object, stage);
  sprite.visible(frame && frame->drawable);
  if (!sprite.visible()) return;
  const Vec2 origin{double(object.x), double(object.y)};
  // Ruins that tanks can cross lie below everything that stands.
  const bool flat = stage > 0 && !World3dObjects::block(object.id, stage).move;
  const Vec2 foot = flat ? origin - Vec2{0.5, 0.5}
                         : origin + Vec2{double(frame->width()), double(frame->height())} / 2;
  Element& layer = flat ? *ruins_ : *objects_;
  if (sprite.parent() != &layer) sprite.move_under(layer);
  sprite.position(IsoV2Math::project(foot));
  const Vec2 base = IsoV2Math::project(origin, map_->height_at(origin));
  sprite.region(frame->region)->offset(base + frame->offset - sprite.position());
}

}  // namespace kelbrin
