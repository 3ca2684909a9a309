#include "duel/duel_snapshot.h"

#include <algorithm>

#include "duel/duel_sim.h"

namespace kelbrin {

namespace {

constexpr int64_t MOST_EVENTS = int64_t{1} << 53;  // numbers of a match stay below

// Nothing in a fight is larger: views count such numbers in whole ones.
double finite(const Value& value, double otherwise = 0) {
  constexpr double MOST = 1e9;
  const double number = value.num(otherwise);
  return std::isfinite(number) ? std::clamp(number, -MOST, MOST) : otherwise;
}
// No map is larger: a wild number must not carry anything out of reach.
Vec2 point(const Value& x, const Value& y) {
  constexpr double FAR = 1000;
  return {std::clamp(finite(x), -FAR, FAR), std::clamp(finite(y), -FAR, FAR)};
}
int small(const Value& value, int otherwise = 0) {
  return static_cast<int>(std::clamp<int64_t>(value.whole(otherwise), -1'000'000, 1'000'000));
}
int side_of(const Value& value) {
  return std::clamp(small(value), 0, 1);
}
int star_of(const Value& value) {
  return std::clamp(small(value, 1), 1, 5);
}

List tank_row(const DuelTankState& tank, const DuelWeapon& weapon) {
  List row{snap_milli(tank.pos.x),
           snap_milli(tank.pos.y),
           snap_milli(tank.heading),
           snap_milli(tank.turret),
           tank.hp,
           snap_milli(tank.reload),
           tank.star};
  for (const RunningEffect& effect : tank.effects) row.add(snap_milli(effect.left));
  row.add(snap_milli(tank.charge));
  row.add(snap_milli(tank.charge_dir));
  row.add(snap_milli(tank.burn));
  row.add(tank.burn_hit ? 1 : 0);
  for (const RunningEffect& effect : tank.effects) row.add(effect.level);
  for (int i = 0; weapon.charges > 1 && i < weapon.charges; ++i) row.add(snap_milli(tank.loads[i]));
  return row;
}

DuelSnapshot::Tank read_tank(const Views<>& row, int effects) {
  // Positions of the columns behind the effects.
  const int charge = 7 + effects, level = charge + 4, loads = level + effects;
  const auto size = static_cast<int>(row.size());
  DuelSnapshot::Tank tank{.pos = point(row[0], row[1]),
                          .heading = finite(row[2]),
                          .turret = finite(row[3]),
                          .hp = small(row[4]),
                          .reload = finite(row[5]),
                          .star = star_of(row[6])};
  tank.effects.resize(effects);
  for (int i = 0; i < effects; ++i) {
    tank.effects[i].left = std::max(0.0, finite(row[7 + i]));
    tank.effects[i].level = std::clamp(small(row[level + i]), 0, 5);
  }
  if (size > charge + 1) {
    tank.charge = finite(row[charge]);
    tank.charge_dir = finite(row[charge + 1]);
  }
  if (size > charge + 3) {
    tank.burn = finite(row[charge + 2]);
    tank.burn_hit = finite(row[charge + 3]) != 0;
  }
  for (int i = loads; i < std::min(size, loads + DuelWeapon::MOST_CHARGES); ++i)
    tank.loads.push_back(finite(row[i]));
  return tank;
}

std::vector<int> whole_list(const Value& value) {
  std::vector<int> numbers;
  for (const Value& entry : value.list()) numbers.push_back(small(entry, -1));
  return numbers;
}

}  // namespace

double snap_milli(double value) {
  return std::floor(value * 1000 + 0.5) / 1000;
}

List DuelSnapshot::event_row(const DuelEvent& event, const DuelTables& tables) {
  List row{std::string_view(event.kind), snap_milli(event.at.x), snap_milli(event.at.y), event.side,
           event.star};
  if (event.to) {
    row.add(snap_milli(event.to->x));
    row.add(snap_milli(event.to->y));
  }
  if (event.zone) {
    row.add(snap_milli(event.zone->radius));
    row.add(tables.elements[event.zone->element].id);
    row.add(event.zone->level);
  }
  if (event.stage) {
    row.add(event.stage->object);
    row.add(event.stage->stage);
  }
  return row;
}

std::optional<DuelEvent> DuelSnapshot::read_event(const Value& value, const DuelTables& tables) {
  const Views<> row = value.list();
  if (row.size() < 4 || !row[0].is_text()) return {};
  DuelEvent event{.kind = DuelEventName::find(row[0].view()),
                  .at = point(row[1], row[2]),
                  .side = std::clamp(small(row[3], -1), -1, 1),
                  .star = std::clamp(small(row[4]), 0, 5)};
  if (event.kind == "stage") {
    if (row.size() >= 7) event.stage = DuelEvent::Stage{small(row[5], -1), small(row[6])};
  } else if (row.size() >= 7) {
    event.to = point(row[5], row[6]);
  }
  if (const int element = row.size() >= 10 ? tables.element_slot(row[8].view()) : -1;
      element >= 0) {
    event.zone = DuelEvent::Zone{std::clamp(finite(row[7]), 0.0, 30.0), element,
                                 std::clamp(small(row[9]), 1, 5)};
  }
  return event;
}

Dict DuelSim::snapshot() const {
  Edit<Wire::DuelSnapshot> record{{"tanks", List{tank_row(tanks[0], weapon_of(tanks[0])),
                                                 tank_row(tanks[1], weapon_of(tanks[1]))}}};
  List shell_rows, event_rows, item_rows;
  for (const DuelShell& shell : shells) {
    shell_rows.add(List{snap_milli(shell.pos.x), snap_milli(shell.pos.y), snap_milli(shell.dir.x),
                        snap_milli(shell.dir.y), shell.side, shell.star});
  }
  for (const DuelEvent& event : events) event_rows.add(DuelSnapshot::event_row(event, *tables_));
  for (const DuelPickup& item : items) {
    const auto kind = std::ranges::find(ITEM_KINDS, tables_->items[item.kind].id) - ITEM_KINDS;
    item_rows.add(List{kind, snap_milli(item.pos.x), snap_milli(item.pos.y)});
  }
  record.set("shells", shell_rows);
  record.set("ev", event_rows);
  record.set("win", winner);
  record.set("items", item_rows);
  record.set("go", snap_milli(start_in));
  record.set("time", snap_milli(time));

  List stages;
  for (size_t n = 0; n < buildings.size(); ++n) {
    if (buildings[n].stage == 0) continue;
    stages.add(n);
    stages.add(buildings[n].stage);
  }
  if (!stages.empty()) record.set("st", stages);
  if (!burning.empty()) {
    List fires;
    for (const int object : burning) fires.add(object);
    record.set("bf", fires);
  }
  if (tanks[0].shoved != Vec2{} || tanks[1].shoved != Vec2{}) {
    record.set("sh", List{snap_milli(tanks[0].shoved.x), snap_milli(tanks[0].shoved.y),
                          snap_milli(tanks[1].shoved.x), snap_milli(tanks[1].shoved.y)});
  }
  return record.handle();
}

std::optional<DuelSnapshot> DuelSnapshot::read(const View<Wire::DuelSnapshot>& record,
                                               const DuelTables& tables) {
  const Views<> rows = record.list("tanks");
  if (rows.size() < 2) return {};
  DuelSnapshot state;
  for (int side = 0; side < 2; ++side) {
    state.tanks[side] = read_tank(rows[side].list(), static_cast<int>(tables.effects.size()));
  }
  for (const Value& value : record.list("shells")) {
    const Views<> row = value.list();
    if (row.size() < 5) continue;
    state.shells.push_back({point(row[0], row[1]),
                            {finite(row[2]), finite(row[3])},
                            side_of(row[4]),
                            star_of(row[5])});
  }
  for (const Value& value : record.list("items")) {
    const Views<> row = value.list();
    if (row.size() < 3) continue;
    const int kind =
        std::clamp(small(row[0]), 0, static_cast<int>(std::size(DuelSim::ITEM_KINDS)) - 1);
    state.items.push_back({DuelSim::ITEM_KINDS[kind], point(row[1], row[2])});
  }
  // A row that is no event still has its number.
  for (const Value& value : record.list("ev"))
    state.events.push_back(read_event(value, tables).value_or(DuelEvent{}));
  state.first_event = std::clamp<int64_t>(record.whole("e0", -1), -1, MOST_EVENTS);
  state.winner = std::clamp(small(record["win"], -1), -1, 1);
  state.start_in = finite(record["go"]);
  if (record.has("time")) state.time = finite(record["time"]);
  state.stages = whole_list(record["st"]);
  state.burning = whole_list(record["bf"]);
  if (const Views<> shoved = record.list("sh"); shoved.size() == 4) {
    for (int side = 0; side < 2; ++side)
      state.shoved[side] = point(shoved[2 * side], shoved[2 * side + 1]);
  }
  if (const Views<> ack = record.list("ack");
      ack.size() == 2 && ack[0].is_number() && ack[1].is_number()) {
    state.ack = {ack[0].whole(), ack[1].whole()};
  }
  if (const Views<> ping = record.list("ping"); ping.size() == 2)
    state.ping = {small(ping[0], -1), small(ping[1], -1)};
  state.n = record.whole("n");
  return state;
}

void DuelSnapshot::Tank::apply_condition(DuelTankState& tank) const {
  tank.hp = hp;
  tank.star = star;
  tank.effects = effects;
  tank.charge = charge;
  tank.charge_dir = charge_dir;
  tank.burn = burn;
  tank.burn_hit = burn_hit;
}

void DuelSnapshot::Tank::apply_pose(DuelTankState& tank) const {
  tank.pos = pos;
  tank.heading = heading;
  tank.turret = turret;
}

std::span<const DuelEvent> DuelEventsSeen::take_new(const DuelSnapshot& state) {
  if (state.first_event < 0) return state.events;
  const auto count = static_cast<int64_t>(state.events.size());
  const int64_t seen = std::clamp<int64_t>(next_ - state.first_event, 0, count);
  next_ = std::max(next_, state.first_event + count);
  return std::span(state.events).subspan(seen);
}

Vec2 DuelSim::quantize(Vec2 point, const DuelTankState& tank) const {
  const auto candidates = [](double value) {
    return std::array{snap_milli(value), std::floor(value * 1000) / 1000,
                      std::ceil(value * 1000) / 1000};
  };
  for (const double x : candidates(point.x)) {
    for (const double y : candidates(point.y)) {
      if (grid_.fits({x, y}, tank.heading, kind_of(tank))) return {x, y};
    }
  }
  return point;
}

Dict DuelFightStats::record(const DuelTables& tables) const {
  List rows;
  for (const auto& star : by) rows.add(List{star[SHOTS], star[SHELLS], star[HITS], star[DMG]});
  Dict result{{"shots", shots}, {"shells", shells}, {"hits", hits}, {"dmg", dmg},
              {"taken", taken}, {"healed", healed}, {"by", rows}};
  for (size_t i = 0; i < tables.items.size() && i < picked.size(); ++i)
    result.set(tables.items[i].stat, picked[i]);
  return result;
}

}  // namespace kelbrin
