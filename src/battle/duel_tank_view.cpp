#include "battle/duel_tank_view.h"

#include <algorithm>
#include <cmath>

#include "battle/duel_tune.h"
#include "core/projection.h"
#include "draw/canvas.h"
#include "duel/world3d_map.h"
#include "kit/module_art.h"

namespace kelbrin {

namespace {

constexpr int PIXELS = 512;  // twice the size it is drawn at, for sharp screens
constexpr double PX_PER_CELL = 32 * std::numbers::sqrt2;  // along the grid, seen from above
constexpr double FIT = 0.88;         // a little smaller than the field, so that guns stay inside
constexpr double POSE_STEP = 0.005;  // radians; less is not worth a new picture

// From the south corner of a cell, half as high as far: the slope of the field's own projection.
ModelCamera field_camera() {
  const double across = std::cos(PI / 6) * std::numbers::sqrt2 / 2;
  return {.from = Vec3{across, 0.5, across} * 20,
          .height = DuelTankPicture::SIZE / (PX_PER_CELL * FIT)};
}
constexpr ModelLight SUN{.direction = {4, -9, -2},
                         .energy = 1.25,
                         .ambient = {0.523f, 0.571f, 0.693f},
                         .ambient_energy = 0.7};

ModelRef model_of(std::string_view tank) {
  const TankKind* kind = Tanks::find(tank);
  return kind ? ModuleArt::model(Modules::file(Modules::find("tanks", tank), kind->model))
              : nullptr;
}

}  // namespace

DuelTankPicture::DuelTankPicture(ModelRef model) : view_(PIXELS, PIXELS, field_camera(), SUN) {
  view_.model = std::move(model);
  view_.matte = true;
}

bool DuelTankPicture::pose(double heading, double turret) {
  // Models turn the other way round: their z is the map's y.
  const double body = -heading, tower = heading - turret - DuelTune::now().turret_fix;
  const auto near = [](double a, double b) { return std::abs(angle_difference(a, b)) < POSE_STEP; };
  if (drawn_ && near(body, view_.turn) && near(tower, view_.turret_turn)) return false;
  view_.turn = body;
  view_.turret_turn = tower;
  view_.draw();
  return drawn_ = true;
}

DuelTankView::DuelTankView(const DuelMap& map, std::string_view tank, double hull_length, bool mine)
    : map_(map),
      mine_(mine),
      ring_(std::max(34.0, hull_length / 2 * PX_PER_CELL + 8)),
      picture_(model_of(tank)),
      material_(Material::load("duel/duel_tank")) {
  if (material_) material_->set("recolor", mine ? 1.0f : 0.0f);
  picture_.lost().connect(*this, [this] { picture_.forget(); });
  frame_steps(true);
}

void DuelTankView::place(Vec2 at, double heading, double turret) {
  at_ = at;
  heading_ = heading;
  turret_ = turret;
  // Its height on the screen is its depth among the buildings; the drawing makes up for it.
  position({IsoV2Math::project(at).x, World3dMap::sort_y(at)});
  redraw();
}

Vec2 DuelTankView::foot() const {
  return IsoV2Math::project(at_, map_.height_at(at_)) - position();
}

void DuelTankView::on_frame(double seconds) {
  constexpr double SETTLE = 14;  // share of a jolt, a second
  clock_ += seconds;
  flash_ = std::max(0.0, flash_ - seconds);
  jolt_ = jolt_ * std::max(0.0, 1 - SETTLE * seconds);
  show_effects(seconds);
  redraw();
}

void DuelTankView::show_effects(double seconds) {
  constexpr double JUMP = 2000, MOVING = 25;  // px a second
  constexpr Vec2 ROOF{0, -44};
  const Vec2 here = IsoV2Math::project(at_);
  if (seconds > 0) {
    const Vec2 step = (here - last_.value_or(here)) / seconds;
    speed_ = speed_.lerp(step.length() > JUMP ? Vec2{} : step, std::min(1.0, 10 * seconds));
    last_ = here;
  }
  std::map<std::string, int, std::less<>> wanted;  // with their levels
  for (const DuelEffects::Active& effect : effects) {
    const std::string& fx = DuelEffects::look(effect.id).fx;
    if (hp > 0 && !fx.empty()) wanted.try_emplace(fx, effect.level);
  }
  std::erase_if(shown_, [&](const auto& entry) {
    if (wanted.contains(entry.first)) return false;
    if (entry.second) entry.second->free();
    return true;
  });
  const Vec2 ground = foot();
  const Vec2 back = speed_.length() > MOVING ? -speed_.normalized() : Vec2{};
  for (const auto& [fx, level] : wanted) {
    const auto [entry, fresh] = shown_.try_emplace(fx, nullptr);
    if (fresh) {
      if (auto made = DuelTankEffect::make(fx)) {
        made->behind_parent(!made->is_above());
        entry->second = add(std::move(made));
      }
    }
    DuelTankEffect* effect = entry->second;
    if (!effect) continue;
    effect->position(effect->is_above() ? ground + ROOF : ground);
    effect->steer(back);
    effect->level(level);
  }
}

Color DuelTankView::paint() const {
  if (hp <= 0) return {0.35f, 0.33f, 0.3f};
  if (flash_ > 0) return {2.2f, 2.2f, 2.2f};
  return DuelEffects::tint(effects, clock_);
}

void DuelTankView::on_draw(Canvas& canvas) {
  const Vec2 ground = foot();
  if (!mine_) {
    canvas.set_transform(Transform::move(ground) * Transform::scale({1, 0.5}));
    canvas.ring({}, ring_, FOE, 4);
    canvas.reset_transform();
  }
  picture_.pose(heading_, turret_);
  canvas.set_material(material_);
  canvas.picture(picture_.texture(),
                 Rect::around(ground + jolt_, {DuelTankPicture::SIZE, DuelTankPicture::SIZE}),
                 paint());
}

}  // namespace kelbrin
