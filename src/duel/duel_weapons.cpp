// Reloading, firing, and everything that flies: shells, beams, flames.
#include <algorithm>

#include "duel/duel_sim.h"
#include "duel/duel_table.h"

namespace kelbrin {

namespace {

// Shell 0 goes this far to one side and shell 1 to the other, so the two fly 0.7 apart.
constexpr double DOUBLE_GAP = 0.35;  // sideways, of each shell of a double pattern
constexpr double FAN = 0.14;         // radians between fan shells
constexpr double JET_EVERY = 0.08;   // seconds between two puffs
// Longer than JET_EVERY, so the touch does not lapse between two puffs that follow each other.
constexpr double JET_HOLD = 0.2;     // how long a touch counts
// Step in cells of the fine search for the point where a beam touches a hull.
constexpr double BEAM_SCAN = 0.05;
constexpr double STRIDE = 0.25;  // longest way between two hit tests

// Splits a way into equal parts no longer than STRIDE, so that fast shots do not jump over thin
// obstacles. A way of 0.6 gives ceil(2.4) = 3 parts of 0.2. At least one part remains, as callers
// divide by the result.
int strides(double way) {
  return std::max(1, static_cast<int>(std::ceil(way / STRIDE)));
}

}  // namespace

// ── Reloading ───────────────────────────────────────────────────────────────────────────────────

double DuelSim::reload_of(const DuelTankState& tank) const {
  const DuelWeapon& weapon = weapon_of(tank);
  // The timer of a flame covers burning and reloading in one. With `burn` 2 and `reload` 5 it
  // starts at 7, and the flame is on until it has fallen to 5.
  return weapon.reload + weapon.burn;
}

// With several charges, `loads` holds the time left for each and `tank.reload` the smallest of
// them, so it stays 0 while another charge is ready.
void DuelSim::spend_shot(DuelTankState& tank) const {
  const int charges = weapon_of(tank).charges;
  tank.reload = reload_of(tank);
  if (charges == 1) return;
  const auto loads = std::span(tank.loads).first(charges);
  // A charge is ready at exactly 0. If none is, the first one is loaded anew.
  const auto ready = std::ranges::find(loads, 0.0);
  (ready == loads.end() ? loads.front() : *ready) = tank.reload;
  // Replaces the full time set above, which was needed as the value for the spent charge.
  tank.reload = std::ranges::min(loads);
}

// Time left over when one charge fills goes on to the next. Loads of 0.3 and 1.0 with a `dt` of
// 0.5 become 0 and 0.8. Three charges spent together with a reload of 1 second therefore take 3
// seconds to return.
void DuelSim::tick_reload(DuelTankState& tank, double dt) const {
  const int charges = weapon_of(tank).charges;
  if (charges == 1) {
    tank.reload = count_down(tank.reload, dt);
    return;
  }
  // Charges fill one after the other, the nearest first.
  const auto loads = std::span(tank.loads).first(charges);
  while (dt > 0) {
    double* next = nullptr;
    for (double& load : loads) {
      // Full charges are passed over, so `next` stays null once nothing is left to load and the
      // loop ends before `dt` is used up.
      if (load > 0 && (!next || load < *next)) next = &load;
    }
    if (!next) break;
    const double spent = std::min(dt, *next);
    *next = count_down(*next, spent);
    dt -= spent;
  }
  tank.reload = std::ranges::min(loads);
}

void DuelSim::take_reload(DuelTankState& tank, double reload, std::span<const double> loads,
                          int64_t seen_shots, int64_t fired) const {
  // Values that do not yet account for all shots fired are ignored; taking them over would undo
  // the reload that the newest shot has started.
  if (seen_shots < fired) return;
  tank.reload = reload;
  // Copies no more than both sides hold; loads beyond that keep their value.
  std::ranges::copy(loads.first(std::min(loads.size(), tank.loads.size())), tank.loads.begin());
}

// While a flame burns, the share falls from nearly 1 to 0; afterwards it rises to 1 with the
// reload. With `burn` 2 and `reload` 5, a timer of 6 gives 0.5 and a timer of 4 gives 1 - 4 / 5 =
// 0.2. The cap of 0.999 keeps a flame that has just begun from reading as fully loaded.
double DuelSim::ready_share(const DuelTankState& tank) const {
  const DuelWeapon& weapon = weapon_of(tank);
  if (flame_on(tank)) return std::min(0.999, (tank.reload - weapon.reload) / weapon.burn);
  const double full = weapon.burn > 0 ? weapon.reload : reload_of(tank);
  return 1 - clamp01(tank.reload / std::max(full, 0.01));
}

std::vector<double> DuelSim::charge_shares(const DuelTankState& tank) const {
  const int charges = weapon_of(tank).charges;
  std::vector<double> shares;
  // A weapon with one charge yields an empty list; `ready_share` covers it.
  for (int i = 0; charges > 1 && i < charges; ++i) {
    shares.push_back(1 - clamp01(tank.loads[i] / std::max(reload_of(tank), 0.01)));
  }
  return shares;
}

bool DuelSim::flame_on(const DuelTankState& tank) const {
  const DuelWeapon& weapon = weapon_of(tank);
  return weapon.burn > 0 && tank.reload > weapon.reload;
}

// ── Firing ──────────────────────────────────────────────────────────────────────────────────────

void DuelSim::fire(int side) {
  DuelTankState& tank = tanks[side];
  const int id = tables_->weapon_id(tank.kind, tank.star);
  const DuelWeapon& weapon = tables_->weapons[id];
  const int dmg = static_cast<int>(to_nearest(tables_->damage(tank.kind, tank.star, id)));
  int shells_sent = weapon.shots;
  // A new flame clears what the last one left: gathered damage, touch and counted hit. With
  // `jet_in` at 0 the first puff leaves at the next step of the flame.
  if (weapon.burn > 0) {
    tank.burn = weapon.burn;
    tank.burn_acc = tank.jet_in = 0;
    tank.burn_hit = tank.burn_counted = false;
  } else if (weapon.beam) {
    // The direction is fixed now, and `release_beam` uses it even if the turret has turned since.
    // Without a charging time the beam leaves at once.
    tank.charge_dir = tank.turret;
    tank.charge = tables_->shot.charge;
    if (tank.charge <= 0) release_beam(side);
  } else if (weapon.volley > 1) {
    // `step_volley` books each shell as it leaves, so counting them here would count them twice.
    shells_sent = 0;
    // A volley still under way with the same weapon is lengthened and keeps its rhythm: 2 shells
    // left and a volley of 3 make 5. With another weapon the rest of the old volley is dropped.
    if (tank.volley > 0 && tank.volley_weapon == id) {
      tank.volley += weapon.volley;
    } else {
      tank.volley = weapon.volley;
      tank.volley_in = 0;
    }
    tank.volley_weapon = id;
    tank.volley_star = tank.star;
    // A `dt` of 0 sends the first shell of a new volley now; a lengthened one still waits out its
    // gap.
    step_volley(side, 0);
  } else {
    fire_shells(side, weapon, id, dmg);
  }
  // Reloading starts with the trigger for all kinds, even while a beam is charging or a volley is
  // still leaving.
  spend_shot(tank);

  DuelFightStats& booked = stats[side];
  ++booked.shots;
  booked.shells += shells_sent;
  ++booked.star(tank.star)[DuelFightStats::SHOTS];
  booked.star(tank.star)[DuelFightStats::SHELLS] += shells_sent;
  // Volley shells raise their own "shot", and a beam raises "beam" on release.
  if (shells_sent > 0 && !weapon.beam) {
    raise("shot", tank.pos + Vec2::from_angle(tank.turret) * tables_->shot.muzzle, side, tank.star);
  }
}

// The fan is centred on the turret: 3 shots leave at -0.14, 0 and 0.14 radians, 4 shots at -0.21,
// -0.07, 0.07 and 0.21. The division by 2.0 keeps those half steps. A fan turns `dir` before the
// muzzle point is taken, so its shells also start apart, while a double pattern shifts the start
// and keeps the direction.
DuelSim::Muzzle DuelSim::muzzle_of(const DuelWeapon& weapon, Vec2 pos, double turret,
                                   int shell) const {
  Vec2 dir = Vec2::from_angle(turret), offset;
  if (weapon.pattern == DuelWeapon::Pattern::DOUBLE)
    offset = Vec2(dir.y, -dir.x) * (DOUBLE_GAP * (2 * shell - 1));
  if (weapon.pattern == DuelWeapon::Pattern::FAN)
    dir = dir.rotated(FAN * (shell - (weapon.shots - 1) / 2.0));
  return {pos + dir * tables_->shot.muzzle + offset, dir};
}

void DuelSim::fire_shells(int side, const DuelWeapon& weapon, int id, int dmg) {
  const DuelTankState& tank = tanks[side];
  for (int k = 0; k < weapon.shots; ++k) {
    const Muzzle muzzle = muzzle_of(weapon, tank.pos, tank.turret, k);
    // Star, weapon and damage are stored with the shell, so a change of star in flight does not
    // alter it.
    shells.push_back({.pos = muzzle.at,
                      .dir = muzzle.dir,
                      .side = side,
                      .dmg = dmg,
                      .star = tank.star,
                      .weapon = id,
                      .lag = lag_of(side)});
  }
}

// Sends at most one shell per call, along the turret as it points now, so a volley follows the
// turning tank. Weapon and star are those noted when the volley was fired.
void DuelSim::step_volley(int side, double dt) {
  DuelTankState& tank = tanks[side];
  if (tank.volley <= 0) return;
  if (tank.hp <= 0 || winner >= 0) {
    tank.volley = 0;
    return;
  }
  tank.volley_in -= dt;
  // The tolerance absorbs rounding: a gap of 0.15 reduced three times by 0.05 may end a hair above
  // 0, and the shell would come a step late.
  if (tank.volley_in > 0.001) return;
  const Vec2 dir = Vec2::from_angle(tank.turret), muzzle = tank.pos + dir * tables_->shot.muzzle;
  const double dmg = tables_->damage(tank.kind, tank.volley_star, tank.volley_weapon);
  shells.push_back({.pos = muzzle,
                    .dir = dir,
                    .side = side,
                    .dmg = static_cast<int>(to_nearest(dmg)),
                    .star = tank.volley_star,
                    .weapon = tank.volley_weapon,
                    .lag = lag_of(side)});
  raise("shot", muzzle, side, tank.volley_star);
  ++stats[side].shells;
  ++stats[side].star(tank.volley_star)[DuelFightStats::SHELLS];
  --tank.volley;
  // Added to what is left, not set, so that a late shell does not delay those after it.
  tank.volley_in += tables_->weapons[tank.volley_weapon].gap;
}

// ── Shells ──────────────────────────────────────────────────────────────────────────────────────

void DuelSim::fly_shells(double dt) {
  // The predicate runs while the vector is being compacted, so nothing called from `fly_shell` may
  // add to `shells`.
  std::erase_if(shells, [&](DuelShell& shell) { return !fly_shell(shell, dt); });
}

// Answers whether the shell flies on.
bool DuelSim::fly_shell(DuelShell& shell, double dt) {
  const DuelWeapon& weapon = tables_->weapons[shell.weapon];
  const int foe = 1 - shell.side;
  const double travel = weapon.speed * dt;
  const int steps = strides(travel);
  const double pad = tables_->shot.pad;
  const bool bursts = !weapon.burst.empty();
  for (int i = 0; i < steps; ++i) {
    shell.pos += shell.dir * (travel / steps);
    shell.flown += travel / steps;
    // The foe is tested before buildings and range, so at a point where several apply the tank is
    // hit. The stored lag decides which position of the foe counts.
    const DuelBody target = seen_foe(foe, shell.lag);
    const double gap = target.alive ? hull_gap(shell.pos, target) : 0;
    if (target.alive && gap <= pad + (bursts ? weapon.fuse : 0)) {
      if (bursts) {
        // Within `pad` it is a touch and the burst is centred on the tank. Within the wider reach
        // of the fuse it goes off where the shell is, and the distance then enters the blast.
        burst(shell, gap <= pad ? target.pos : shell.pos);
        return false;
      }
      damage(foe, shell.dmg, shell.pos, shell.star);
      // A plain shell puts its effect on survivors only.
      if (tanks[foe].hp > 0) apply_effect(tanks[foe], weapon.hit_effect);
      element_hit(foe, shell.side, weapon);
      return false;
    }
    const bool blocked = grid_.shot_blocked(shell.pos);
    // A shell that reaches its range ends like one that is blocked, but a plain one fades and
    // harms no building.
    if (!blocked && shell.flown < weapon.range) continue;
    if (bursts) {
      burst(shell, shell.pos);
    } else {
      if (blocked) hit_object(shell.pos, shell.dmg * weapon.buildings);
      raise(blocked ? DuelEventName("blast") : "fade", shell.pos, -1, shell.star);
    }
    return false;
  }
  return true;
}

void DuelSim::burst(const DuelShell& shell, Vec2 at) {
  const DuelWeapon& weapon = tables_->weapons[shell.weapon];
  const int foe = 1 - shell.side;
  raise(DuelEventName::find(weapon.burst), at, shell.side, shell.star);
  const double distance = at.distance(seen_pos(foe, shell.lag));
  // Beyond the radius the tank takes neither damage nor effect; buildings and burning ground are
  // handled below regardless of it.
  if (distance <= weapon.radius) {
    damage(foe, tables_->blast(weapon, shell.dmg, distance), at, shell.star);
    apply_effect(tanks[foe], weapon.effect);
    element_hit(foe, shell.side, weapon);
  }
  blast_objects(shell, at);
  if (weapon.zone) {
    // The level comes from the shooter as it is at the moment of the burst, not of the shot.
    paint_zone(shell.side, at, weapon.element, effect_level(tanks[shell.side], weapon),
               weapon.zone_radius, shell.star, false);
  }
}

// ── Beams ───────────────────────────────────────────────────────────────────────────────────────

DuelSim::BeamPath DuelSim::beam_path(Vec2 from, Vec2 dir, double reach, bool pierce) const {
  BeamPath path{.to = from};
  const int samples = static_cast<int>(std::ceil(reach / STRIDE));
  for (int i = 1; i <= samples; ++i) {
    const double distance = i == samples ? reach : i * STRIDE;
    const Vec2 at = from + dir * distance;
    if (grid_.shot_blocked(at)) {
      const int object = grid_.object_at(at);
      // Whatever blocks without being an object stops piercing beams too.
      if (!pierce || object < 0 || !DuelTable::material_of(map_->placed[object].id).pierced) {
        path.stop_object = object;
        break;
      }
      // Several samples in a row within one building make one entry, with the distance of the
      // first.
      if (path.through.empty() || path.through.back().object != object)
        path.through.push_back({distance, object});
    }
    path.to = at;
  }
  return path;
}

DuelBeam DuelSim::beam_new(int id, Vec2 from, Vec2 to) const {
  const DuelWeapon& weapon = tables_->weapons[id];
  return {.from = from,
          .dir = (to - from).normalized(),
          .stop = from.distance(to),
          .speed = weapon.speed,
          .length = weapon.length,
          .half = tables_->beam_half(weapon),
          .weapon = id};
}

void DuelSim::release_beam(int side) {
  const DuelTankState& tank = tanks[side];
  const int id = tables_->weapon_id(tank.kind, tank.star);
  const DuelWeapon& weapon = tables_->weapons[id];
  const Vec2 dir = Vec2::from_angle(tank.charge_dir), from = tank.pos + dir * tables_->shot.muzzle;
  // The path is settled at release. Buildings that fall while the beam is flying do not lengthen
  // it.
  BeamPath path = beam_path(from, dir, weapon.range, weapon.pierces);
  DuelBeam beam = beam_new(id, from, path.to);
  beam.side = side;
  beam.star = tank.star;
  beam.dmg = static_cast<int>(to_nearest(tables_->damage(tank.kind, tank.star, id)));
  beam.lag = lag_of(side);
  beam.through = std::move(path.through);
  beam.stop_object = path.stop_object;
  beams.push_back(std::move(beam));
  raise("beam", from, side, tank.star);
  // Fills in the end point of the event raised just above, so no other event may come between.
  events.back().to = path.to;
}

// Head and tail both stop at the end of the path. With `stop` 10 and `length` 3, a flown way of 2
// gives 2 and 0, and one of 12 gives 10 and 9.
void DuelSim::beam_move(DuelBeam& beam, double dt) {
  beam.flown += beam.speed * dt;
  beam.head = std::min(beam.flown, beam.stop);
  beam.tail = std::min(std::max(0.0, beam.flown - beam.length), beam.stop);
}

// Tests just the stretch that the head has covered since the last call and returns the distance of
// the touch along the beam, or -1. Each call moves `swept` on, so it belongs once in a step, after
// `beam_move`.
double DuelSim::beam_touch(DuelBeam& beam, const DuelBody& body) const {
  const double start = beam.swept;
  beam.swept = beam.head;
  const auto at = [&](double distance) { return beam.from + beam.dir * distance; };
  if (hull_segment_gap(at(start), at(beam.head), body) > beam.half) return -1;
  double nearest = start, least = hull_gap(at(start), body);
  for (int i = 0;; ++i) {
    const double distance = std::min(start + i * BEAM_SCAN, beam.head);
    const double gap = hull_gap(at(distance), body);
    if (gap <= beam.half) return distance;
    if (gap < least) nearest = distance, least = gap;
    // The segment test has found a touch, but it may lie between two samples. The sample closest
    // to the hull then stands in for it.
    if (distance >= beam.head) return nearest;
  }
}

void DuelSim::fly_beams(double dt) {
  std::erase_if(beams, [&](DuelBeam& beam) {
    const DuelWeapon& weapon = tables_->weapons[beam.weapon];
    const int foe = 1 - beam.side;
    beam_move(beam, dt);
    const double touched = tanks[foe].hp > 0 ? beam_touch(beam, seen_foe(foe, beam.lag)) : -1;
    const double reach = touched >= 0 ? touched : beam.head;
    // Pierced buildings take damage when the head gets to them and leave the list, so each entry
    // counts once. A building behind the touched tank is spared.
    std::erase_if(beam.through, [&](const DuelBeam::Through& passed) {
      if (passed.distance > reach) return false;
      damage_object(passed.object, beam.dmg * weapon.buildings);
      return true;
    });
    if (touched >= 0) {
      const Vec2 at = beam.from + beam.dir * touched;
      raise("beam_hit", at, beam.side, beam.star);
      damage(foe, beam.dmg, at, beam.star);
      // A beam ends at the tank it hits, so `stop_object` takes no damage then.
      return true;
    }
    if (beam.head < beam.stop) return false;
    damage_object(beam.stop_object, beam.dmg * weapon.buildings);
    return true;
  });
}

// ── Flames ──────────────────────────────────────────────────────────────────────────────────────

double DuelSim::jet_radius(const DuelWeapon& weapon, double flown) {
  // Grows evenly with the way flown: from 0.2 to 1.0 it is 0.6 at half the range. The floor under
  // the range avoids a division by zero.
  return lerp(weapon.near, weapon.far, clamp01(flown / std::max(weapon.range, 0.01)));
}

DuelSim::FlameRay DuelSim::burn_ray(Vec2 pos, double turret, double reach,
                                    const DuelBody& foe) const {
  const Vec2 dir = Vec2::from_angle(turret), from = pos + dir * tables_->shot.muzzle;
  // Flames do not pierce, whatever the weapon's charge says. On a hit the ray is cut at its point
  // nearest to the foe's centre.
  FlameRay ray{from, beam_path(from, dir, reach, false).to};
  ray.hit = foe.alive && hull_segment_gap(ray.from, ray.to, foe) <= tables_->shot.beam_pad;
  if (ray.hit) ray.to = nearest_on_segment(foe.pos, ray.from, ray.to);
  return ray;
}

// A flame goes on with the weapon of the star that the tank has now.
void DuelSim::step_flame(int side, double dt) {
  DuelTankState& tank = tanks[side];
  const int id = tables_->weapon_id(tank.kind, tank.star), foe = 1 - side;
  const DuelWeapon& weapon = tables_->weapons[id];
  tank.burn = count_down(tank.burn, dt);
  // Without a jet the flame is a straight ray that harms the foe in each step it touches. With one
  // it sends out puffs, and `touch_with_jets` deals the damage.
  if (!weapon.jet) {
    tank.burn_hit = burn_ray(tank.pos, tank.turret, weapon.range, seen_foe(foe, lag_of(side))).hit;
    if (!tank.burn_hit) return;
    count_flame_hit(side);
    damage_over_time(tank.burn_acc, foe, tables_->damage(tank.kind, tank.star, id), dt, tank.star);
    return;
  }
  tank.jet_in -= dt;
  const Vec2 dir = Vec2::from_angle(tank.turret);
  // A long step sends several puffs: from `jet_in` 0, a `dt` of 0.2 gives three and leaves 0.04 to
  // wait.
  for (; tank.jet_in <= 0; tank.jet_in += JET_EVERY) {
    puffs.push_back({.pos = tank.pos + dir * tables_->shot.muzzle,
                     .dir = dir,
                     .drift = velocity(side) * weapon.carry,
                     .side = side,
                     .star = tank.star,
                     .weapon = id,
                     .lag = lag_of(side)});
  }
}

void DuelSim::fly_puffs(double dt) {
  std::erase_if(puffs, [&](DuelPuff& puff) {
    if (fly_puff(puff, dt)) return false;
    const DuelWeapon& weapon = tables_->weapons[puff.weapon];
    // A spent puff sets the ground alight where it ended, be it at a wall, at the foe or at the
    // end of its range.
    if (weapon.zone) {
      paint_zone(puff.side, puff.pos, weapon.element, effect_level(tanks[puff.side], weapon),
                 weapon.zone_radius, puff.star, true);
    }
    return true;
  });
  // Comes after the puffs, so a touch made in this step already counts in it.
  touch_with_jets(dt);
}

// Answers whether the puff flies on.
bool DuelSim::fly_puff(DuelPuff& puff, double dt) {
  const DuelWeapon& weapon = tables_->weapons[puff.weapon];
  const double travel = weapon.jet_speed * dt;
  // Drift moves the puff but does not count as flown, so range and width depend on the jet's own
  // speed.
  const Vec2 way = puff.dir * travel + puff.drift * dt;
  const int steps = strides(way.length());
  for (int i = 0; i < steps; ++i) {
    const Vec2 next = puff.pos + way / steps;
    if (grid_.shot_blocked(next)) {
      const DuelTankState& shooter = tanks[puff.side];
      // Weapon damage is per second here, and a puff stands for JET_EVERY seconds of it: 50 a
      // second make 4 per puff, times the factor for buildings.
      hit_object(next, tables_->damage(shooter.kind, puff.star, puff.weapon) * JET_EVERY *
                           weapon.buildings);
      ignite_object(grid_.object_at(next), puff.weapon, puff.side);
      return false;
    }
    puff.pos = next;
    puff.flown += travel / steps;
    const DuelBody foe = seen_foe(1 - puff.side, puff.lag);
    if (foe.alive &&
        hull_gap(puff.pos, foe) <= jet_radius(weapon, puff.flown) + tables_->shot.pad * 0.5) {
      // A touch deals no damage itself, it renews the hold. Several puffs on the tank at once
      // therefore do not multiply the damage.
      tanks[puff.side].jet_hold = JET_HOLD;
      // Moves the puff onto the tank, so that burning ground is laid there.
      puff.pos = foe.pos;
      return false;
    }
    if (puff.flown >= weapon.range) return false;
  }
  return true;
}

void DuelSim::touch_with_jets(double dt) {
  for (int side = 0; side < 2; ++side) {
    DuelTankState& tank = tanks[side];
    const int id = tables_->weapon_id(tank.kind, tank.star), foe = 1 - side;
    const DuelWeapon& weapon = tables_->weapons[id];
    if (!weapon.jet) continue;
    // Read before the hold is counted down, so that a hold shorter than `dt` still counts for this
    // step.
    tank.burn_hit = tank.jet_hold > 0 && tanks[foe].hp > 0;
    tank.jet_hold = count_down(tank.jet_hold, dt);
    if (!tank.burn_hit) continue;
    count_flame_hit(side);
    element_hit(foe, side, weapon);
    apply_effect(tanks[foe], weapon.hit_effect);
    damage_over_time(tank.burn_acc, foe, tables_->damage(tank.kind, tank.star, id), dt, tank.star);
  }
}

void DuelSim::count_flame_hit(int side) {
  DuelTankState& tank = tanks[side];
  // One flame is one shot and at most one hit, however long it touches; `fire` clears the mark.
  if (tank.burn_counted) return;
  tank.burn_counted = true;
  ++stats[side].hits;
  ++stats[side].star(tank.star)[DuelFightStats::HITS];
}

}  // namespace kelbrin
