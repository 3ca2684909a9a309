#include "battle/duel_show.h"

#include <algorithm>

#include "core/projection.h"
#include "duel/duel_effects.h"
#include "duel/duel_table.h"
#include "duel/world3d_objects.h"
#include "engine/tree.h"
#include "shell/sound_service.h"

namespace kelbrin {

namespace {
constexpr double NEAR_BUILDING = 0.5;  // cells; a blast so near belongs to it
}

DuelShow::DuelShow(World3dField& field, DuelSeat seat, std::array<DuelTankView*, 2> views)
    : field_(field), seat_(seat), views_(views), fx_(field.overlays().add<DuelFx>(field, seat)) {}

void DuelShow::sound(std::string_view kind, Vec2 at) const {
  SoundService* sounds = SoundService::find();
  if (!sounds) return;
  sounds->play("duel." + std::string(kind), views_[seat_.side]->at().distance(seat_.point(at)));
}

// ── Snapshots ───────────────────────────────────────────────────────────────────────────────────

void DuelShow::take(const DuelSnapshot& state, std::span<const DuelEvent> events, bool foreseen) {
  const DuelSim& sim = *seat_.sim;
  std::vector<DuelShells::Shell> shells;
  for (const DuelSnapshot::Shell& shell : state.shells) {
    shells.push_back(shell_of(shell.side, shell.star, {shell.pos, shell.dir}));
  }
  fx_->shells.take(std::move(shells));
  fx_->items.clear();
  for (const DuelSnapshot::Item& item : state.items) {
    fx_->items.push_back({item.kind, seat_.point(item.pos)});
  }
  for (size_t i = 0; i < sim.buildings.size(); ++i) {
    const bool burning = std::ranges::find(state.burning, int(i)) != state.burning.end();
    field_.set_burning(seat_.row(int(i)), burning);
  }
  std::vector<Rect> changed;  // buildings that show their own dust
  for (const DuelEvent& event : state.events) {
    if (event.stage) {
      changed.push_back(sim.box_of(event.stage->object).real().grown(NEAR_BUILDING));
    }
  }
  for (const DuelEvent& event : events) take_event(event, changed, foreseen);
}

void DuelShow::show_stages() {
  const DuelSim& sim = *seat_.sim;
  std::vector<int> broken;
  for (int i = 0; i < int(sim.buildings.size()); ++i) {
    const int stage = sim.buildings[i].stage;
    const size_t last = World3dObjects::of(sim.map().placed[i].id).stages.size();
    if (field_.show_stage(seat_.row(i), stage) && stage >= int(last)) broken.push_back(i);
  }
  // Where one fits depends on what is left of all others.
  for (const int i : broken) {
    fx_->crater(seat_.point(sim.box_of(i).real().centre()),
                World3dObjects::of(sim.map().placed[i].id).crater, "object_" + std::to_string(i));
  }
}

int DuelShow::weapon_of(const DuelEvent& event) const {
  const DuelSim& sim = *seat_.sim;
  return sim.tables().weapon_id(sim.tanks[std::clamp(event.side, 0, 1)].kind, event.star);
}

void DuelShow::take_event(const DuelEvent& event, std::span<const Rect> changed, bool foreseen) {
  const DuelSim& sim = *seat_.sim;
  const Vec2 at = seat_.point(event.at);
  const int side = std::clamp(event.side, 0, 1);
  if (event.zone) return take_zone(event);
  if (event.stage) return take_stage(event);
  if (event.kind == "beam") {
    const bool known = foreseen && event.side == seat_.side;
    if (!known) sound("beam", event.at);
    return fx_->beams.take({side, at, seat_.point(event.to.value_or(event.at)), weapon_of(event),
                            sim.tanks[side].kind},
                           known);
  }
  if (event.kind == "blast") {
    const auto holds = [&](const Rect& box) { return box.contains(event.at); };
    if (std::ranges::any_of(changed, holds)) return;
    std::string material;
    double cells = 1;
    if (is_on_building(event.at, &material, &cells)) {
      sound("object_hit", event.at);
      return fx_->dust(at, cells, material, false);
    }
  }
  if (event.kind == "shot" && event.side >= 0) {
    if (foreseen && side == seat_.side && is_echo()) return;
    return shot(side, event.at, event.star);
  }
  sound(event.kind, event.at);
  if (event.kind == "beam_hit") return fx_->beams.cut(side, at);
  if (event.kind == "hit" && event.side >= 0) return take_hit(event);
  const int tank = event.side < 0 ? -1 : sim.tanks[side].kind;
  if (event.kind == "nuke") return big_blast(at, event.star, tank);
  fx_->burst(event.kind, at, event.star, tank);
}

bool DuelShow::is_fire(const DuelWeapon& weapon) const {
  return weapon.element >= 0 && weapon.element == seat_.sim->tables().element_slot("fire");
}

// Does the host tell of a shot that was shown before it knew?
bool DuelShow::is_echo() {
  constexpr double LATEST = 1;  // seconds
  const double now = fx_->tree()->time().now;
  std::erase_if(shots_shown_, [now](double shown) { return now - shown >= LATEST; });
  if (shots_shown_.empty()) return false;
  shots_shown_.erase(shots_shown_.begin());
  return true;
}

DuelShells::Shell DuelShow::shell_of(int side, int star, const DuelSim::Muzzle& from) const {
  const int tank = seat_.sim->tanks[side].kind;
  return {.at = seat_.point(from.at),
          .way = seat_.way(from.dir),
          .side = side,
          .star = star,
          .tank = tank,
          .speed = seat_.sim->tables().weapon(tank, star).speed};
}

void DuelShow::shot(int side, Vec2 at, int star) {
  constexpr double RECOIL = 5;  // px
  const int tank = seat_.sim->tanks[side].kind;
  const DuelWeapon& weapon = seat_.sim->tables().weapon(tank, star);
  // The rest of a jet is heard for as long as it runs, see below.
  if (weapon.jet) return sound(is_fire(weapon) ? "flame_start" : "acid", at);
  const Vec2 way = Vec2::from_angle(views_[side]->turret());
  sound("shot", at);
  fx_->burst("shot", seat_.point(at), star, tank, way);
  views_[side]->jolt(IsoV2Math::project(way).normalized() * -RECOIL);
}

// A hit names the tank that was hit, everything else the one that shot.
void DuelShow::take_hit(const DuelEvent& event) {
  constexpr double PUSH = 6, OWN_SHAKE = 0.16;  // px, seconds
  const int side = std::clamp(event.side, 0, 1);
  DuelTankView &hit = *views_[side], &shooter = *views_[1 - side];
  fx_->burst("hit", seat_.point(event.at), event.star, seat_.sim->tanks[1 - side].kind);
  hit.hit();
  hit.jolt(IsoV2Math::project(hit.at() - shooter.at()).normalized() * PUSH);
  if (side == seat_.side) shake = std::max(shake, OWN_SHAKE);
}

void DuelShow::big_blast(Vec2 at, int star, int tank) {
  fx_->burst("nuke", at, star, tank);
  fx_->crater(at, DuelEffects::weapon_look("nuke").crater.value_or(0));
  shake = SHAKE;
}

void DuelShow::take_zone(const DuelEvent& event) {
  const DuelSim& sim = *seat_.sim;
  const DuelEvent::Zone& zone = *event.zone;
  if (zone.element < 0 || size_t(zone.element) >= sim.tables().elements.size()) return;
  const Vec2 at = seat_.point(event.at);
  const int side = std::clamp(event.side, 0, 1);
  fx_->burn.paint(seat_.point(event.to.value_or(event.at)), at, zone.radius, zone.element,
                  zone.level, side);
  const DuelWeapon& weapon = sim.tables().weapons[weapon_of(event)];
  const std::string& cloud = DuelEffects::weapon_look(weapon.id).cloud;
  if (weapon.element == zone.element && !cloud.empty()) {
    fx_->cloud(at, zone.radius, sim.tables().elements[zone.element].at(zone.level).time,
               sim.tanks[side].kind, cloud);
  }
}

void DuelShow::take_stage(const DuelEvent& event) {
  const DuelSim& sim = *seat_.sim;
  const auto [object, stage] = *event.stage;
  if (object < 0 || size_t(object) >= sim.map().placed.size()) return;
  const std::string& id = sim.map().placed[object].id;
  const World3dObjects::Template& kind = World3dObjects::of(id);
  const bool broke = stage >= int(kind.stages.size());
  const CellRect box = sim.box_of(object);
  const double cells = std::max(box.w, box.h);
  const Vec2 at = seat_.point(event.at);
  sound(broke ? "object_break" : "object_hit", event.at);
  kind.rock ? fx_->rock_break(at, cells)
            : fx_->dust(at, cells, DuelTable::material_name(id), broke);
  if (!broke || kind.rock) return;
  field_.collapse(seat_.row(object));
  if (kind.fire) field_.scatter(seat_.row(object));
}

bool DuelShow::is_on_building(Vec2 at, std::string* material, double* cells) const {
  const DuelSim& sim = *seat_.sim;
  for (size_t i = 0; i < sim.buildings.size(); ++i) {
    const DuelBuilding& building = sim.buildings[i];
    const std::string& id = sim.map().placed[i].id;
    if (!building.destructible() || building.stage >= int(World3dObjects::of(id).stages.size())) {
      continue;
    }
    const CellRect box = sim.box_of(int(i));
    if (!box.real().grown(NEAR_BUILDING).contains(at)) continue;
    *material = DuelTable::material_name(id);
    *cells = std::max(box.w, box.h);
    return true;
  }
  return false;
}

// ── Weapons ─────────────────────────────────────────────────────────────────────────────────────

void DuelShow::show_weapons(const std::array<DuelTankState, 2>& tanks) {
  const DuelSim& sim = *seat_.sim;
  const DuelTables& tables = sim.tables();
  fx_->beams.charges.clear();
  fx_->beams.rays.clear();
  fx_->jets.jets.clear();
  for (int side = 0; side < 2 && fighting_; ++side) {
    const DuelTankState &tank = tanks[side], &other = tanks[1 - side];
    if (tank.hp <= 0) continue;
    const int id = tables.weapon_id(tank.kind, tank.star);
    const DuelWeapon& weapon = tables.weapons[id];
    const auto path = [&](double angle) {
      const Vec2 way = Vec2::from_angle(angle), from = tank.pos + way * tables.shot.muzzle;
      return std::pair{from, sim.beam_path(from, way, weapon.range, weapon.pierces).to};
    };
    if (tank.charge > 0) {
      const auto [from, to] = path(tank.charge_dir);
      fx_->beams.charges.push_back(
          {seat_.point(from), seat_.point(to), id, tank.kind, tank.charge});
    }
    if (tank.burn <= 0) continue;
    if (weapon.jet) {
      const auto [from, to] = path(tank.turret);
      fx_->jets.jets.push_back({.side = side,
                                .tank = seat_.point(tank.pos),
                                .from = seat_.point(from),
                                .way = seat_.way(Vec2::from_angle(tank.turret)),
                                .reach = from.distance(to),
                                .foe = seat_.body(other.body()),
                                .weapon = id});
    } else {
      const DuelSim::FlameRay ray = sim.burn_ray(tank.pos, tank.turret, weapon.range, other.body());
      // The host knows whether it touches: the line is made to agree.
      const Vec2 to = tank.burn_hit == ray.hit ? ray.to
                      : tank.burn_hit
                          ? nearest_on_segment(other.pos, ray.from, path(tank.turret).second)
                          : path(tank.turret).second;
      fx_->beams.rays.push_back(
          {seat_.point(ray.from), seat_.point(to), id, tank.kind, tank.burn_hit});
    }
  }
  fx_->burn.tanks = {seat_.point(tanks[0].pos), seat_.point(tanks[1].pos)};
  const DuelTankState& foe = tanks[1 - seat_.side];
  if (foe.hp > 0 && fx_->beams.any()) fx_->beams.touch(seat_.side, seat_.body(foe.body()));
}

void DuelShow::foresee(const DuelTankState& own, const DuelBody& foe) {
  const DuelSim& sim = *seat_.sim;
  const int id = sim.tables().weapon_id(own.kind, own.star);
  const DuelWeapon& weapon = sim.tables().weapons[id];
  const Vec2 way = Vec2::from_angle(own.turret), from = own.pos + way * sim.tables().shot.muzzle;
  if (!weapon.beam) {
    volley_ = {.left = weapon.volley - 1, .next_in = weapon.gap, .star = own.star};
    return foresee_shells(own, own.star, foe);
  }
  if (sim.tables().shot.charge > 0) return;
  const Vec2 to = sim.beam_path(from, way, weapon.range, weapon.pierces).to;
  sound("beam", from);
  fx_->beams.launch_own({seat_.side, seat_.point(from), seat_.point(to), id, own.kind});
}

void DuelShow::foresee_volley(const DuelTankState& own, const DuelBody& foe, double seconds) {
  if (volley_.left <= 0 || own.hp <= 0) return;
  volley_.next_in -= seconds;
  if (volley_.next_in > 0.001) return;
  volley_.next_in += seat_.sim->tables().weapon(own.kind, volley_.star).gap;
  --volley_.left;
  foresee_shells(own, volley_.star, foe);
}

// With the flash that goes with them.
void DuelShow::foresee_shells(const DuelTankState& own, int star, const DuelBody& foe) {
  const DuelSim& sim = *seat_.sim;
  const DuelTables& tables = sim.tables();
  const DuelWeapon& weapon = tables.weapon(own.kind, star);
  shots_shown_.push_back(fx_->tree()->time().now);
  shot(seat_.side, own.pos + Vec2::from_angle(own.turret) * tables.shot.muzzle, star);
  for (int i = 0; i < weapon.shots && weapon.burn <= 0; ++i) {
    const DuelSim::Muzzle from = sim.muzzle_of(weapon, own.pos, own.turret, i);
    double room = from.at.distance(sim.beam_path(from.at, from.dir, weapon.range, false).to);
    for (double flown = 0; foe.alive && flown < room; flown += 0.25) {
      if (sim.hull_gap(from.at + from.dir * flown, foe) <= tables.shot.pad) room = flown;
    }
    fx_->shells.foresee(shell_of(seat_.side, star, from), room);
  }
}

void DuelShow::death(int side, const std::array<DuelTankState, 2>& tanks) {
  const DuelTables& tables = seat_.sim->tables();
  const DuelTankState &dead = tanks[side], &killer = tanks[1 - side];
  const int fire = tables.element_slot("fire");
  const DuelWeapon& weapon = tables.weapon(killer.kind, killer.star);
  int level = 1;
  if (killer.burn > 0 && weapon.jet && weapon.element == fire) {
    level = weapon.level;
  } else if (const int buff = fire >= 0 ? tables.elements[fire].buff : -1; buff >= 0) {
    level = std::max(1, dead.effects[buff].level);
  }
  const Vec2 at = views_[side]->at();
  sound("tank_death", dead.pos);
  fx_->death(at, level);
  fx_->wreck(at, level);
  shake = SHAKE;
}

void DuelShow::stop_fight() {
  fighting_ = false;
  fx_->stop_fight();
}

// ── Loops ───────────────────────────────────────────────────────────────────────────────────────

void DuelShow::hold_sounds(const std::array<DuelTankState, 2>& tanks, double seconds) {
  constexpr double IDLE = 0.25, QUIET = 0.15, FIRE_REACH = 12, FIRE_FULL = 18;
  SoundService* sounds = SoundService::find();
  if (!sounds || seconds <= 0) return;
  const DuelSim& sim = *seat_.sim;
  const Vec2 ear = views_[seat_.side]->at();
  for (const int side : {0, 1}) {
    const DuelTankState& tank = tanks[side];
    Motion& motion = motions_[side];
    const Vec2 at = views_[side]->at();
    const double turret = tank.turret - tank.heading;
    const double top = std::max(0.1, sim.speed_of(tank));
    const double speed = motion.at ? at.distance(*motion.at) / seconds : 0;
    const double turned =
        motion.at ? std::abs(angle_difference(motion.turret, turret)) / seconds : 0;
    // Corrections are no driving.
    const double driven = speed > 3 * top ? 0 : speed;
    motion = {at, turret, lerp(motion.speed, driven, std::min(1.0, 10 * seconds))};
    const bool runs = tank.hp > 0 && fighting_;
    const auto hold = [&](std::string_view key, std::string_view name, double level) {
      sounds->hold(std::string(key) + std::to_string(side), name, runs ? level : 0,
                   ear.distance(at));
    };
    hold("engine.", "duel.engine", lerp(IDLE, 1, clamp01(motion.speed / top)));
    const double turning = clamp01(turned / std::max(0.1, sim.turret_rate(tank)));
    hold("turret.", "duel.turret", turning > QUIET ? turning : 0);
    if (const DuelWeapon& weapon = sim.weapon_of(tank); weapon.jet) {
      hold("jet.", is_fire(weapon) ? "duel.flame_jet" : "duel.acid_jet", tank.burn > 0 ? 1 : 0);
    }
  }
  const double heat = clamp01(fx_->burn.heat(ear, FIRE_REACH) / FIRE_FULL);
  if (heat > 0) sounds->hold("fire", "duel.fire", heat);
}

}  // namespace kelbrin
