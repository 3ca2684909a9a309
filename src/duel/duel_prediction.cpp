#include "duel/duel_prediction.h"

namespace kelbrin {

namespace {

double snap_angle(double angle) {
  return std::floor(angle * 10000 + 0.5) / 10000;
}

double turned(double from, double to, double share) {
  return positive_angle(from + angle_difference(from, to) * share);
}

}  // namespace

SentPose SentPose::towards(const SentPose& to, double share) const {
  return {pos.lerp(to.pos, share), turned(heading, to.heading, share),
          turned(turret, to.turret, share)};
}

DuelPrediction::Input DuelPrediction::send(const DuelSim& sim, bool fire) {
  tank.pos = sim.quantize(tank.pos, tank);
  const SentPose pose{{snap_milli(tank.pos.x), snap_milli(tank.pos.y)},
                      snap_angle(tank.heading),
                      snap_angle(tank.turret)};
  const int64_t n = next_++;
  sent_[n] = pose;
  sent_.erase(n - MOST_SENT);
  if (fire) {
    fired_ = n;
    sim.spend_shot(tank);
  }
  return {n, pose};
}

DuelPrediction::Change DuelPrediction::take(const DuelSim& sim, const DuelSnapshot& state, int side,
                                            Source source) {
  const DuelSnapshot::Tank& row = state.tanks[side];
  Change change;
  int64_t known = fired_;
  if (source == Source::HOST) {
    change.shove = take_shove(state.shoved[side]);
    const Vec2 before = tank.pos;
    if (state.ack) {
      known = (*state.ack)[side];
      reconcile(sim, known, row.pos, row.heading, row.turret);
    } else {
      snap(row);
    }
    change.jump = tank.pos.distance(before);
  }
  // Until the host has seen the last shot, its reload is that of the shot before.
  sim.take_reload(tank, row.reload, row.loads, known, fired_);

  change.more_stars = row.star > tank.star;
  for (size_t i = 0; i < std::min(tank.effects.size(), row.effects.size()); ++i) {
    if (row.effects[i].left > tank.effects[i].left + 1)
      change.started.push_back(static_cast<int>(i));
  }
  row.apply_condition(tank);
  return change;
}

void DuelPrediction::snap(const DuelSnapshot::Tank& host) {
  if (tank.pos.distance(host.pos) > SNAP) tank.pos = host.pos;
  if (std::abs(angle_difference(tank.heading, host.heading)) > SNAP_ANGLE)
    tank.heading = host.heading;
  if (std::abs(angle_difference(tank.turret, host.turret)) > SNAP_ANGLE) tank.turret = host.turret;
}

bool DuelPrediction::reconcile(const DuelSim& sim, int64_t n, Vec2 pos, double heading,
                               double turret) {
  const auto sent = sent_.find(n);
  if (sent == sent_.end() || n <= fixed_) return false;
  const Vec2 off = pos - sent->second.pos;
  const double hull_off = angle_difference(sent->second.heading, heading);
  const double turret_off = angle_difference(sent->second.turret, turret);
  if (off.length() <= FIX && std::abs(hull_off) <= FIX && std::abs(turret_off) <= FIX) return false;

  const DuelTank& kind = sim.kind_of(tank);
  Vec2 at = tank.pos + off;
  double facing = positive_angle(tank.heading + hull_off);
  if (!sim.grid().fits(at, facing, kind)) {
    facing = positive_angle(heading);
    tank.heading = facing;
    at = sim.grid().fits(pos, facing, kind) ? pos : sim.quantize(pos, tank);
  }
  tank.pos = at;
  tank.heading = facing;
  tank.turret = positive_angle(tank.turret + turret_off);
  for (auto entry = sent; entry != sent_.end(); ++entry) {
    SentPose& pose = entry->second;
    pose = {pose.pos + off, positive_angle(pose.heading + hull_off),
            positive_angle(pose.turret + turret_off)};
  }
  // Nothing sent before now can tell about this correction.
  fixed_ = std::max(n, sent_.rbegin()->first);
  return true;
}

Vec2 DuelPrediction::take_shove(Vec2 total) {
  const Vec2 by = total - shove_seen_.value_or(total);
  shove_seen_ = total;
  if (by == Vec2{}) return {};
  tank.pos += by;
  for (auto& [n, pose] : sent_) pose.pos += by;
  return by;
}

}  // namespace kelbrin
