#include "base/building_view.h"

#include <algorithm>

#include "core/projection.h"
#include "draw/canvas.h"
#include "draw/material.h"
#include "fields/base_fx.h"
#include "fields/building_art.h"
#include "fields/building_part.h"
#include "fields/layout.h"
#include "game/catalogue/buildings.h"

namespace kelbrin {

namespace {

constexpr Color LOT_LINE{0.98f, 0.86f, 0.42f, 0.9f}, LOT_FILL{0.62f, 0.5f, 0.3f, 0.28f};
constexpr Color STAKE{0.55f, 0.4f, 0.22f}, FLAG{0.86f, 0.14f, 0.1f};
constexpr Color UNFINISHED{0.86f, 0.86f, 0.86f};
constexpr double FIRST_SHARE = 0.12;  // of a new building that shows from the start

}  // namespace

BuildingView::BuildingView(std::string_view slot_id)
    : slot_id_(slot_id),
      type_id_(Buildings::type_of(slot_id)),
      rect_(IsoV2Layout::slot_rect(slot_id)) {
  name("Building_" + slot_id_);
  position(IsoV2Math::project(rect_.real().centre()));
  body_holder_ = add<Element>();
  site_holder_ = add<Element>()->name("Front");
}

Vec2 BuildingView::local(Vec2 point, double height) const {
  return IsoV2Math::project(point, height) - position();
}

void BuildingView::apply(int64_t level, const Dict& job, double now, bool unlocked) {
  const bool building = !job.empty(), built = level > 0;
  const int tier = Buildings::tier(std::max<int64_t>(level, 1));
  const double total = std::max(job.num("total", 1), 0.001);
  progress_ = building ? clamp01(1 - (job.num("end") - now) / total) : 0;
  const bool new_art = tier != tier_ || building != building_ || built != built_;
  const bool new_lot = unlocked != open_;
  level_ = level;
  tier_ = tier;
  open_ = unlocked;
  building_ = building;
  built_ = built;
  if (new_art) {
    build_body();
    build_site();
  }
  if (building && !built) raise_body();
  if (new_art || new_lot) redraw();
}

Sprite* BuildingView::put_art(Element& holder, std::string_view key, int tier, bool with_parts) {
  const BuildingArt::Body art = BuildingArt::body(key, tier);
  if (!art.texture) return nullptr;
  const Vec2 corner = local(rect_.real().position()) - art.anchor * BuildingArt::SCALE;
  Sprite* body =
      holder.add<Sprite>(art.texture)->centred(false)->position(corner)->scale(BuildingArt::SCALE);
  if (!with_parts) return body;
  for (const BuildingArt::Emitter* emitter : BuildingArt::emitters(key, tier)) {
    const Vec2 at = corner + emitter->at * BuildingArt::SCALE;
    if (auto effect = BaseFx::make(emitter->kind, at, emitter->color)) {
      holder.add(std::move(effect));
    }
  }
  for (const BuildingArt::Part* part : BuildingArt::parts(key, tier)) {
    holder.add<BuildingPart>(*part, corner);
  }
  return body;
}

void BuildingView::build_body() {
  body_holder_->clear();
  const bool shown = built_ || building_;
  body_ = shown ? put_art(*body_holder_, type_id_, tier_, built_) : nullptr;
}

// The scaffold stands over the building during every build.
void BuildingView::build_site() {
  site_holder_->clear();
  if (!building_) return;
  put_art(*site_holder_, "site_" + std::to_string(std::max(rect_.w, rect_.h)), 0, true);
}

// A new building grows out of the ground: it is lowered, and what lies below the ground is cut off.
void BuildingView::raise_body() {
  if (!body_) return;
  const BuildingArt::Body art = BuildingArt::body(type_id_, tier_);
  const Vec2 corner = local(rect_.real().position()) - art.anchor * BuildingArt::SCALE;
  const Vec2 south = (local(rect_.real().end()) - corner) / BuildingArt::SCALE;
  const double sunk = south.y * (1 - (FIRST_SHARE + (1 - FIRST_SHARE) * progress_));
  if (!body_->material()) body_->material(Material::load("base/building_rise"));
  if (Material* ground = body_->material().get()) {
    ground->set("south", Vec2{south.x, south.y - sunk});
    ground->set("size", art.texture->size());
  }
  body_->position(corner + Vec2{0, sunk * BuildingArt::SCALE})->tint(UNFINISHED);
}

void BuildingView::on_draw(Canvas& canvas) {
  if (built_ || building_ || !open_) return;
  constexpr double INSET = 0.12, DASH = 0.4, STEP = 0.65, STAKE_HEIGHT = 0.42;
  const Rect lot = rect_.real().grown(-INSET);
  const Vec2 corners[] = {lot.position(), {lot.right(), lot.y}, lot.end(), {lot.x, lot.bottom()}};
  std::array<Vec2, 4> outline;
  std::ranges::transform(corners, outline.begin(), [this](Vec2 corner) { return local(corner); });
  canvas.polygon(outline, LOT_FILL);
  for (int i = 0; i < 4; ++i) {
    const Vec2 from = corners[i], to = corners[(i + 1) % 4];
    const double length = from.distance(to);
    for (double at = 0; at < length; at += STEP) {
      const double end = std::min(at + DASH, length);
      canvas.segment(local(from.lerp(to, at / length)), local(from.lerp(to, end / length)),
                     LOT_LINE, 2.5);
    }
  }
  for (const Vec2 corner : corners) {
    const Vec2 top = local(corner, STAKE_HEIGHT);
    canvas.segment(local(corner), top, STAKE, 3);
    canvas.polygon(std::array{top, top + Vec2{12, 3}, top + Vec2{0, 7}}, FLAG);
  }
}

}  // namespace kelbrin
