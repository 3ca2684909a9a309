// Arithmetic formulas from content modules: numbers, names with points, + - * /, unary minus,
// parentheses and the functions round floor ceil abs min max lerp clamp; min and max take two or
// more values. All numbers are reals; dividing by zero is no error.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace kelbrin {

class Expression {
 public:
  static constexpr size_t MOST_CHARACTERS = 200;

  // Names are the variables that a formula may use. None with a reason when the text is no formula.
  static std::optional<Expression> compile(std::string_view text,
                                           std::span<const std::string_view> names,
                                           std::string* reason = nullptr);
  // Values in the order of the names.
  double evaluate(std::span<const double> values) const;

 private:
  friend class ExpressionReader;
  enum class Step : uint8_t {
    NUMBER,
    NAME,
    ADD,
    SUBTRACT,
    MULTIPLY,
    DIVIDE,
    NEGATE,
    ROUND,
    FLOOR,
    CEIL,
    ABS,
    MIN,
    MAX,
    LERP,
    CLAMP
  };
  struct Code {
    Step step;
    int name = 0;
    double number = 0;
  };
  std::vector<Code> code_;  // for a stack
};

}  // namespace kelbrin
