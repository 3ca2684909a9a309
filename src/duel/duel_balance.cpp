/*
 * Holds the one live set of duel numbers and serves reads, single edits, whole change sets and
 * their checks. Access goes through live, which rebuilds the state when the content object
 * changes; tables builds DuelTables from it on demand and keeps them until a number changes.
 * Whatever alters the numbers must therefore drop or replace those tables. diff, effective and
 * apply share one form, the differences from the base plus a formulas block. apply does not call
 * problem, so a set that may be refused has to be checked first.
 */
#include "duel/duel_balance.h"

#include <algorithm>
#include <cmath>

#include "core/format.h"
#include "duel/duel_numbers.h"

namespace kelbrin::DuelBalance {

namespace {

// base has the numbers as the content gives them, now the tuned ones, and formulas the changed
// formulas in use. content is also the key that tells whether the rest still fits.
struct Live {
  std::shared_ptr<const Content> content;
  Dict base, now;
  View<> formulas;
  std::shared_ptr<const DuelTables> tables;  // null after a change
};

// New content brings its own numbers; those of the program keep their tuning.
Live& live() {
  static Live state;
  const auto& content = Modules::content();
  // Compares pointers: another content object with equal numbers still causes a rebuild.
  if (state.content == content) return state;
  const View<> before = state.now;
  state.content = content;
  state.base = duel_numbers::make(*content);
  state.now = duel_numbers::make(*content);
  // Built-in sections are carried over whole; tuning of the other sections goes with the old
  // content. The formulas stay as they were.
  for (const std::string_view section : duel_numbers::SECTIONS) {
    if (duel_numbers::is_built_in(section) && before.has(section))
      state.now.set(section, before[section]);
  }
  state.tables = nullptr;
  return state;
}

// A block with neither texts nor variables counts as no change, which keeps it out of diffs.
bool has_formulas(const View<>& block) {
  return !block.dict("text").empty() || !block.dict("vars").empty();
}

Dict difference(const View<>& numbers, const View<>& base, const View<>& formulas) {
  Dict changes = duel_numbers::difference(numbers, base);
  if (has_formulas(formulas)) changes.set(FORMULAS, formulas.deep_copy());
  return changes;
}

// ── Checks of a change set ──────────────────────────────────────────────────────────────────────

std::string number_problem(std::string_view section, std::string_view row, std::string_view key,
                           const Value& value) {
  const std::string where = fill("%s.%s.%s", {section, row, key});
  if (!duel_numbers::find(live().base, section, row, key))
    return fill("unknown number %s", {where});
  const duel_numbers::Limit* limit = duel_numbers::limit(section, row, key);
  if (!limit) return fill("no limits for %s", {where});
  // Must come before the range check: NaN is neither below low nor above high and would pass it.
  if (!value.is_number() || !std::isfinite(value.num())) return fill("%s: not a number", {where});
  if (value.num() < limit->low || value.num() > limit->high) {
    return fill("%s: must be from %s to %s", {where, limit->low, limit->high});
  }
  // Judged by value, so 3.0 passes and 3.5 does not.
  if (limit->whole && value.num() != std::floor(value.num())) {
    return fill("%s: must be a whole number", {where});
  }
  return {};
}

// Rows and keys are looked up in the base, so a set can change what exists but never add to it.
// The first reason found ends the check.
std::string section_problem(std::string_view section, const Value& value) {
  const auto known = std::ranges::find(duel_numbers::SECTIONS, section);
  if (known == std::end(duel_numbers::SECTIONS) || !value.is_dict())
    return fill("unknown section %s", {section});
  const View<> rows = value.dict(), base_rows = live().base.dict(section);
  for (const auto& [row, keys] : rows) {
    if (!keys.is_dict() || !base_rows.has(row)) return fill("unknown row %s.%s", {section, row});
    const View<> entries = keys.dict();
    for (const auto& [key, number] : entries) {
      if (std::string reason = number_problem(section, row, key, number); !reason.empty())
        return reason;
    }
  }
  return {};
}

// Judges the ladder as the set would leave it, with the base value, not the live one, where the
// set is silent, since apply starts from the untuned numbers too. With a base of 0, 100, 200,
// raising only the second to 200 is refused at the third tier.
std::string ladder_problem(const View<>& changes) {
  // Below zero, so that the first tier may start at 0.
  double before = -1;
  for (const std::string_view tier : DuelTables::BOT_NAMES) {
    const Value* base = duel_numbers::find(live().base, "bots", tier, "from");
    const double from = changes.dict("bots").dict(tier).num("from", base ? base->num() : 0);
    if (from <= before) return fill("bots: from must grow along the ladder (%s)", {tier});
    before = from;
  }
  return {};
}

// Section → row → every number with its path.
Dict flat(const View<>& numbers) {
  Dict result;
  for (const std::string_view section : duel_numbers::SECTIONS) {
    Dict flat_rows;
    const View<> rows = numbers.dict(section);
    for (const auto& [row, members] : rows) {
      Dict keys;
      duel_numbers::each_number(
          members, [&](const std::string& key, double number) { keys.set(key, number); });
      flat_rows.set(row, keys);
    }
    // Set even without rows, so that the result has every known section.
    result.set(section, flat_rows);
  }
  return result;
}

}  // namespace

// Several edits in a row cost one build, at the next call. The pointer is shared: whoever holds it
// keeps those tables after the state has dropped its own.
std::shared_ptr<const DuelTables> tables() {
  Live& state = live();
  if (!state.tables)
    state.tables = std::make_shared<const DuelTables>(*state.content, state.now, state.formulas);
  return state.tables;
}

double value(std::string_view section, std::string_view row, std::string_view key) {
  const Value* found = duel_numbers::find(live().now, section, row, key);
  return found ? found->num() : 0;
}

double base(std::string_view section, std::string_view row, std::string_view key) {
  const Value* found = duel_numbers::find(live().base, section, row, key);
  return found ? found->num() : 0;
}

void set_value(std::string_view section, std::string_view row, std::string_view key,
               double number) {
  duel_numbers::set(live().now, section, row, key, number);
  // The kept tables no longer match the numbers; the next call of tables builds new ones.
  live().tables = nullptr;
}

Dict diff() {
  return difference(live().now, live().base, live().formulas);
}

int64_t count() {
  return count_of(diff());
}

// Each key of a row counts once, as does each formula text and each variable: two numbers in one
// row and one text make 3.
int64_t count_of(const View<>& changes) {
  int64_t entries = 0;
  for (const std::string_view section : duel_numbers::SECTIONS) {
    const View<> rows = changes.dict(section);
    for (const auto& [row, keys] : rows) entries += static_cast<int64_t>(keys.dict().size());
  }
  const View<> formulas = changes.dict(FORMULAS);
  return entries +
         static_cast<int64_t>(formulas.dict("text").size() + formulas.dict("vars").size());
}

void apply(const View<>& changes) {
  Live& state = live();
  // Starts from the untuned numbers, so a second set replaces the first instead of adding to it,
  // and an empty one takes the tuning of the numbers back.
  state.now = duel_numbers::make(*state.content);
  duel_numbers::apply(state.now, changes);
  state.tables =
      std::make_shared<const DuelTables>(*state.content, state.now, changes.dict(FORMULAS));
  // Read back from the tables, so that diff reports the formulas as DuelFormulas holds them and
  // not as they were handed in. This is why the tables are built at once here.
  state.formulas = state.tables->formulas.block();
}

// Takes the steps of apply on numbers of its own, so the present tuning neither changes nor shows
// in the answer.
Dict effective(const View<>& changes) {
  Dict numbers = duel_numbers::make(*live().content);
  duel_numbers::apply(numbers, changes);
  return difference(numbers, live().base, DuelFormulas(changes.dict(FORMULAS)).block());
}

std::string problem(const View<>& changes) {
  for (const auto& [section, value] : changes) {
    if (section == FORMULAS) continue;
    if (std::string reason = section_problem(section, value); !reason.empty()) return reason;
  }
  if (std::string reason = ladder_problem(changes); !reason.empty()) return reason;
  if (!changes.has(FORMULAS)) return {};
  if (std::string reason = DuelFormulas::shape_problem(changes[FORMULAS]); !reason.empty())
    return reason;
  // Trial tables are built last, when the sections, the ladder and the shape of the formulas have
  // passed. They are separate from the live ones. A set without formulas never gets here.
  return DuelTables::make(*live().content, changes)->result_problem();
}

Dict sheet() {
  const Live& state = live();
  Dict limits;
  for (const duel_numbers::Limit& limit : duel_numbers::limits()) {
    // A range reads as [low, high], with "whole" as a third entry where fractions are refused.
    List range{limit.low, limit.high};
    if (limit.whole) range.add("whole");
    limits.own_dict(limit.section).set(limit.key, range);
  }
  List tanks, effects, elements, bots, formulas, functions;
  for (const TankKind& kind : state.content->tanks.kinds) {
    List weapons;
    for (const TankWeapon& weapon : kind.weapons)
      weapons.add(Dict{{"id", weapon.id}, {"name", weapon.name.value()}});
    tanks.add(Dict{{"id", kind.id}, {"name", kind.name.value()}, {"weapons", weapons}});
  }
  for (const EffectKind& kind : state.content->effects.kinds) effects.add(kind.id);
  for (const ElementKind& kind : state.content->elements.kinds) elements.add(kind.id);
  for (const std::string_view tier : DuelTables::BOT_NAMES) bots.add(tier);
  // Each formula is listed with its own text as base; now shows the same text unless a changed one
  // is in use.
  for (const FormulaRow& row : DuelFormulas::list()) {
    List variables;
    for (const std::string_view name : row.variables) variables.add(name);
    formulas.add(Dict{{"id", row.id},
                      {"base", row.text},
                      {"now", state.formulas.dict("text").text(row.id, row.text)},
                      {"lim", List{row.low, row.high}},
                      {"vars", variables}});
  }
  for (const std::string_view name : DuelFormulas::FUNCTIONS) functions.add(name);
  return {{"now", flat(state.now)},
          {"base", flat(state.base)},
          {"limits", limits},
          {"tanks", tanks},
          {"effects", effects},
          {"elements", elements},
          {"bots", bots},
          {"formulas", Dict{{"list", formulas},
                            {"vars", state.formulas.dict("vars").deep_copy()},
                            {"functions", functions},
                            {"var_limit", DuelFormulas::VAR_LIMIT}}}};
}

}  // namespace kelbrin::DuelBalance
