#include "base/tank_view.h"

#include "base/on_ground.h"
#include "core/projection.h"
#include "draw/canvas.h"
#include "engine/sprite.h"
#include "terrain/views/map_host.h"

namespace kelbrin {

namespace {

constexpr Gait GAIT{.speed = 2.4, .turn_rate = 2.6, .cone = 0.45, .arrive = 0.06};
constexpr int RANK = 100;  // trucks make room for it

// The ring on the ground where it is going.
class GoalRing : public Element {
 protected:
  void on_draw(Canvas& canvas) override {
    constexpr Color GOLD{0.95f, 0.85f, 0.35f, 0.9f};
    canvas.set_transform(Transform::scale({1, 0.5}));
    canvas.ring({}, 12, GOLD, 2.5);
  }
};

// The cells that it covers, while developers see those that are closed.
class Footprint : public Element {
 protected:
  void on_enter() override { join("iso_v2_redraw"); }
  void on_draw(Canvas& canvas) override {
    constexpr Color YELLOW{1, 0.85f, 0.1f, 0.9f};
    const MapHost* field = above<MapHost>();
    if (!field || !field->blocked_visible()) return;
    std::array<Vec2, 5> outline;
    for (size_t k = 0; k < outline.size(); ++k) {
      outline[k] = IsoV2Math::project(PlateauCases::CORNER_AT[k % 4] - Vec2{1, 1});
    }
    canvas.stroke(outline, YELLOW, 2);
  }
};

}  // namespace

IsoV2TankView::IsoV2TankView(std::shared_ptr<IsoV2Traffic> traffic, Vec2 start)
    : driver_(std::move(traffic), GAIT, RANK, start, PI / 2), art_(IsoV2VehicleArt::named(ASSET)) {
  goal_ = add<GoalRing>();
  footprint_ = add<Footprint>();
  body_ = add<Element>();
  shadow_ = body_->add<Sprite>();
  hull_ = body_->add<Sprite>();
  turret_ = body_->add<Sprite>();
  frame_steps(true);
  show();
}

void IsoV2TankView::put(Vec2 place, std::optional<double> heading) {
  driver_.put(place, heading);
  show();
}

bool IsoV2TankView::order(Vec2 target) {
  const IsoV2Nav& nav = driver_.ways();
  if (!nav.seat_open(IsoV2Nav::seat_at(target))) {
    const std::optional<Vec2> near = nav.nearest_open_point(target);
    if (!near) return false;
    target = *near;
  }
  return driver_.drive_to(target, true);
}

void IsoV2TankView::nav_changed() {
  const IsoV2Nav& nav = driver_.ways();
  if (!nav.fits(driver_.position())) {
    if (const auto free = nav.nearest_open_point(driver_.position())) driver_.follow({*free});
  } else if (driver_.moving() && !order(driver_.goal())) {
    driver_.follow({});
  }
}

void IsoV2TankView::on_frame(double seconds) {
  const bool moved = driver_.moving();
  driver_.step(seconds);
  if (moved || driver_.moving()) show();
}

void IsoV2TankView::show() {
  const IsoV2Terrain& terrain = *driver_.ways().terrain();
  follow_ground(terrain, *this, driver_.position());
  const GroundPose pose = pose_at(terrain, driver_.position());
  const Vec2 raised{0, -pose.height * IsoV2Math::LEVEL_HEIGHT};
  footprint_->position(raised);
  body_->position(raised)->rotation(pose.tilt);
  goal_->visible(driver_.moving());
  if (goal_->visible()) {
    const Vec2 goal = driver_.goal();
    goal_->position(IsoV2Math::project(goal, terrain.height_at(goal)) - position());
  }
  if (!art_ || !art_->is_ready()) return;
  const int step = art_->yaw_step(driver_.heading());
  art_->show(*shadow_, art_->frame(IsoV2VehicleArt::SHADOW, step));
  art_->show(*hull_, art_->frame(IsoV2VehicleArt::BODY, step));
  art_->show(*turret_, art_->frame(IsoV2VehicleArt::TURRET, step), art_->mount_offset(step));
}

}  // namespace kelbrin
