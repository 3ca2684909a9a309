// The eight formulas behind a duel's numbers. Each has a default text; a change set may bring
// others and variables of its own. A compiled set never changes.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/expression.h"
#include "core/value.h"

namespace kelbrin {

enum class Formula { SPEED, TURN, TOWER, HP, DAMAGE, ARMOR, BLAST, BOTSTARS };

struct FormulaRow {
  std::string_view id, text;
  double low, high;  // what a custom text may give
  std::vector<std::string_view> variables;
};

class DuelFormulas {
 public:
  static constexpr size_t COUNT = 8;
  static constexpr size_t MAX_VARS = 20;
  static constexpr double VAR_LIMIT = 100000;
  static constexpr std::string_view FUNCTIONS[] = {"round", "floor", "ceil", "abs",
                                                   "min",   "max",   "lerp", "clamp"};
  static const std::array<FormulaRow, COUNT>& list();

  // A block is {"text": {formula id: text}, "vars": {name: number}}; one that is not sound is
  // logged and counts as empty.
  explicit DuelFormulas(const View<>& block = {});

  // Values stand in the order of the formula's variables.
  double value(Formula formula, std::initializer_list<double> values) const;
  // What a custom text gives, whatever it is; nothing when the default is in use.
  std::optional<double> custom(Formula formula, std::initializer_list<double> values) const;

  const View<>& block() const { return block_; }

  // "" or why a block cannot be used.
  static std::string shape_problem(const Value& block);

 private:
  double run(const Expression& expression, std::initializer_list<double> values) const;

  std::array<Expression, COUNT> defaults_;
  std::array<std::optional<Expression>, COUNT> custom_;
  std::vector<double> vars_;
  Dict block_;
};

}  // namespace kelbrin
