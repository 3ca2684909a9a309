/*
 * Builds the layers of a duel field and keeps its placed objects in step with their stage, shadow,
 * fire and scorch. Rows run parallel to the map's list of objects, so one number finds both. A new
 * stage goes through show_stage(), which moves the sprite and then renews its fire; collapse()
 * comes after that, since it needs the stage before. Fires that flare up or die down run as tasks
 * holding weak references, because the fire may be freed while they wait.
 */
#include "battle/world3d_field.h"

#include "battle/collapse.h"
#include "battle/fire_scorch.h"
#include "battle/world3d_decor.h"
#include "battle/world3d_fire.h"
#include "battle/world3d_ground.h"
#include "core/hashes.h"
#include "core/projection.h"
#include "duel/world3d_layer.h"
#include "duel/world3d_map.h"
#include "duel/world3d_objects.h"
#include "engine/waits.h"

namespace kelbrin {

namespace {

Vec2 origin_of(const PlacedObject& object) {
  return {double(object.x), double(object.y)};
}
Vec2 size_of(const AtlasFrame& frame) {
  return {double(frame.width()), double(frame.height())};
}
// The same building burns at the same places for the whole fight.
uint32_t grain_of(const PlacedObject& object) {
  // The cell is part of the hash, so that houses of one kind do not all share the same pattern.
  return number_hash(text_hash(object.id), object.x, object.y);
}

}  // namespace

Resources World3dField::resources() {
  Resources files = World3dGround::resources();
  files.push_back(std::string(World3dDecor::SHADER) + ".glsl");
  files.emplace_back(World3dShadows::SHEET, PictureUse::DATA);
  for (const Resources& more : {Flames::resources(), Collapse::resources()}) {
    files.insert(files.end(), more.begin(), more.end());
  }
  return files;
}

World3dField::World3dField(std::shared_ptr<const DuelMap> map)
    : map_(std::move(map)), sheet_(Texture::load(World3dLayer::SHEET, PictureUse::TAPPED)) {
  World3dMap::use(map_);
  shadows_ = std::make_unique<World3dShadows>(*map_);
  add<World3dGround>(*map_, *shadows_)->name("Ground");
  const auto* decor = add<World3dDecor>(*map_, true)->name("Decor");
  // The decor has no material when its shader could not be loaded; there is nothing to bind the
  // shadows to then.
  if (decor->own_material()) shadows_->bind(*decor->own_material());
  ruins_ = add<Element>()->name("Ruins")->depth_sorted(true);
  add<World3dDecor>(*map_, false)->name("Plants");
  marks_ = add<Element>()->name("Marks");
  objects_ = add<Element>()->name("Objects")->depth_sorted(true);
  units_ = objects_->add<Element>()->name("Units")->depth_sorted(true);
  overlays_ = add<Element>()->name("Overlays");
  camera_ = add<FieldCamera>();
  camera_->name("Camera");

  for (const PlacedObject& object : map_->placed) {
    const AtlasFrame* frame = World3dLayer::row_frame(object);
    const bool in_ground = frame && !frame->parts.empty();
    // An object whose frame has parts gets no sprite here, but still takes up a row: leaving it
    // out would shift the numbers of all that follow.
    rows_.push_back({in_ground ? nullptr : objects_->add<Sprite>(sheet_)->centred(false)});
    if (!in_ground) place(object, 0, *rows_.back().sprite);
  }
}

World3dField::Row* World3dField::find(int row) {
  // Null also for a row without a sprite, so the methods that change a row can use the sprite
  // unchecked.
  return row >= 0 && size_t(row) < rows_.size() && rows_[row].sprite ? &rows_[row] : nullptr;
}

int World3dField::stage(int row) const {
  return row >= 0 && size_t(row) < rows_.size() ? rows_[row].stage : 0;
}

const Sprite* World3dField::sprite(int row) const {
  return row >= 0 && size_t(row) < rows_.size() ? rows_[row].sprite : nullptr;
}

bool World3dField::show_stage(int row, int stage) {
  Row* shown = find(row);
  if (!shown || shown->stage == stage) return false;
  // The old stage is kept for collapse(), which shows the picture that falls down.
  shown->stage_before = std::exchange(shown->stage, stage);
  shadows_->show_stage(row, stage);
  // Must come before the fire: FireScorch::apply() reads the sprite's region, which place() sets
  // for the new stage.
  place(map_->placed[row], stage, *shown->sprite);
  show_fire(row, *shown);
  return true;
}

// The sprite's position is where it stands in the order of drawing; the offset puts the picture
// where it belongs all the same.
void World3dField::place(const PlacedObject& object, int stage, Sprite& sprite) {
  const AtlasFrame* frame = World3dLayer::row_frame(object, stage);
  sprite.visible(frame && frame->drawable);
  if (!sprite.visible()) return;
  const Vec2 origin = origin_of(object);
  // Ruins that tanks can cross lie below everything that stands.
  const bool flat = stage > 0 && !World3dObjects::block(object.id, stage).move;
  // An object of 2 by 3 cells at (4, 6) is sorted by its middle, (5, 7.5), when it stands, and by
  // (3.5, 5.5) when it lies flat.
  const Vec2 foot = flat ? origin - Vec2{0.5, 0.5} : origin + size_of(*frame) / 2;
  Element& layer = flat ? *ruins_ : *objects_;
  if (sprite.parent() != &layer) sprite.move_under(layer);
  // Projected without the height of the ground, so that a raised plateau does not change the order
  // of drawing. The height enters through `base` below.
  sprite.position(IsoV2Math::project(foot));
  const Vec2 base = IsoV2Math::project(origin, map_->height_at(origin));
  // Taking the position off again makes the sum of position and offset the same wherever the foot
  // was chosen.
  sprite.region(frame->region)->offset(base + frame->offset - sprite.position());
}

// ── Fire ────────────────────────────────────────────────────────────────────────────────────────

void World3dField::set_burning(int row, bool on) {
  Row* shown = find(row);
  if (!shown || shown->burning == on) return;
  shown->burning = on;
  show_fire(row, *shown);
}

// Works out fire and scorch from the row's present stage and burning state, so it can be called
// after either has changed.
void World3dField::show_fire(int number, Row& row) {
  constexpr double CHARRED = 0.6;
  const PlacedObject& object = map_->placed[number];
  const auto look = World3dFire::look(object.id, row.stage, row.burning);
  const AtlasFrame* frame = World3dLayer::row_frame(object, row.stage);
  if (!look || !frame || !frame->drawable || !sheet_) {
    // The row lets go of the fire as it is freed; a pointer left behind would be used at the next
    // change.
    if (row.fire) std::exchange(row.fire, nullptr)->free();
    return FireScorch::apply(*row.sprite, {}, 0);
  }
  // An existing fire is used again and gets new spots below.
  if (!row.fire) row.fire = objects_->add<Smolder>(Smolder::Look{});
  World3dFire::Fires fires = World3dFire::fires(*sheet_, *frame, *look, grain_of(object));
  const Vec2 origin = origin_of(object);
  const Vec2 corner = IsoV2Math::project(origin, map_->height_at(origin)) + frame->offset;
  // In front of its own house, behind what stands before that.
  row.fire->position(IsoV2Math::project(origin + size_of(*frame) / 2) + Vec2{0, 0.5});
  // Only while it burns: its pictures of damage are black enough.
  FireScorch::apply(*row.sprite, fires.spots, row.burning ? CHARRED : 0);
  // Spots are measured from the picture's corner, as the scorch above needs them; only now may
  // they be moved into the fire's own coordinates. With the corner at (300, 200) and the fire at
  // (340, 260), (10, 20) becomes (-30, -40).
  for (FireSpot& spot : fires.spots) spot.at += corner - row.fire->position();
  row.fire->burn(std::move(fires.spots), fires.least_smoke, row.burning);
}

void World3dField::collapse(int row) {
  const Row* shown = find(row);
  if (!shown) return;
  const PlacedObject& object = map_->placed[row];
  // The house as it was before the last show_stage(), which must have run already: the row's own
  // stage is that of the ruins by now.
  const AtlasFrame* frame = World3dLayer::row_frame(object, shown->stage_before);
  if (!frame) return;
  const Vec2 origin = origin_of(object);
  const Vec2 anchor = IsoV2Math::project(origin + size_of(*frame) / 2);
  // Relative to the anchor, because the falling picture is placed there to be sorted where the
  // house stood.
  const Vec2 base = IsoV2Math::project(origin, map_->height_at(origin)) - anchor;
  if (auto falling = Collapse::make(sheet_, *frame, base)) {
    objects_->add(std::move(falling))->position(anchor);
    // This is the fire show_stage() has set up for the new stage, if that has one.
    if (shown->fire) start(flare_up(shown->fire));
  }
}

// The ruins begin to smoke when the dust has settled.
Task<> World3dField::flare_up(Weak<Smolder> fire) {
  constexpr double DUST = 0.9, RISE = 0.8;  // seconds
  // Asked again after each wait, since show_fire() may have freed the fire meanwhile. Scaled time
  // makes the smoke follow the pace of the game.
  for (double age = 0; age < DUST + RISE && fire; age += Tree::current().time().scaled) {
    // Negative until the dust has settled, which Smolder clamps to 0, so the fire is hidden; at
    // 1.3 seconds it is (1.3 - 0.9) / 0.8 = 0.5.
    fire->strength((age - DUST) / RISE);
    co_await next_frame();
  }
  // The last step of the loop stays short of full strength.
  if (fire) fire->strength(1);
}

void World3dField::scatter(int row) {
  constexpr double LEAST_SMOKE = 60;
  const Row* shown = find(row);
  const AtlasFrame* frame = shown ? World3dLayer::row_frame(map_->placed[row]) : nullptr;
  if (!frame) return;
  const PlacedObject& object = map_->placed[row];
  // A fire apart from the row's own: the row does not hold it, so changes of stage leave it
  // burning, and die_down() frees it. It goes under the sprite's present layer, so it is sorted
  // among ruins or standing objects alike.
  auto* fire = shown->sprite->parent()->add<Smolder>(Smolder::Look{});
  fire->position(shown->sprite->position() + Vec2{0, 0.5});
  std::vector<FireSpot> spots = World3dFire::scatter(size_of(*frame), grain_of(object));
  for (FireSpot& spot : spots) {
    // These spots are measured in cells from the object's origin, unlike those of show_fire().
    // Each is projected with the height of its own point, so they follow uneven ground.
    const Vec2 point = origin_of(object) + spot.at;
    spot.at = IsoV2Math::project(point, map_->height_at(point)) - fire->position();
  }
  fire->burn(std::move(spots), LEAST_SMOKE, true);
  start(die_down(fire));
}

Task<> World3dField::die_down(Weak<Smolder> fire) {
  constexpr double RISE = 0.3, LIFE = 6, FADE = 2;  // seconds
  for (double age = 0; age < LIFE && fire; age += Tree::current().time().scaled) {
    // The lesser of rise and fade counts: half strength at 0.15 seconds, full from 0.3 to 4, and
    // half again at 5.
    fire->strength(std::min(age / RISE, clamp01((LIFE - age) / FADE)));
    co_await next_frame();
  }
  if (fire) fire->free();
}

}  // namespace kelbrin
