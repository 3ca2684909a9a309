// Driving on the grid, sliding along walls, and tanks that push each other.
#include <algorithm>

#include "duel/duel_sim.h"

namespace kelbrin {

namespace {

constexpr double REVERSE_CONE = 2.0,
                 FORWARD_CONE = 1.6;  // when the stick makes a tank reverse, and how long
constexpr double SWEEP = 0.5;         // cells between two looks for the foe
constexpr double LEAST_AIM = 0.3;

// How far a tank may push in this pass. The budget refills at 1.25 times its rate.
double spend_push(const DuelSim& sim, DuelTankState& tank, double share, double wanted, double dt) {
  // An unset budget counts as full. Each call refills by dt and takes off what it hands out, so it
  // may run only once per tank and pass.
  const double rate = sim.speed_of(tank) * share, cap = rate * DuelContact::PUSH_CAP;
  const double budget =
      std::min(tank.push_left.value_or(cap) + rate * dt * DuelContact::PUSH_SLACK, cap);
  const double took = std::min(wanted, budget);
  tank.push_left = budget - took;
  return took;
}

}  // namespace

double DuelSim::speed_of(const DuelTankState& tank) const {
  double factor = 1;
  for (size_t i = 0; i < tank.effects.size(); ++i) {
    const RunningEffect& effect = tank.effects[i];
    if (effect.left > 0) factor *= tables_->effects[i].levels[effect.level].speed;
  }
  return tables_->speed(tank.kind, tank.star, factor);
}

bool DuelSim::fits_tank(const DuelTankState& tank, Vec2 at, double heading) const {
  const DuelTank& kind = kind_of(tank);
  // Asked most often about a pose that fits, so the place where it stands is looked at last.
  if (grid_.fits(at, heading, kind)) return true;
  // A tank whose present pose does not fit may move to any place where a circle of radius bound /
  // 2 fits; without this it could not get out again.
  return !grid_.fits(tank.pos, tank.heading, kind) && grid_.fits(at, kind.bound / 2);
}

bool DuelSim::roll(DuelTankState& tank, Vec2 step) const {
  const double least = 0.2 * step.length();
  const auto go = [&](Vec2 by) {
    if (by.length() < least || !fits_tank(tank, tank.pos + by, tank.heading)) return false;
    tank.pos += by;
    return true;
  };
  if (go(step) || go({step.x, 0}) || go({0, step.y})) return true;
  // The shares are about the cosines of the angles (cos 0.5 = 0.88, cos 1.0 = 0.54), so a
  // deflected tank keeps just the part of the step that points that way.
  for (const auto& [angle, share] : {std::pair{0.5, 0.88}, std::pair{1.0, 0.54}}) {
    if (go(step.rotated(angle) * share) || go(step.rotated(-angle) * share)) return true;
  }
  return false;
}

// Tries the whole turn in place, then with the hull nudged by shift backward, forward and to both
// sides, and only then half the turn in the same way. Gives back the turn really made, 0 when
// nothing fits.
double DuelSim::spin(DuelTankState& tank, double turn, double shift) const {
  if (turn == 0) return 0;
  const Vec2 f = Vec2::from_angle(tank.heading) * shift;
  for (const double part : {1.0, 0.5}) {
    const double heading = positive_angle(tank.heading + part * turn);
    for (const Vec2 nudge : {Vec2{}, -f, f, Vec2(f.y, -f.x), Vec2(-f.y, f.x)}) {
      if (!fits_tank(tank, tank.pos + nudge, heading)) continue;
      tank.pos += nudge;
      tank.heading = heading;
      return part * turn;
    }
  }
  return 0;
}

void DuelSim::drive(DuelTankState& tank, const DuelBody& foe, const DuelInput& input,
                    double dt) const {
  const auto turn_hull = [&](double wanted) {
    const double made = spin(tank, wanted, speed_of(tank) * dt);
    // The turret rides on the hull, so it gets the turn really made; a hull held by a wall must
    // not swing it.
    tank.turret = positive_angle(tank.turret + made);
    return made;
  };
  const auto roll_on = [&](double speed) {
    const Vec2 step = Vec2::from_angle(tank.heading) * (speed * dt);
    if (step != Vec2{}) roll(tank, DuelContact::braked(*tables_, tank.body(), foe, step));
  };
  if (input.turn != 0 || input.ahead != 0) {
    turn_hull(input.turn * turn_rate(tank) * dt);
    tank.back = input.ahead < 0;
    roll_on(speed_of(tank) * input.ahead * (tank.back ? tables_->move.reverse : 1));
  } else if (input.move.length() > tables_->move.dead) {
    double off = angle_difference(tank.heading, input.move.angle());
    tank.back = std::abs(off) > (tank.back ? FORWARD_CONE : REVERSE_CONE);
    // In reverse the tail is steered toward the stick: 2.5 rad off becomes about -0.64 once half a
    // turn is added and wrapped.
    if (tank.back) off = angle_difference(0, off + PI);
    const double most = turn_rate(tank) * dt;
    const double made = turn_hull(std::clamp(off, -most, most));
    // The angle still left after this turn slows the tank; from a quarter turn on it stands and
    // only turns.
    const double speed = speed_of(tank) * input.move.length() * std::max(0.0, std::cos(off - made));
    roll_on(tank.back ? -speed * tables_->move.reverse : speed);
  }
  if (input.aim.length() > LEAST_AIM) {
    const double most = turret_rate(tank) * dt;
    const double off = angle_difference(tank.turret, input.aim.angle());
    tank.turret = positive_angle(tank.turret + std::clamp(off, -most, most));
  }
}

void DuelSim::part_tanks(double dt) {
  DuelTankState &a = tanks[0], &b = tanks[1];
  const bool alive = a.hp > 0 && b.hp > 0;
  if (const auto contact =
          alive ? DuelContact::touch(*tables_, a.body(), b.body()) : DuelContact::Touch{}) {
    const Vec2 n = contact.normal;
    const double weight_a = DuelContact::share(*tables_, a.kind, b.kind), weight_b = 1 - weight_a;
    // How far each moved into the other since the last pass.
    const double go_a = std::max((a.pos - a.was.value_or(a.pos)).dot(n), 0.0);
    const double go_b = std::max((b.was.value_or(b.pos) - b.pos).dot(n), 0.0);
    double back_a = contact.depth * weight_b, back_b = contact.depth * weight_a;
    if (go_a + go_b >= DuelContact::STILL) {
      // The depth is split by who moved: with depth 0.1, go_a 0.03 and go_b 0.01, a pushes b by
      // 0.075 and b pushes a by 0.025. What a budget does not cover falls back on the pusher, so
      // back_a + back_b stays equal to the depth.
      const double pushed_b = contact.depth * go_a / (go_a + go_b),
                   pushed_a = contact.depth - pushed_b;
      const double fair_b = spend_push(*this, a, weight_a, pushed_b, dt);
      const double fair_a = spend_push(*this, b, weight_b, pushed_a, dt);
      back_a = fair_a + (pushed_b - fair_b);
      back_b = fair_b + (pushed_a - fair_a);
    }
    // What a wall keeps one from giving way, the other takes.
    double rest = back_b - shove(b, n * back_b).dot(n);
    rest += back_a;
    rest += shove(a, n * -rest).dot(n);
    if (rest > 0) shove(b, n * rest);
  }
  // Taken after the shoving, and without contact too, so that being pushed does not count as
  // driving in the next pass.
  for (DuelTankState& tank : tanks) tank.was = tank.pos;
}

Vec2 DuelSim::shove(DuelTankState& tank, Vec2 by) const {
  if (by.length() < DuelContact::STILL) return {};
  const Vec2 before = tank.pos;
  roll(tank, by);
  const Vec2 moved = tank.pos - before;
  tank.shoved += moved;
  return moved;
}

Vec2 DuelSim::stop_at_foe(const DuelTankState& tank, const DuelBody& foe, Vec2 at) const {
  Vec2 way = at - tank.pos;
  if (!foe.alive) return at;
  const auto touch = [&](Vec2 by) { return DuelContact::touch(*tables_, tank.body(), foe, by); };
  const DuelContact::Touch start = touch({});
  if (!start && way.length() <= SWEEP) return at;

  // Hulls that touch may press on a little, but all messages between two steps share that little: a
  // flood of them must not carry a tank through its foe.
  double deepest = 0;
  if (start) {
    const double pressed =
        std::max((tank.pos - tank.was.value_or(tank.pos)).dot(start.normal), 0.0);
    // With 0.3 already pressed since the last pass, 0.2 is left: a way that goes 0.6 into the foe
    // is cut to 0.2, while movement sideways or away stays whole.
    const double left = std::max(SWEEP - pressed, 0.0);
    way -= start.normal * std::max(way.dot(start.normal) - left, 0.0);
    deepest = start.depth + left;
  }
  const int steps = std::max(1, static_cast<int>(std::ceil(way.length() / SWEEP)));
  bool clear = !start;
  for (int i = 1; i <= steps; ++i) {
    const DuelContact::Touch contact = touch(way * i / steps);
    // Coming from free ground, the first look that touches ends the way, so the hulls may overlap
    // a little there.
    if (clear && contact && i < steps) return tank.pos + way * i / steps;
    // Still overlapping since the start: the tank may go on until it is deeper than allowed, then
    // the look before counts. The 1e-9 absorbs rounding.
    if (!clear && contact.depth > deepest + 1e-9) return tank.pos + way * (i - 1) / steps;
    clear = clear || !contact;
  }
  return tank.pos + way;
}

}  // namespace kelbrin
