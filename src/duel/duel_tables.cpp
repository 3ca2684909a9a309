/*
 * Turns loosely typed records of numbers into the typed tables a duel runs on, and answers
 * questions about them. `make` lays a change set over the numbers of the content and hands the
 * result to the constructor, which reads the rules, then the kinds, then bakes the formula results
 * per tank and star. That order matters: tanks and items refer to effects by position, and baking
 * needs rules, tanks and weapons. Queries return a baked result where one fits and otherwise run
 * the formula again. `result_problem` tries custom formulas on values taken from the finished
 * tables.
 */
#include "duel/duel_tables.h"

#include <cmath>

#include "core/format.h"
#include "duel/duel_numbers.h"
#include "duel/duel_table.h"
#include "game/rules/arena_rules.h"

namespace kelbrin {

namespace {

// Reads one row of a section. What is missing or no number takes the default; nothing exceeds what
// tuning allows, so that no module can make a step endless.
class RowReader {
 public:
  RowReader(const View<>& numbers, std::string_view section, std::string_view row)
      : RowReader(section, row, numbers.dict(section).dict(row)) {}
  // Serves rows that come out of a list and so have no name of their own. Section and row then
  // serve to find the limits, while the values come from `data`.
  RowReader(std::string_view section, std::string_view row, View<> data)
      : section_(section), row_(row), data_(std::move(data)) {}

  // Clamps to 0 from below and to the limit of this key, or to 1e6 where it has none. With a limit
  // of 20, 35 becomes 20 and -3 becomes 0. The default passes through the same clamp, so a default
  // above the limit is cut as well.
  double num(std::string_view key, double otherwise = 0) const {
    const duel_numbers::Limit* limit = duel_numbers::limit(section_, row_, key);
    return std::clamp(data_[key].finite(otherwise), 0.0, limit ? limit->high : 1e6);
  }
  // Drops the fraction, so 2.9 gives 2. Without a limit the ceiling of 1e6 still fits an int.
  int whole(std::string_view key, int otherwise = 0) const {
    return static_cast<int>(num(key, otherwise));
  }
  bool on(std::string_view key) const { return num(key) >= 0.5; }
  std::string_view text(std::string_view key) const { return data_.view(key); }
  // Keeps the section and row of the outer record, so a key in a nested dict gets the limit that
  // the same key has in the outer row.
  RowReader inner(std::string_view key) const { return {section_, row_, data_.dict(key)}; }
  bool has_dict(std::string_view key) const { return data_[key].is_dict(); }
  bool flag(std::string_view key) const { return data_.flag(key); }

 private:
  // Views, not copies: the strings passed in must outlive the reader.
  std::string_view section_, row_;
  View<> data_;
};

// Linear search; with duplicate ids the first entry wins, and -1 means there is none.
template <class T>
int position(const std::vector<T>& entries, std::string_view id) {
  for (size_t i = 0; i < entries.size(); ++i) {
    if (entries[i].id == id) return static_cast<int>(i);
  }
  return -1;
}

// The floors come on top of the reader's own lower bound of 0: a tank has at least 1 hit point and
// a weight above zero. `weapons` stays zeroed here and is filled in by `read_kinds`.
DuelTank tank_of(const RowReader& row, std::string_view id) {
  return {.id = std::string(id),
          .hp = std::max(1.0, row.num("hp", 100)),
          .star_hp = row.num("star_hp"),
          .speed = row.num("speed", 1),
          .turn = row.num("turn", 1),
          .tower = row.num("tower", 1),
          .damage = row.num("damage", 1),
          .length = row.num("length", 1),
          .width = row.num("width", 1),
          .bound = row.num("bound", 1),
          .weight = std::max(0.01, row.num("weight", 1)),
          .element = row.whole("element")};
}

// Looks up element and effects by position in `tables`, so both lists must be complete before the
// first weapon is read; otherwise the lookups give -1.
DuelWeapon weapon_of(const RowReader& row, const DuelTables& tables, std::string_view id,
                     double default_speed, double default_range) {
  // The lower bounds keep the simulation moving. A shell ends by its flown distance at the latest,
  // so a speed of 0 would leave it in the air for good, and counts below 1 would fire nothing.
  // `charges` stays within 1 and MOST_CHARGES because it sets how many loads of a tank are used.
  DuelWeapon weapon{.id = std::string(id),
                    .dmg = row.num("dmg"),
                    .reload = std::max(0.05, row.num("reload", 1)),
                    .shots = std::max(1, row.whole("shots", 1)),
                    .volley = std::max(1, row.whole("volley", 1)),
                    .charges = std::clamp(row.whole("charges", 1), 1, DuelWeapon::MOST_CHARGES),
                    .gap = std::max(0.01, row.num("gap", 0.15)),
                    .speed = std::max(0.5, row.num("speed", default_speed)),
                    .range = row.num("range", default_range),
                    .burst = std::string(row.text("burst")),
                    .radius = row.num("radius"),
                    .fuse = row.num("fuse"),
                    .beam = row.flag("beam"),
                    .length = row.num("length"),
                    .width = row.num("width"),
                    .burn = row.num("burn"),
                    .jet = row.has_dict("jet"),
                    .zone = row.has_dict("zone"),
                    .element = tables.element_slot(row.text("element")),
                    .level = std::max(1, row.whole("level", 1)),
                    .effect = tables.effect_index(row.text("effect")),
                    .hit_effect = tables.effect_index(row.text("hit_effect"))};
  // Without an "edge" of its own the blast gets the full damage as its edge value. This needs
  // `dmg`, so it comes after the initializer.
  weapon.edge = row.num("edge", weapon.dmg);
  weapon.zone_radius = row.inner("zone").num("radius");
  // Any other text, or none, leaves the pattern at LINE.
  if (row.text("pattern") == "double") weapon.pattern = DuelWeapon::Pattern::DOUBLE;
  if (row.text("pattern") == "fan") weapon.pattern = DuelWeapon::Pattern::FAN;
  const RowReader jet = row.inner("jet");
  // A weapon without a "jet" dict still gets a speed here, taken from the shell default. The floor
  // matters for the same reason as with shells: a puff ends by the distance its own speed has
  // covered.
  weapon.jet_speed = std::max(0.5, jet.num("speed", default_speed));
  weapon.near = jet.num("near");
  weapon.far = jet.num("far");
  weapon.carry = jet.num("carry");
  // An empty text keeps "shell" from the struct. The three values below are copied out of the
  // battle table, so a shot needs no search by name.
  if (!row.text("charge").empty()) weapon.charge = row.text("charge");
  const DuelTable::Charge& charge = DuelTable::charge(weapon.charge);
  weapon.buildings = charge.buildings;
  weapon.pierces = charge.pierce;
  weapon.ignites = charge.ignites;
  return weapon;
}

// Each missing key falls back to the same field of `otherwise`, which lets a level row state just
// what differs from the base. Armor stays at 0.01 or more, while speed may be 0.
DuelEffect::Level effect_level(const RowReader& row, const DuelEffect::Level& otherwise) {
  return {.time = row.num("time", otherwise.time),
          .speed = row.num("speed", otherwise.speed),
          .armor = std::max(0.01, row.num("armor", otherwise.armor)),
          .dps = row.num("dps", otherwise.dps)};
}

}  // namespace

// Formulas are no part of the numbers record, so their block is taken from the change set and
// passed separately.
std::shared_ptr<const DuelTables> DuelTables::make(const Content& content, const View<>& changes) {
  Dict numbers = duel_numbers::make(content);
  duel_numbers::apply(numbers, changes);
  return std::make_shared<const DuelTables>(content, numbers, changes.dict("formulas"));
}

DuelTables::DuelTables(const Content& content, const View<>& numbers, const View<>& block)
    : formulas(block) {
  read_rules(numbers);
  read_kinds(content, numbers);
  // Must come last: it reads `move`, `tanks`, `weapons` and `formulas`.
  bake();
}

void DuelTables::read_rules(const View<>& numbers) {
  const RowReader moves(numbers, "base", "move"), spawn(numbers, "base", "items");
  move = {.speed = moves.num("speed"),
          .turn = moves.num("turn"),
          .tower = moves.num("tower"),
          .reverse = moves.num("reverse"),
          .dead = moves.num("dead")};
  // An interval of 0 between items is ruled out by the floor of 0.05.
  item_rules = {.every = std::max(0.05, spawn.num("every")),
                .first = spawn.num("first"),
                .pick = spawn.num("pick"),
                .max = spawn.whole("max")};
  const RowReader shots(numbers, "shot", "shot"), switches(numbers, "shot", "bot"),
      lags(numbers, "shot", "lag");
  shot = {.pad = shots.num("pad"),
          .beam_pad = shots.num("beam_pad"),
          .beam_width = shots.num("beam_width"),
          .charge = shots.num("charge"),
          .muzzle = shots.num("muzzle")};
  bot = {.full = switches.on("full"), .idle = switches.on("idle")};
  lag = {.on = lags.on("on"), .max = lags.num("max")};
  // The position in BOT_NAMES is the tier: `bots[0]` is read from the "novice" row and `bots[3]`
  // from "ace".
  for (size_t i = 0; i < bots.size(); ++i) {
    const RowReader row(numbers, "bots", BOT_NAMES[i]);
    bots[i] = {.from = row.num("from"),
               .miss = row.num("miss"),
               .react = row.num("react"),
               .beam = row.num("beam"),
               .grab = row.num("grab"),
               .hide = row.num("hide"),
               .zone = row.num("zone"),
               .skirt = row.num("skirt"),
               .cut = row.num("cut"),
               .dodge = row.num("dodge"),
               .seek = row.num("seek"),
               .hold = row.num("hold"),
               .strafe = row.num("strafe")};
  }
}

void DuelTables::read_kinds(const Content& content, const View<>& numbers) {
  for (const EffectKind& kind : content.effects.kinds) {
    DuelEffect effect{.id = kind.id, .stack = kind.stack, .levelled = kind.levels.has_value()};
    // The base row fills all six levels first, so a level without a row in "buffs" behaves like
    // level 0.
    effect.levels.fill(effect_level(RowReader(numbers, "effects", kind.id), {}));
    const Views<> rows = numbers.dict("buffs").list(kind.id);
    // Row 0 describes level 1, hence the shift by one. Rows after the fifth are ignored, as
    // `levels` has no place for them.
    for (size_t i = 0; i < rows.size() && i < 5; ++i) {
      const RowReader row("buffs", kind.id, rows[static_cast<int64_t>(i)].dict());
      effect.levels[i + 1] = effect_level(row, effect.levels[0]);
    }
    effects.push_back(std::move(effect));
  }
  for (const ElementKind& kind : content.elements.kinds) {
    // Needs the effects read above. The level rows start at level 1 in slot 0, which is what
    // `DuelElement::at` expects.
    DuelElement element{.id = kind.id, .buff = effect_index(kind.buff)};
    const Views<> rows = numbers.dict("elements").list(kind.id);
    for (size_t i = 0; i < element.levels.size(); ++i) {
      const RowReader row("elements", kind.id, rows[static_cast<int64_t>(i)].dict());
      element.levels[i] = {.time = row.num("time", 1),
                           .dps = row.num("dps"),
                           .size = row.num("size", 1),
                           .effect = effect_index(row.text("effect"))};
    }
    elements.push_back(std::move(element));
  }
  const RowReader shells(numbers, "base", "shell");
  for (const TankKind& kind : content.tanks.kinds) {
    DuelTank tank = tank_of(RowReader(numbers, "tanks", kind.id), kind.id);
    for (size_t star = 0; star < tank.weapons.size(); ++star) {
      const std::string& id = kind.weapons[star].id;
      // Taken before the push, so it is the position the new weapon gets. Each tank adds five in
      // star order: star 3 of the tank at position 2 has weapon 2 * 5 + 2 = 12.
      tank.weapons[star] = static_cast<int>(weapons.size());
      weapons.push_back(weapon_of(RowReader(numbers, "weapons", id), *this, id,
                                  shells.num("speed", 11), shells.num("range", 14)));
    }
    // The first tank replaces the initial 1, so the result can also be below 1.
    largest_bound = tanks.empty() ? tank.bound : std::max(largest_bound, tank.bound);
    tanks.push_back(std::move(tank));
  }
  const View<> item_rows = numbers.dict("items");
  for (const auto& [id, data] : item_rows) {
    const RowReader row("items", id, data.dict());
    items.push_back({.id = std::string(id),
                     .stat = std::string(row.text("stat")),
                     .star = row.whole("star"),
                     .hp = row.whole("hp"),
                     .effect = effect_index(row.text("effect")),
                     .weight = row.num("weight", 1)});
  }
}

// The order of the pushes is the index that `baked()` computes: tank by tank, stars 1 to 5 within
// each. Star 2 of the tank at position 3 lies at 3 * 5 + 2 - 1 = 16. Speed is baked with an
// effects factor of 1, and hit points are rounded and held at 1 or more.
void DuelTables::bake() {
  for (const DuelTank& tank : tanks) {
    for (int star = 1; star <= STARS; ++star) {
      const double n = star;
      const DuelWeapon& own = weapons[tank.weapons[star - 1]];
      baked_.push_back({
          .hp = std::max(1, static_cast<int>(to_nearest(
                                formulas.value(Formula::HP, {tank.hp, tank.star_hp, n})))),
          .turn = formulas.value(Formula::TURN, {move.turn, tank.turn, tank.speed, n}),
          .tower = formulas.value(Formula::TOWER, {move.tower, tank.tower, tank.turn, n}),
          .speed = formulas.value(Formula::SPEED, {move.speed, tank.speed, tank.hp, n, 1}),
          .damage = formulas.value(Formula::DAMAGE, {own.dmg, tank.damage, n}),
      });
    }
  }
}

// Turns the -1 of an unknown id into 0, the first tank; `has_tank` tells the two cases apart.
int DuelTables::tank_index(std::string_view id) const {
  return std::max(0, position(tanks, id));
}
bool DuelTables::has_tank(std::string_view id) const {
  return position(tanks, id) >= 0;
}
int DuelTables::weapon_index(std::string_view id) const {
  return position(weapons, id);
}
int DuelTables::effect_index(std::string_view id) const {
  return position(effects, id);
}
int DuelTables::element_slot(std::string_view id) const {
  return position(elements, id);
}

double DuelTables::speed(int kind, int star, double effects_factor) const {
  // The exact comparison is enough: a factor that misses 1 by a rounding error just takes the
  // longer way through the formula, with the same inputs otherwise.
  if (effects_factor == 1) return baked(kind, star).speed;
  const DuelTank& tank = tanks[kind];
  return formulas.value(Formula::SPEED,
                        {move.speed, tank.speed, tank.hp,
                         static_cast<double>(std::clamp(star, 1, STARS)), effects_factor});
}

// The baked value belongs to the weapon of this very star; any other weapon goes through the
// formula with its own `dmg`. The result is not rounded, so flames can build up fractions while
// shells and beams round it themselves.
double DuelTables::damage(int kind, int star, int weapon) const {
  if (weapon == weapon_id(kind, star)) return baked(kind, star).damage;
  return formulas.value(Formula::DAMAGE, {weapons[weapon].dmg, tanks[kind].damage,
                                          static_cast<double>(std::clamp(star, 1, STARS))});
}

int DuelTables::armor(double hit, double armor, int star) const {
  return static_cast<int>(
      to_nearest(formulas.value(Formula::ARMOR, {hit, armor, static_cast<double>(star)})));
}

int DuelTables::blast(const DuelWeapon& weapon, double hit, double distance) const {
  // A weapon without a radius counts as 1, so a formula that divides by the radius does not meet
  // zero.
  const double radius = weapon.radius > 0 ? weapon.radius : 1;
  return static_cast<int>(
      to_nearest(formulas.value(Formula::BLAST, {weapon.dmg, weapon.edge, radius, distance, hit})));
}

int DuelTables::bot_stars(int number) const {
  return static_cast<int>(
      to_nearest(formulas.value(Formula::BOTSTARS, {static_cast<double>(number)})));
}

// 1 and every other value that an effect can have, in order.
std::vector<double> DuelTables::factors(double DuelEffect::Level::* member) const {
  // Starts with 1 for a tank without effects. Duplicates are dropped so that `result_problem`
  // tries each value once.
  std::vector<double> found = {1};
  for (const DuelEffect& effect : effects) {
    for (const DuelEffect::Level& level : effect.levels) {
      if (std::ranges::find(found, level.*member) == found.end()) found.push_back(level.*member);
    }
  }
  return found;
}

std::string DuelTables::result_problem() const {
  std::string problem;
  const auto test = [&](Formula formula, std::initializer_list<double> values) {
    // Once a problem is noted, later calls compute nothing, so the first one found is reported. A
    // formula that yields no value here is passed over.
    const auto result = problem.empty() ? formulas.custom(formula, values) : std::nullopt;
    if (!result) return;
    // Indexing by the enum value requires the list of formulas to keep the order of the enum.
    const FormulaRow& row = DuelFormulas::list()[static_cast<size_t>(formula)];
    // Has to precede the range test, because NaN compares false with both bounds and would slip
    // through.
    if (!std::isfinite(*result)) {
      problem = fill("формула %s: итог не число", {row.id});
    } else if (*result < row.low || *result > row.high) {
      problem = fill("формула %s: итог %s вне границ %s…%s",
                     {row.id, fixed(*result, 2), row.low, row.high});
    }
  };
  const std::vector<double> speeds = factors(&DuelEffect::Level::speed),
                            armors = factors(&DuelEffect::Level::armor);
  for (size_t kind = 0; kind < tanks.size(); ++kind) {
    const DuelTank& tank = tanks[kind];
    for (int star = 1; star <= STARS; ++star) {
      const double n = star;
      const DuelWeapon& own = weapons[tank.weapons[star - 1]];
      // The hit for the armor and blast tests is the plain product, rounded, not the result of a
      // custom damage formula.
      const double hit = std::round(own.dmg * tank.damage);
      for (const double factor : speeds)
        test(Formula::SPEED, {move.speed, tank.speed, tank.hp, n, factor});
      test(Formula::TURN, {move.turn, tank.turn, tank.speed, n});
      test(Formula::TOWER, {move.tower, tank.tower, tank.turn, n});
      test(Formula::HP, {tank.hp, tank.star_hp, n});
      test(Formula::DAMAGE, {own.dmg, tank.damage, n});
      for (const double factor : armors) test(Formula::ARMOR, {hit, factor, n});
      // Tries the centre, the middle and the rim of a blast: a radius of 4 gives distances 0, 2
      // and 4. Weapons without a radius are skipped.
      for (const double share : {0.0, 0.5, 1.0}) {
        if (own.radius > 0)
          test(Formula::BLAST, {own.dmg, own.edge, own.radius, own.radius * share, hit});
      }
    }
  }
  for (int n = 1; n <= ArenaRules::BOT_COUNT; ++n)
    test(Formula::BOTSTARS, {static_cast<double>(n)});
  return problem;
}

}  // namespace kelbrin
