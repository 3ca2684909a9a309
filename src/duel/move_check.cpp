/*
 * Cuts a reported pose down to what the tank's motion budget and the walls allow, then writes the
 * result into the simulation. accept_pose tops up the budget and hands it to a short-lived Move,
 * which trims the target by budget, then by foe, then by walls. Only after that is the hull fitted
 * and its motion charged. The turret comes last because it depends on the turn that the hull was
 * granted.
 */
#include "duel/move_check.h"

#include <algorithm>

#include "core/grid_search.h"

namespace kelbrin {

namespace {

constexpr double SWEEP = 0.5;  // longer ways are looked at piece by piece
constexpr double SWEEP_STEP = 0.25;

MoveBudget full_budget(const DuelSim& sim, const DuelTankState& tank) {
  return {sim.speed_of(tank) * MoveBudget::CAP, sim.turn_rate(tank) * MoveBudget::CAP,
          sim.turret_rate(tank) * MoveBudget::CAP};
}

// The share is of the full store: a gap of 0.3 s gives 0.3 * 1.25 / 1.5 = 0.25 of it. A negative
// gap adds nothing, and 1.2 s or more fills it up. If a rate has dropped, the min also cuts the
// store to the new cap.
void refill(MoveBudget& budget, const MoveBudget& full, double gap) {
  const double share = std::clamp(gap, 0.0, MoveBudget::CAP) * MoveBudget::SLACK / MoveBudget::CAP;
  budget.move = std::min(budget.move + full.move * share, full.move);
  budget.turn = std::min(budget.turn + full.turn * share, full.turn);
  budget.tower = std::min(budget.tower + full.tower * share, full.tower);
}

// Length of the shortest way around walls over cells where the tank fits, if one is short enough.
std::optional<double> way_around(const DuelSim& sim, const DuelTankState& tank, Vec2 target,
                                 double longest) {
  const Cell from = Cell::of(tank.pos), to = Cell::of(target);
  const CellRect region = CellRect{from.x, from.y, 1, 1}
                              .grown(static_cast<int>(std::ceil(longest)))
                              .clipped(sim.grid().area());
  const double radius = sim.kind_of(tank).bound / 2;
  GridSearch search(region);
  region.each([&](Cell cell) {
    // Both end cells count as open even where the circle does not fit; otherwise a tank close to a
    // wall would find no way.
    search.set_open(cell, cell == from || cell == to || sim.grid().fits(cell.centre(), radius));
  });
  const std::vector<Cell> path = search.path(from, to);
  if (path.empty()) return {};
  double length = 0;
  for (size_t i = 1; i < path.size(); ++i)
    length += path[i].centre().distance(path[i - 1].centre());
  return length <= longest ? std::optional(length) : std::nullopt;
}

class Move {
 public:
  Move(DuelSim& sim, int side, MoveBudget& budget)
      : sim_(sim), tank_(sim.tanks[side]), foe_(sim.tanks[1 - side].body()), budget_(budget) {}

  std::string run(const WantedPose& wanted) {
    Vec2 target = within_speed(wanted.pos.value_or(tank_.pos));
    target = sim_.stop_at_foe(tank_, foe_, target);
    target = not_through_walls(target);
    double spin = wanted.heading ? std::clamp(angle_difference(tank_.heading, *wanted.heading),
                                              -budget_.turn, budget_.turn)
                                 : 0;
    if (target != tank_.pos || spin != 0) {
      fit(target, spin);
      // A way around walls costs its whole length, not the straight distance. The max keeps
      // rounding from leaving a negative budget.
      budget_.move = std::max(0.0, budget_.move - std::max(detour_, tank_.pos.distance(target)));
      budget_.turn -= std::abs(spin);
      tank_.pos = target;
      tank_.heading = positive_angle(tank_.heading + spin);
    }
    if (wanted.turret) {
      // The turret rides on the hull.
      const double own = std::clamp(angle_difference(tank_.turret + spin, *wanted.turret),
                                    -budget_.tower, budget_.tower);
      budget_.tower -= std::abs(own);
      tank_.turret = positive_angle(tank_.turret + spin + own);
    }
    // A stop at the foe sets neither flag, so alone it answers with an empty string.
    return too_fast_ ? (blocked_ ? "speed+wall" : "speed") : blocked_ ? "wall" : "";
  }

 private:
  Vec2 within_speed(Vec2 target) {
    const Vec2 way = target - tank_.pos;
    if (way.length() <= budget_.move) return target;
    too_fast_ = true;
    return tank_.pos + way.normalized() * budget_.move;
  }

  // A long way must be free, or lead around what is in the way.
  Vec2 not_through_walls(Vec2 target) {
    const Vec2 way = target - tank_.pos;
    if (way.length() <= SWEEP) return target;
    const double radius = sim_.kind_of(tank_).bound / 2;
    // A way of 1.1 cells gets 5 steps of 0.22. The end point is left to fit.
    const int steps = static_cast<int>(std::ceil(way.length() / SWEEP_STEP));
    for (int i = 1; i < steps; ++i) {
      if (sim_.grid().fits(tank_.pos + way * i / steps, radius)) continue;
      if (const auto around = way_around(sim_, tank_, target, budget_.move)) {
        detour_ = *around;
        return target;
      }
      blocked_ = true;
      // Back to the last free point; for i = 1 that is the start.
      return tank_.pos + way * (i - 1) / steps;
    }
    return target;
  }

  // Slides the pose along walls until the hull fits.
  void fit(Vec2& target, double& spin) {
    const double heading = positive_angle(tank_.heading + spin);
    if (sim_.fits_tank(tank_, target, heading)) return;
    blocked_ = true;
    // When the new heading does not fit even on the spot, the hull moves with its old heading
    // first and turns afterwards, as far as the new place allows. Otherwise it keeps the whole
    // turn and only the way is shortened.
    const bool late = !sim_.fits_tank(tank_, tank_.pos, heading);
    const double sliding = late ? tank_.heading : heading;
    if (!sim_.fits_tank(tank_, target, sliding)) target = slide(target, sliding);
    if (!late) return;
    double fits = 0, fails = 1;
    // Eight halvings find the turn to 1/256 of the spin; if no tried part fits, the spin becomes
    // 0.
    for (int i = 0; i < 8; ++i) {
      const double middle = (fits + fails) / 2;
      (sim_.fits_tank(tank_, target, positive_angle(tank_.heading + spin * middle)) ? fits
                                                                                    : fails) =
          middle;
    }
    spin *= fits;
  }

  // Halves the straight way down to 1/4096 of its length, then tries moving along one axis only.
  // From (2, 2) to (5, 3) the corner (5, 2) is 1 cell short and wins if the straight way ended
  // farther off. A corner is never farther from the start than the target, so the budget still
  // holds.
  Vec2 slide(Vec2 target, double heading) const {
    const Vec2 from = tank_.pos;
    double fits = 0, fails = 1;
    for (int i = 0; i < 12; ++i) {
      const double middle = (fits + fails) / 2;
      (sim_.fits_tank(tank_, from.lerp(target, middle), heading) ? fits : fails) = middle;
    }
    Vec2 best = from.lerp(target, fits);
    for (const Vec2 corner : {Vec2(target.x, from.y), Vec2(from.x, target.y)}) {
      if (corner.distance(target) < best.distance(target) && sim_.fits_tank(tank_, corner, heading))
        best = corner;
    }
    return best;
  }

  DuelSim& sim_;
  DuelTankState& tank_;
  DuelBody foe_;
  MoveBudget& budget_;
  double detour_ = 0;  // length of a way around walls
  bool too_fast_ = false, blocked_ = false;
};

}  // namespace

std::string accept_pose(DuelSim& sim, int side, const WantedPose& wanted, double gap,
                        std::optional<MoveBudget>& budget) {
  const DuelTankState& tank = sim.tanks[side];
  if (tank.hp <= 0) return {};
  const MoveBudget full = full_budget(sim, tank);
  // The first report starts with a full store; later ones go on with what the caller kept.
  if (!budget) budget = full;
  refill(*budget, full, gap);
  return Move(sim, side, *budget).run(wanted);
}

}  // namespace kelbrin
