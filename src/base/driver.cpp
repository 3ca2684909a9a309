#include "base/driver.h"

#include <algorithm>

namespace kelbrin {

IsoV2Driver::IsoV2Driver(std::shared_ptr<IsoV2Traffic> traffic, const Gait& gait, int rank, Vec2 at,
                         double heading)
    : traffic_(std::move(traffic)),
      gait_(gait),
      rank_(rank),
      position_(at),
      heading_(positive_angle(heading)) {
  traffic_->join(*this);
}

void IsoV2Driver::put(Vec2 place, std::optional<double> heading) {
  follow({});
  position_ = place;
  if (heading) heading_ = positive_angle(*heading);
}

void IsoV2Driver::follow(std::vector<Vec2> path) {
  path_ = std::move(path);
  resume_.reset();
  waited_ = 0;
}

bool IsoV2Driver::drive_to(Vec2 goal, bool near) {
  resume_.reset();
  const IsoV2Nav& nav = ways();
  std::vector<Vec2> path = nav.route(position_, goal);
  if (path.empty() && near) path = nav.route(position_, goal, true);
  if (path.empty()) return false;
  follow(std::move(path));
  return true;
}

bool IsoV2Driver::step(double seconds) {
  using Do = IsoV2Traffic::Advice::Do;
  if (!moving() && resume_) drive_to(*resume_, true);
  if (!moving()) return false;
  // Who has stood for long squeezes past the others, and needs ever less room for it.
  constexpr double PATIENCE = 5, SQUEEZE = 25;  // seconds
  const double room = 1 - clamp01((held_up_ - PATIENCE) / SQUEEZE);
  IsoV2Traffic::Advice advice =
      traffic_->step(*this, position_, path_.front(), path_.back(), waited_, room);
  waited_ = advice.what == Do::WAIT ? waited_ + seconds : 0;
  // It calms down as fast as it got angry.
  held_up_ = std::max(held_up_ + (advice.what == Do::GO ? -4 : 1) * seconds, 0.0);
  if (advice.what == Do::GO) advance(seconds);
  if (advice.what == Do::ASIDE && !resume_) resume_ = path_.back();
  if (advice.what == Do::ARRIVE) resume_.reset();
  if (advice.what == Do::DETOUR || advice.what == Do::ASIDE || advice.what == Do::ARRIVE) {
    path_ = std::move(advice.path);
  }
  return moving() || resume_.has_value();
}

void IsoV2Driver::advance(double seconds) {
  if (!moving()) return;
  const Vec2 way = path_.front() - position_;
  if (way.length() <= gait_.arrive) {
    position_ = path_.front();
    path_.erase(path_.begin());
    return;
  }
  const double turn = angle_difference(heading_, way.angle()), most = gait_.turn_rate * seconds;
  heading_ = positive_angle(heading_ + std::clamp(turn, -most, most));
  if (std::abs(turn) >= gait_.cone) return;
  position_ += Vec2::from_angle(heading_) * std::min(gait_.speed * seconds, way.length());
}

}  // namespace kelbrin
