// Buildings that break and burn, and the items that tanks pick up.
#include <algorithm>

#include "duel/duel_sim.h"
#include "duel/duel_table.h"

namespace kelbrin {

namespace {

constexpr double FIRE_REACH = 0.75;  // of a burning building, around its footprint
constexpr double ITEM_ROOM = 1.0;    // least distance between two items

// A point inside the box comes back unchanged, so a blast that goes off within a footprint counts
// as distance 0.
Vec2 nearest_in(const Rect& box, Vec2 point) {
  return {std::clamp(point.x, box.x, box.right()), std::clamp(point.y, box.y, box.bottom())};
}

}  // namespace

// ── Buildings ───────────────────────────────────────────────────────────────────────────────────

CellRect DuelSim::box_of(int object) const {
  // One index serves buildings, the grid's objects and the map's placed list alike, so the three
  // must keep the same order. An index out of range gives an empty rectangle.
  return object >= 0 && object < static_cast<int>(buildings.size()) ? grid_.objects()[object].box
                                                                    : CellRect{};
}

// Answers true only when the stage really changed, which apply_stages uses to list the changed
// buildings. The ground mask is refreshed for just the area that the grid reports back.
bool DuelSim::set_stage(int object, int stage) {
  if (object < 0 || object >= static_cast<int>(buildings.size()) ||
      buildings[object].stage == stage)
    return false;
  buildings[object].stage = stage;
  mask_ground(grid_.set_stage(object, stage));
  return true;
}

// The input is pairs of index and stage. Destructible buildings that it doesn't name return to
// stage 0, since wanted starts out zeroed: {3, 2, 5, 1} sets building 3 to stage 2, building 5 to
// stage 1 and the others to 0. Unknown indices and an odd last number are ignored.
std::vector<int> DuelSim::apply_stages(std::span<const int> flat) {
  std::vector<int> wanted(buildings.size()), changed;
  for (size_t i = 0; i + 1 < flat.size(); i += 2) {
    if (flat[i] >= 0 && flat[i] < static_cast<int>(wanted.size()))
      wanted[flat[i]] = std::max(flat[i + 1], 0);
  }
  for (size_t n = 0; n < buildings.size(); ++n) {
    if (buildings[n].destructible() && set_stage(static_cast<int>(n), wanted[n]))
      changed.push_back(static_cast<int>(n));
  }
  return changed;
}

void DuelSim::hit_object(Vec2 at, double amount) {
  damage_object(grid_.object_at(at), amount);
}

void DuelSim::damage_object(int object, double amount) {
  // Written as a negation so that a NaN amount is turned away too.
  if (object < 0 || !(amount > 0)) return;
  DuelBuilding& building = buildings[object];
  if (!building.destructible() || building.hp <= 0) return;
  building.hp = std::max(0.0, building.hp - amount);
  // The stage follows from the share of hit points left: 30 of 120 asks for the stage at 0.25.
  // Damage only moves a building to a higher stage, so hits within the same stage raise no event.
  const int stage = World3dObjects::stage_at(map_->placed[object].id, building.hp / building.full);
  if (stage <= building.stage) return;
  set_stage(object, stage);
  raise("stage", box_of(object).real().centre(), -1, 0);
  events.back().stage = DuelEvent::Stage{object, stage};
}

void DuelSim::blast_objects(const DuelShell& shell, Vec2 at) {
  const DuelWeapon& weapon = tables_->weapons[shell.weapon];
  for (size_t n = 0; n < buildings.size(); ++n) {
    if (!buildings[n].destructible() || buildings[n].hp <= 0) continue;
    const int object = static_cast<int>(n);
    // Measured to the nearest edge of the footprint, not its centre, so a long wall takes full
    // part in a blast at its end.
    const double distance = at.distance(nearest_in(box_of(object).real(), at));
    if (distance > weapon.radius) continue;
    damage_object(object, tables_->blast(weapon, shell.dmg, distance) * weapon.buildings);
  }
}

void DuelSim::ignite_object(int object, int id, int side) {
  const DuelWeapon& weapon = tables_->weapons[id];
  if (object < 0 || !weapon.ignites) return;
  DuelBuilding& building = buildings[object];
  if (!building.destructible() || building.hp <= 0 ||
      DuelTable::material_of(map_->placed[object].id).burn <= 0)
    return;
  // A weapon that ignites without an element of its own borrows the one called "fire"; if the
  // tables have none, nothing burns.
  const int element = weapon.element >= 0 ? weapon.element : tables_->element_slot("fire");
  if (element < 0) return;
  // A building is listed once at most. Lighting it again keeps the fraction of damage already
  // banked, while a new fire starts from zero.
  if (std::ranges::find(burning, object) == burning.end()) {
    burning.push_back(object);
    building.fire_acc = building.fire_end = 0;
  }
  building.fire_level = effect_level(tanks[side], weapon);
  // A new hit can lengthen a fire but not shorten it: with an end at 12, a hit at 9 that burns for
  // 2 leaves it at 12. Level, side and element are taken from the latest hit regardless.
  building.fire_end = std::max(
      building.fire_end, zone_clock + tables_->elements[element].at(building.fire_level).time);
  building.fire_side = side;
  building.fire_element = element;
}

void DuelSim::step_fires(double dt) {
  std::erase_if(burning, [&](int object) {
    DuelBuilding& building = buildings[object];
    if (zone_clock >= building.fire_end || building.hp <= 0) return true;
    // The material's burn value is the number of seconds in which fire eats a whole building: 200
    // points and a value of 10 lose 20 a second.
    damage_object(object,
                  building.full / DuelTable::material_of(map_->placed[object].id).burn * dt);
    // Only the opponent of the side that lit the fire is hurt. This runs after the building's own
    // damage, so the step that brings it down still burns a tank beside it.
    const int foe = 1 - building.fire_side;
    if (tanks[foe].hp > 0 && box_of(object).real().grown(FIRE_REACH).contains(tanks[foe].pos)) {
      const double dps = tables_->elements[building.fire_element].at(building.fire_level).dps;
      damage_over_time(building.fire_acc, foe, dps, dt, building.fire_level);
    }
    return building.hp <= 0;
  });
}

// ── Items ───────────────────────────────────────────────────────────────────────────────────────

void DuelSim::step_items(double dt) {
  item_clock_ = count_down(item_clock_, dt);
  if (item_clock_ <= 0) {
    // The clock restarts whether or not an item finds room, so a full field waits a whole period
    // for the next try.
    item_clock_ = tables_->item_rules.every;
    spawn_item();
  }
  std::erase_if(items, [&](const DuelPickup& item) {
    // Side 0 is asked first and gets the item when both tanks are in reach. Returning true removes
    // it, so it can't be picked twice.
    for (int side = 0; side < 2; ++side) {
      if (tanks[side].hp <= 0 || tanks[side].pos.distance(item.pos) > tables_->item_rules.pick)
        continue;
      pick(side, tables_->items[item.kind]);
      raise(DuelEventName::find("pick_" + tables_->items[item.kind].id), item.pos, side, 0);
      return true;
    }
    return false;
  });
}

void DuelSim::spawn_item() {
  if (static_cast<int>(items.size()) >= tables_->item_rules.max) return;
  std::vector<Vec2> free;
  for (const Vec2 spot : map_->item_spots) {
    const auto near = [&](const DuelPickup& item) { return item.pos.distance(spot) < ITEM_ROOM; };
    if (grid_.fits(spot, tables_->largest_bound / 2) && std::ranges::none_of(items, near))
      free.push_back(spot);
  }
  if (free.empty()) return;
  double total = 0;
  for (const DuelItem& item : tables_->items) total += item.weight;
  // A weighted draw: with weights 3 and 1, a roll of 3.2 drops to 0.2 and then -0.8, which picks
  // the second item. If no weight takes the roll below zero, the first kind stands.
  double roll = random_.unit() * total;
  int kind = 0;
  for (size_t i = 0; i < tables_->items.size(); ++i) {
    roll -= tables_->items[i].weight;
    if (roll < 0) {
      kind = static_cast<int>(i);
      break;
    }
  }
  // The kind is drawn before the place, and the early returns above draw nothing. Changing that
  // order changes what the same random sequence yields.
  items.push_back({kind, free[random_.below(static_cast<int64_t>(free.size()))]});
}

void DuelSim::pick(int side, const DuelItem& item) {
  DuelTankState& tank = tanks[side];
  DuelFightStats& booked = stats[side];
  if (item.star > 0) {
    // The tank keeps its damage and gains what the higher star has more.
    const int before = max_hp(tank);
    tank.star = std::min(STARS, tank.star + item.star);
    tank.hp += max_hp(tank) - before;
  }
  if (item.hp > 0) {
    // Stars come first, so healing counts against the raised maximum. With 950 of 1000 points, an
    // item worth 100 heals and books 50.
    const int healed = std::clamp(max_hp(tank) - tank.hp, 0, item.hp);
    tank.hp += healed;
    booked.healed += healed;
  }
  apply_effect(tank, item.effect);
  // The index comes from the address, so the item must be a reference into the tables' own list; a
  // copy would index out of bounds.
  ++booked.picked[&item - tables_->items.data()];
}

}  // namespace kelbrin
