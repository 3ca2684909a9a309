// Everything that hurts or changes a tank: hits, lasting damage, timed effects, burning ground.
#include <algorithm>

#include "duel/duel_sim.h"
#include "duel/duel_snapshot.h"

namespace kelbrin {

namespace {

// A zone this near (in radii) and this fresh (seconds) swallows the next one; a little farther they
// join.
constexpr double ZONE_MERGE = 0.5, ZONE_LINK = 3.0, ZONE_LINK_TIME = 1.0;

}  // namespace

// Running effects multiply: 1.5 and 1.2 make 1.8. Lasting damage is divided by this factor.
double DuelSim::armor_of(const DuelTankState& tank) const {
  double factor = 1;
  for (size_t i = 0; i < tank.effects.size(); ++i) {
    const RunningEffect& effect = tank.effects[i];
    if (effect.left > 0) factor *= tables_->effects[i].levels[effect.level].armor;
  }
  return factor;
}

void DuelSim::damage(int side, int amount, Vec2 at, int star) {
  if (amount > 0) deal(side, tables_->armor(amount, armor_of(tanks[side]), star), at, star, true);
}

// Hit points are whole, so the fraction waits in the bank until it adds up: 10 a second in steps
// of 0.05 banks 0.5 and then deals 1. Each source needs a bank of its own that lives on between
// steps.
void DuelSim::damage_over_time(double& bank, int side, double dps, double dt, int star) {
  bank += dps / armor_of(tanks[side]) * dt;
  // A rest of rounding must not hold back a whole point.
  const double whole = std::floor(bank + 1e-9);
  // The small allowance above can round up past what is banked, which would leave a rest just
  // below zero.
  bank = std::max(bank - whole, 0.0);
  if (whole > 0) deal(side, static_cast<int>(to_whole(whole)), tanks[side].pos, star, false);
}

void DuelSim::deal(int side, int amount, Vec2 at, int star, bool counted) {
  DuelTankState& tank = tanks[side];
  if (tank.hp <= 0) return;
  // Capped at what the tank has left, so both sides' statistics book only damage really done.
  const int dealt = std::min(tank.hp, amount);
  tank.hp -= dealt;
  stats[side].taken += dealt;
  DuelFightStats& other = stats[1 - side];
  other.dmg += dealt;
  other.star(star)[DuelFightStats::DMG] += dealt;
  // Lasting damage comes here uncounted: it adds to the damage totals but not to the hits, and
  // raises no event.
  if (counted) {
    ++other.hits;
    ++other.star(star)[DuelFightStats::HITS];
    raise("hit", at, side, star);
  }
  // The first tank to fall settles the winner; a second one falling later in the same step doesn't
  // change it.
  if (tank.hp <= 0 && winner < 0) winner = 1 - side;
}

// ── Timed effects ───────────────────────────────────────────────────────────────────────────────

void DuelSim::apply_effect(DuelTankState& tank, int id, int level) const {
  if (id < 0) return;
  const DuelEffect& rules = tables_->effects[id];
  RunningEffect& effect = tank.effects[id];
  if (level <= 0 || !rules.levelled) {
    effect.left = rules.levels[0].time;
    return;
  }
  // An effect that has run out counts as level 0, so its old level can't block or raise a new one.
  const int running = effect.left > 0 ? effect.level : 0;
  if (rules.stack == EffectStack::KEEP && running > 0) return;
  if (rules.stack == EffectStack::STRONGER && level < running) return;
  // Renewing never lowers a running level: level 2 on top of a running 3 stays at 3 and restarts
  // with the time of level 3.
  effect.level = std::max(std::min(level, 5), running);
  effect.left = rules.levels[effect.level].time;
}

void DuelSim::tick_effects(int side, double dt) {
  DuelTankState& tank = tanks[side];
  for (size_t i = 0; i < tank.effects.size(); ++i) {
    RunningEffect& effect = tank.effects[i];
    if (effect.left <= 0) continue;
    // The step in which an effect ends still deals its damage for the whole dt.
    effect.left = count_down(effect.left, dt);
    const double dps = effect.level > 0 ? tables_->effects[i].levels[effect.level].dps : 0;
    if (dps > 0) damage_over_time(effect.damage, side, dps, dt, tanks[1 - side].star);
  }
}

int DuelSim::effect_level(const DuelTankState& shooter, const DuelWeapon& weapon) const {
  return Elements::level(weapon.level, kind_of(shooter).element);
}

void DuelSim::element_hit(int foe, int side, const DuelWeapon& weapon) {
  if (weapon.element < 0 || tanks[foe].hp <= 0) return;
  apply_effect(tanks[foe], tables_->elements[weapon.element].buff,
               effect_level(tanks[side], weapon));
}

// ── Burning ground ──────────────────────────────────────────────────────────────────────────────

void DuelSim::paint_zone(int side, Vec2 at, int element, int level, double radius, int star,
                         bool link) {
  if (element < 0) return;
  // Snapped before anything uses them, so the painted ground and the event carry the same numbers.
  at = {snap_milli(at.x), snap_milli(at.y)};
  radius = snap_milli(radius);
  Vec2 from = at;
  LastZone& last = last_zone_[side];
  const double age = zone_clock - last.time;
  if (link && last.element == element && age < ZONE_LINK_TIME) {
    const double distance = at.distance(last.at);
    // With a radius of 2, a zone less than 1 cell and half a second from the last is dropped;
    // within 6 cells and a second it is painted as a strip from the last one. A dropped zone
    // doesn't renew the last one, so steady fire on one spot paints again after half a second.
    if (distance < radius * ZONE_MERGE && age < ZONE_MERGE) return;
    if (distance <= radius * ZONE_LINK) from = last.at;
  }
  burn.paint(from, at, radius, element, level, side,
             zone_clock + tables_->elements[element].at(level).time);
  last = {at, zone_clock, element};
  raise("zone", at, side, star);
  // These fill in the event just raised, so nothing else may be raised in between.
  events.back().to = from;
  events.back().zone = DuelEvent::Zone{radius, element, level};
}

void DuelSim::step_zones(double dt) {
  // The clock moves first, so ground whose time ends in this step is judged by the new time.
  zone_clock += dt;
  for (int side = 0; side < 2; ++side) {
    DuelTankState& tank = tanks[side];
    const int cell = tank.hp > 0 ? burn.at(tank.pos, zone_clock) : -1;
    // A tank that is down has no cell, and a side's own fire does it no harm.
    if (cell < 0 || burn.sides[cell] == side) continue;
    const int level = burn.levels[cell];
    // Slots hold the element's index plus one.
    const DuelElement& element = tables_->elements[burn.slots[cell] - 1];
    apply_effect(tank, element.buff, level);
    apply_effect(tank, element.at(level).effect);
    damage_over_time(tank.zone_acc, side, element.at(level).dps, dt, level);
  }
}

// The ground takes no fire on water and rock.
void DuelSim::mask_ground(CellRect area) {
  area.each([this](Cell cell) {
    burn.mask[static_cast<size_t>(cell.y) * burn.width + cell.x] =
        grid_.laid(cell) != DuelGrid::OPEN;
  });
}

}  // namespace kelbrin
