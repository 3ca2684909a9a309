#include "base/building_view.h"

#include <algorithm>

#include "core/projection.h"
#include "draw/canvas.h"
#include "draw/material.h"
#include "fields/base_fx.h"
#include "fields/building_art.h"
#include "fields/building_part.h"
#include "game/catalogue/buildings.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

namespace {

constexpr Color LOT_LINE{0.98f, 0.86f, 0.42f, 0.9f}, LOT_FILL{0.62f, 0.5f, 0.3f, 0.28f};
constexpr Color STAKE{0.55f, 0.4f, 0.22f}, FLAG{0.86f, 0.14f, 0.1f};
constexpr Color UNFINISHED{0.86f, 0.86f, 0.86f};
constexpr double FIRST_SHARE = 0.12;  // of a new building that shows from the start

// In levels.
constexpr double LOT_HEIGHT = 0.6;  // of the block that stands for an empty lot under a tap
constexpr double ROOF_CAP = 4.8;    // signs hang no higher over a building, whatever its masts
constexpr double SIGN_GAP = 0.3;

// Plain boxes where there is no art.
constexpr double BOX_GROWTH = 0.15;  // a tier

// The glowing line round a selected plot. It pulses by its opacity, without drawing anew.
class Outline : public Element {
 public:
  explicit Outline(const std::array<Vec2, 4>& corners, const Color& color, double width,
                   double pulse)
      : corners_(corners), color_(color), width_(width), pulse_(pulse) {
    frame_steps(pulse > 0);
  }

 protected:
  void on_frame(double seconds) override {
    clock_ += seconds;
    own_tint(Color{}.with_opacity(float(1 - pulse_ + pulse_ * std::sin(5 * clock_))));
  }
  void on_draw(Canvas& canvas) override {
    const Vec2 first = corners_[0], middle = first.lerp(corners_[1], 0.5);
    // Begins in the middle of a side, where the joint does not show.
    const Vec2 line[] = {middle, corners_[1], corners_[2], corners_[3], first, middle};
    canvas.stroke(line, color_, width_);
  }

 private:
  std::array<Vec2, 4> corners_;
  Color color_;
  double width_, pulse_, clock_ = 0;
};

}  // namespace

BuildingView::BuildingView(const IsoV2Terrain& terrain, std::string_view slot_id)
    : slot_id_(slot_id),
      type_id_(Buildings::type_of(slot_id)),
      rect_(terrain.layout.slot_rect(slot_id)),
      ground_(terrain.height_at(rect_.real().centre())) {
  name("Building_" + slot_id_);
  position(IsoV2Math::project(rect_.real().centre()));
  body_holder_ = add<Element>();
  site_holder_ = add<Element>()->name("Front");
}

// ── Places ──────────────────────────────────────────────────────────────────────────────────────

Vec2 BuildingView::on_field(Vec2 point, double height) const {
  return IsoV2Math::project(point, ground_ + height);
}

BuildingView::Corners BuildingView::corners(double inset, double height) const {
  const Rect lot = rect_.real().grown(-inset);
  return {local(lot.position(), height), local({lot.right(), lot.y}, height),
          local(lot.end(), height), local({lot.x, lot.bottom()}, height)};
}

std::array<Vec2, 6> BuildingView::block(double height) const {
  const auto [north, east, south, west] = corners(0);
  const Vec2 up{0, -height * IsoV2Math::LEVEL_HEIGHT};
  return {north + up, east + up, east, south, west, west + up};
}

double BuildingView::box_height() const {
  const BuildingType* type = Buildings::def(type_id_);
  return (type ? *type : BuildingType()).box_height *
         (1 + BOX_GROWTH * Buildings::tier(std::max<int64_t>(level_, 1)));
}

// From the middle of the plot to the highest thing painted on it, in levels.
double BuildingView::art_height() const {
  const BuildingArt::Body art =
      built_ ? BuildingArt::body(type_id_, tier_) : BuildingArt::body(site_id(), 0);
  if (!art.texture) return box_height();
  const double over_corner = (art.anchor.y - art.top) * BuildingArt::SCALE;
  return (over_corner - corners(0)[0].y) / IsoV2Math::LEVEL_HEIGHT - ground_;
}

Vec2 BuildingView::top_point() const {
  const double height =
      built_ || building_ ? std::clamp(art_height(), LOT_HEIGHT, ROOF_CAP) : LOT_HEIGHT;
  return on_field(rect_.real().centre(), height + SIGN_GAP);
}

std::string BuildingView::site_id() const {
  return "site_" + std::to_string(std::max(rect_.w, rect_.h));
}

// ── State ───────────────────────────────────────────────────────────────────────────────────────

void BuildingView::apply(int64_t level, const View<Job>& job, double now, bool unlocked) {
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
    raised_ = progress_;
    raise_body();
  }
  frame_steps(building && !built);
  steps_when_seen(true);
  if (new_art || new_lot || (building && !built && !body_)) redraw();
}

void BuildingView::select(bool on) {
  if (on == selected()) return;
  if (!on) {
    outline_->free();
    outline_ = nullptr;
    return;
  }
  constexpr Color GOLD{0.98f, 0.8f, 0.3f};
  constexpr double REACH = 0.25;  // cells beyond the plot
  outline_ = add(std::make_unique<Element>(), 0);
  outline_->add<Outline>(corners(-REACH), GOLD.with_opacity(0.35f), 9, 0.4);
  outline_->add<Outline>(corners(-REACH), GOLD.with_opacity(0.9f), 3, 0);
}

// ── Art ─────────────────────────────────────────────────────────────────────────────────────────

Sprite* BuildingView::put_art(Element& holder, std::string_view key, int tier, bool with_parts) {
  const BuildingArt::Body art = BuildingArt::body(key, tier);
  if (!art.texture) return nullptr;
  const Vec2 corner = corners(0)[0] - art.anchor * BuildingArt::SCALE;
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
  put_art(*site_holder_, site_id(), 0, true);
}

// A new building grows out of the ground: it is lowered, and what lies below the ground is cut off.
void BuildingView::raise_body() {
  if (!body_ || built_) return;
  const Vec2 anchor = BuildingArt::body(type_id_, tier_).anchor;
  const auto [north, east, south, west] = corners(0);
  const Vec2 foot = anchor + (south - north) / BuildingArt::SCALE;
  // Pictures have a free band over the roof: the way up is counted from the middle of the plot.
  const double way = foot.y - (east.x - west.x) / BuildingArt::SCALE / 4;
  const double sunk = way * (1 - lerp(FIRST_SHARE, 1, raised_));
  if (!body_->material()) body_->material(Material::load("base/building_rise"));
  if (Material* ground = body_->material().get()) {
    ground->set("south", Vec2{foot.x, foot.y - sunk});
    ground->set("size", body_->texture()->size());
  }
  body_->position(north + (Vec2{0, sunk} - anchor) * BuildingArt::SCALE)->tint(UNFINISHED);
}

// The game tells the progress a few times a second; the building rises without steps.
void BuildingView::on_frame(double seconds) {
  const double before = raised_;
  raised_ += (progress_ - raised_) * std::min(4 * seconds, 1.0);
  if (std::abs(raised_ - before) > 1e-5) raise_body();
}

// ── Taps ────────────────────────────────────────────────────────────────────────────────────────

bool BuildingView::hit(Vec2 point, double slack) const {
  if (behind_ && terrain_of(*this).plateau.hides(point)) return false;
  const Vec2 own = point - position();
  if (!body_) return built_ ? point_in_polygon(own, block(box_height())) : hit_lot(own);
  if (building_ && hit_lot(own)) return true;
  if (sprites_cover(*body_holder_, own)) return true;
  constexpr int AROUND = 8;
  for (int i = 0; slack > 0 && i < AROUND; ++i) {
    if (sprites_cover(*body_holder_, own + Vec2::from_angle(i * TAU / AROUND) * slack)) return true;
  }
  return false;
}

bool BuildingView::hit_lot(Vec2 own) const {
  return point_in_polygon(own, block(LOT_HEIGHT));
}

// ── Drawing ─────────────────────────────────────────────────────────────────────────────────────

void BuildingView::on_draw(Canvas& canvas) {
  if (body_) return;
  if (built_) {
    draw_box(canvas, box_height(), 1);
  } else if (building_) {
    draw_box(canvas, box_height() * std::max(0.15, progress_), 0.85f);
  } else if (open_) {
    draw_lot(canvas);
  }
}

void BuildingView::draw_lot(Canvas& canvas) const {
  constexpr double INSET = 0.12, DASH = 0.4, STEP = 0.65, STAKE_HEIGHT = 0.42;
  const Corners outline = corners(INSET), tops = corners(INSET, STAKE_HEIGHT);
  const double sides[] = {rect_.w - 2 * INSET, rect_.h - 2 * INSET};  // in cells
  canvas.polygon(outline, LOT_FILL);
  for (int i = 0; i < 4; ++i) {
    const Vec2 from = outline[i], to = outline[(i + 1) % 4];
    const double length = sides[i % 2];
    for (double at = 0; at < length; at += STEP) {
      const double end = std::min(at + DASH, length);
      canvas.segment(from.lerp(to, at / length), from.lerp(to, end / length), LOT_LINE, 2.5);
    }
  }
  for (int i = 0; i < 4; ++i) {
    canvas.segment(outline[i], tops[i], STAKE, 3);
    canvas.polygon(std::array{tops[i], tops[i] + Vec2{12, 3}, tops[i] + Vec2{0, 7}}, FLAG);
  }
}

void BuildingView::draw_box(Canvas& canvas, double height, float opacity) const {
  constexpr double INSET = 0.18;
  const auto wall = [&](Vec2 left, Vec2 right, double from, double to, const Color& color) {
    const Vec2 low{0, -from * IsoV2Math::LEVEL_HEIGHT}, high{0, -to * IsoV2Math::LEVEL_HEIGHT};
    canvas.polygon(std::array{left + high, right + high, right + low, left + low},
                   color.with_opacity(opacity));
  };
  const auto [north, east, south, west] = corners(INSET);
  const double band = std::min(0.35, height * 0.25);
  wall(west, south, 0, height, {0.66f, 0.64f, 0.6f});
  wall(south, east, 0, height, {0.46f, 0.45f, 0.43f});
  wall(west, south, height - band, height, {0.72f, 0.1f, 0.08f});
  wall(south, east, height - band, height, {0.5f, 0.07f, 0.06f});
  const Corners roof = corners(INSET, height);
  canvas.polygon(roof, Color{0.3f, 0.32f, 0.34f, opacity});
  canvas.stroke(std::array{roof[3], roof[2], roof[1]}, {0.9f, 0.88f, 0.82f, 0.6f * opacity}, 1.5);
}

}  // namespace kelbrin
