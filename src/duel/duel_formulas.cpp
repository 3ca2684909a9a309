/*
 * Checks, compiles and runs the texts behind the duel's numbers. The constructor passes a block
 * through shape_problem and keeps a copy only when nothing is wrong; then it compiles the default
 * text of every formula and, next to it, the block's text where there is one. value prefers the
 * block's text, holds its result within the row's limits and otherwise falls back to the default.
 * Checking, compiling and running share one order of names: a row's own variables, then the
 * block's.
 */
#include "duel/duel_formulas.h"

#include <algorithm>
#include <cmath>

#include "core/format.h"
#include "core/log.h"
#include "core/text.h"

namespace kelbrin {

namespace {

// run copies into an array of this size without checking, so no row may have more than 6 variables
// of its own; the longest has 5.
constexpr size_t MOST_VALUES = 6 + DuelFormulas::MAX_VARS;

bool is_letter_or_line(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_';
}

bool is_function(std::string_view name) {
  return std::ranges::find(DuelFormulas::FUNCTIONS, name) != std::end(DuelFormulas::FUNCTIONS);
}

std::vector<std::string> variable_names(const View<>& block) {
  return block.dict("vars").keys();
}

// Finds out what is wrong with a text in the words of the tuning sheet: signs and names, in reading
// order.
std::string text_problem(std::string_view text, std::span<const std::string_view> known) {
  if (text.empty()) return "формула пустая";
  if (character_count(text) > Expression::MOST_CHARACTERS) {
    return fill("длиннее %d знаков", {static_cast<int64_t>(Expression::MOST_CHARACTERS)});
  }
  size_t at = 0;
  const auto skip_blanks = [&] {
    while (at < text.size() && is_blank(text[at])) ++at;
  };
  const auto skip_digits = [&] {
    while (at < text.size() && is_digit(text[at])) ++at;
  };
  for (skip_blanks(); at < text.size(); skip_blanks()) {
    const size_t start = at;
    if (is_digit(text[at])) {
      // "2." passes as a number, ".5" does not: its dot is reported as a stray sign.
      skip_digits();
      if (at < text.size() && text[at] == '.') ++at;
      skip_digits();
    } else if (is_letter_or_line(text[at])) {
      while (at < text.size() &&
             (is_letter_or_line(text[at]) || is_digit(text[at]) || text[at] == '.'))
        ++at;
      const std::string_view name = text.substr(start, at - start);
      // Blanks may stand before the bracket, so "max (1, 2)" is a call. A function name without a
      // bracket is looked up as a variable and refused.
      skip_blanks();
      const bool call = at < text.size() && text[at] == '(';
      if (call && !is_function(name)) return fill("неизвестная функция: %s", {name});
      if (!call && std::ranges::find(known, name) == known.end()) {
        return fill("неизвестная переменная: %s", {name});
      }
    } else if (std::string_view("+-*/(),").find(text[at]) != std::string_view::npos) {
      ++at;
    } else {
      std::string sign;
      append_character(sign, next_character(text, at));
      return fill("лишний знак: %s", {sign});
    }
  }
  return {};
}

std::string variable_problem(std::string_view name, const Value& value) {
  const bool fits =
      !name.empty() && is_letter_or_line(name[0]) &&
      std::ranges::all_of(name, [](char c) { return is_letter_or_line(c) || is_digit(c); });
  if (!fits) return fill("переменная %s: имя из латинских букв, цифр и _", {name});
  bool taken = is_function(name);
  // A name used by any formula is refused, because the block's variables are open to the texts of
  // all formulas.
  for (const FormulaRow& row : DuelFormulas::list()) {
    taken = taken || std::ranges::find(row.variables, name) != row.variables.end();
  }
  if (taken) return fill("переменная %s: имя уже занято", {name});
  // Written as a negated comparison so that NaN fails too.
  if (!value.is_number() || !(std::abs(value.num()) <= DuelFormulas::VAR_LIMIT)) {
    return fill("переменная %s: нужно число до %s", {name, DuelFormulas::VAR_LIMIT});
  }
  return {};
}

// The names a text of this formula may use: its own, then the block's variables.
std::vector<std::string_view> names_for(const FormulaRow& row,
                                        std::span<const std::string> variables) {
  std::vector<std::string_view> names = row.variables;
  names.insert(names.end(), variables.begin(), variables.end());
  return names;
}

}  // namespace

const std::array<FormulaRow, DuelFormulas::COUNT>& DuelFormulas::list() {
  // Rows follow the order of Formula, since value uses the enum as an index. The limits apply to
  // custom texts only; defaults are not clamped. As an example, botstars gives 0 for n = 1 and
  // 1000 for n = 20.
  static const std::array<FormulaRow, COUNT> LIST = {{
      {"speed",
       "SPEED * tank.speed * effects.speed",
       0.5,
       30,
       {"SPEED", "tank.speed", "tank.hp", "star", "effects.speed"}},
      {"turn", "TURN_RATE * tank.turn", 0.2, 12, {"TURN_RATE", "tank.turn", "tank.speed", "star"}},
      {"tower",
       "TURRET_RATE * tank.tower",
       0.2,
       12,
       {"TURRET_RATE", "tank.tower", "tank.turn", "star"}},
      {"hp",
       "round(tank.hp * (1 + tank.star_hp * (star - 1)))",
       1,
       5000,
       {"tank.hp", "tank.star_hp", "star"}},
      {"damage", "shot.dmg * tank.damage", 0, 2000, {"shot.dmg", "tank.damage", "star"}},
      {"armor", "max(1, round(hit / effects.armor))", 0, 2000, {"hit", "effects.armor", "star"}},
      {"blast",
       "round(lerp(shot.dmg, shot.edge, dist / shot.radius) * (hit / shot.dmg))",
       0,
       2000,
       {"shot.dmg", "shot.edge", "shot.radius", "dist", "hit"}},
      {"botstars", "round((n - 1) * 1000 / 19)", 0, 5000, {"n"}},
  }};
  return LIST;
}

DuelFormulas::DuelFormulas(const View<>& block) {
  const std::string problem = shape_problem(block);
  if (!problem.empty()) log_warning("duel", fill("DuelFormulas: %s", {problem}));
  block_ = problem.empty() ? block.deep_copy() : Dict();

  const std::vector<std::string> variables = variable_names(block_);
  for (const std::string& name : variables) vars_.push_back(block_.dict("vars").num(name));
  for (size_t i = 0; i < COUNT; ++i) {
    const FormulaRow& row = list()[i];
    // The result is used unchecked, so a default text must compile with its row's names alone.
    defaults_[i] = *Expression::compile(row.text, row.variables);
    const Value& text = block_.dict("text")[row.id];
    // Trimmed as in shape_problem, so that what is compiled here is the text that was checked.
    if (text.is_text())
      custom_[i] = Expression::compile(trimmed(text.view()), names_for(row, variables));
  }
}

// The block's variables go right behind the values, as in names_for. A caller that passes too few
// or too many values would shift them onto the wrong names.
double DuelFormulas::run(const Expression& expression, std::initializer_list<double> values) const {
  std::array<double, MOST_VALUES> all;
  const auto end = std::ranges::copy(values, all.begin()).out;
  return expression.evaluate({all.begin(), std::ranges::copy(vars_, end).out});
}

double DuelFormulas::value(Formula formula, std::initializer_list<double> values) const {
  const auto i = static_cast<size_t>(formula);
  if (custom_[i]) {
    // A custom speed of 45 comes out as 30. An infinite result or NaN is not clamped but gives way
    // to the default.
    const double result = run(*custom_[i], values);
    if (std::isfinite(result)) return std::clamp(result, list()[i].low, list()[i].high);
  }
  const double result = run(defaults_[i], values);
  return std::isfinite(result) ? result : 0;
}

std::optional<double> DuelFormulas::custom(Formula formula,
                                           std::initializer_list<double> values) const {
  const auto i = static_cast<size_t>(formula);
  return custom_[i] ? std::optional(run(*custom_[i], values)) : std::nullopt;
}

std::string DuelFormulas::shape_problem(const Value& block) {
  const View<> parts = block.dict();
  for (const char* part : {"text", "vars"}) {
    // A part may be missing; one that is there must be a dictionary.
    if (!block.is_dict() || (parts.has(part) && !parts[part].is_dict()))
      return "формулы: неверная запись";
  }
  const View<> vars = parts.dict("vars"), texts = parts.dict("text");
  if (vars.size() > MAX_VARS)
    return fill("своих переменных больше %d", {static_cast<int64_t>(MAX_VARS)});
  // The variables come first, because the texts below may use their names.
  for (const auto& [name, value] : vars) {
    if (std::string problem = variable_problem(name, value); !problem.empty()) return problem;
  }
  const std::vector<std::string> variables = vars.keys();
  for (const auto& [id, value] : texts) {
    const auto row = std::ranges::find(list(), id, &FormulaRow::id);
    if (row == list().end()) return fill("формула %s: такой нет", {id});
    if (!value.is_text()) return fill("формула %s: нужен текст", {id});
    const std::string text = trimmed(value.view());
    const auto names = names_for(*row, variables);
    if (std::string problem = text_problem(text, names); !problem.empty()) {
      return fill("формула %s: %s", {id, problem});
    }
    // text_problem looks at signs and names only; a text such as "star +" gets through it and
    // fails here.
    if (!Expression::compile(text, names)) return fill("формула %s: ошибка в записи", {id});
  }
  return {};
}

}  // namespace kelbrin
