// The fight as a whole: its beginning, the order of things in a step, and what shooters saw.
#include "duel/duel_sim.h"

#include <algorithm>

#include "core/digest.h"
#include "duel/duel_table.h"

namespace kelbrin {

namespace {

constexpr double TRAIL = 1.2;      // seconds of positions kept
constexpr double VEL_SPAN = 0.15;  // seconds over which velocity is measured

}  // namespace

DuelInput DuelInput::stick(Vec2 move, Vec2 aim, bool fire) {
  const double length = move.length();
  return {.move = length > 1 ? move / length : move, .aim = aim, .fire = fire};
}

DuelInput DuelInput::keys(double turn, double ahead, Vec2 aim, bool fire) {
  return {.turn = std::clamp(turn, -1.0, 1.0),
          .ahead = std::clamp(ahead, -1.0, 1.0),
          .aim = aim,
          .fire = fire};
}

DuelSim::DuelSim(std::shared_ptr<const DuelMap> map, std::shared_ptr<const DuelTables> tables,
                 const std::array<std::string, 2>& kinds, uint64_t seed)
    : burn(map->size, map->size),
      map_(std::move(map)),
      tables_(std::move(tables)),
      grid_(*map_->grid),
      random_(seed ? seed : random_seed()),
      item_clock_(tables_->item_rules.first) {
  for (const PlacedObject& row : map_->placed) {
    const double hp = DuelTable::hp(row.id);
    buildings.push_back({.full = hp, .hp = hp});
  }
  mask_ground(grid_.area());
  for (int side = 0; side < 2; ++side) {
    DuelTankState& tank = tanks[side];
    tank.kind = tables_->tank_index(kinds[side]);
    tank.pos = map_->spawn[side];
    tank.heading = tank.turret = tank.charge_dir = (map_->center() - tank.pos).angle();
    tank.hp = max_hp(tank);
    tank.effects.resize(tables_->effects.size());
  }
}

void DuelSim::step(double dt, const std::array<DuelInput, 2>& inputs) {
  events.clear();
  if (winner >= 0) return;
  remember(dt);
  if (frozen()) {
    for (int side = 0; side < 2; ++side)
      drive(tanks[side], tanks[1 - side].body(), {.aim = inputs[side].aim}, dt);
    if (start_in > 0) start_in = count_down(start_in, dt);
    return;
  }
  for (int side = 0; side < 2; ++side) {
    if (tanks[side].hp > 0) step_tank(side, inputs[side], dt);
  }
  part_tanks(dt);
  if (winner < 0) time += dt;
  fly_shells(dt);
  fly_beams(dt);
  fly_puffs(dt);
  step_zones(dt);
  step_fires(dt);
  step_items(dt);
  if (winner >= 0) stop_fight();
}

void DuelSim::retune(std::shared_ptr<const DuelTables> tables) {
  const std::shared_ptr<const DuelTables> before = std::exchange(tables_, std::move(tables));
  for (DuelTankState& tank : tanks) {
    const double share = double(tank.hp) / before->hp(tank.kind, tank.star);
    if (tank.hp > 0) tank.hp = std::max(1, static_cast<int>(to_nearest(share * max_hp(tank))));
  }
}

void DuelSim::step_tank(int side, const DuelInput& input, double dt) {
  DuelTankState& tank = tanks[side];
  drive(tank, tanks[1 - side].body(), input, dt);
  tick_reload(tank, dt);
  tick_effects(side, dt);
  if (tank.charge > 0) {
    tank.charge = count_down(tank.charge, dt);
    if (tank.charge == 0) release_beam(side);
  }
  if (tank.burn > 0) step_flame(side, dt);
  step_volley(side, dt);
  if (input.fire && can_fire(tank) && winner < 0) fire(side);
}

double DuelSim::count_down(double seconds, double dt) {
  const double left = seconds - dt;
  return left < 1e-6 ? 0 : left;
}

void DuelSim::raise(DuelEventName kind, Vec2 at, int side, int star) {
  events.push_back({.kind = kind, .at = at, .side = side, .star = star});
}

// Clears away all that flies or burns; items, effects and hit points stay.
void DuelSim::stop_fight() {
  shells.clear();
  beams.clear();
  puffs.clear();
  burn.clear();
  burning.clear();
  for (DuelTankState& tank : tanks) {
    tank.burn = tank.charge = tank.jet_hold = 0;
    tank.burn_hit = false;
    tank.volley = 0;
  }
}

// ── What shooters saw ───────────────────────────────────────────────────────────────────────────

void DuelSim::remember(double dt) {
  trail_.push_back({trail_clock_, {tanks[0].pos, tanks[1].pos}});
  trail_clock_ += dt;
  size_t old = 0;
  while (trail_.size() - old > 2 && trail_clock_ - trail_[old].clock > TRAIL) ++old;
  trail_.erase(trail_.begin(), trail_.begin() + static_cast<ptrdiff_t>(old));
}

Vec2 DuelSim::seen_pos(int side, double back) const {
  const Vec2 now = tanks[side].pos;
  if (back <= 0 || trail_.empty()) return now;
  const double when = trail_clock_ - back;
  Vec2 later = now;
  double later_clock = trail_clock_;
  for (auto entry = trail_.rbegin(); entry != trail_.rend(); ++entry) {
    if (entry->clock <= when) {
      return entry->pos[side].lerp(
          later, (when - entry->clock) / std::max(later_clock - entry->clock, 0.0001));
    }
    later = entry->pos[side];
    later_clock = entry->clock;
  }
  return later;
}

Vec2 DuelSim::velocity(int side) const {
  if (trail_.empty()) return {};
  const double span = std::min(VEL_SPAN, trail_clock_ - trail_.front().clock);
  return span > 0 ? (tanks[side].pos - seen_pos(side, span)) / span : Vec2{};
}

double DuelSim::lag_of(int side) const {
  return tables_->lag.on ? std::clamp(lag[side], 0.0, tables_->lag.max) : 0;
}

DuelBody DuelSim::seen_foe(int foe, double lag) const {
  DuelBody body = tanks[foe].body();
  body.pos = seen_pos(foe, lag);
  return body;
}

double DuelSim::hull_gap(Vec2 point, const DuelBody& body) const {
  const Vec2 half = tables_->tanks[body.kind].half(), away = point - body.pos,
             x = Vec2::from_angle(body.heading);
  const double along = std::abs(away.dot(x)) - half.x, across = std::abs(x.cross(away)) - half.y;
  return Vec2(std::max(along, 0.0), std::max(across, 0.0)).length();
}

double DuelSim::hull_segment_gap(Vec2 a, Vec2 b, const DuelBody& body) const {
  return TurnedRect{body.pos, tables_->tanks[body.kind].half(), body.heading}.segment_distance(a,
                                                                                               b);
}

}  // namespace kelbrin
