// Formulas are compiled once into steps for a small stack.
#include "core/expression.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "core/text.h"

namespace kelbrin {

class ExpressionReader {
 public:
  ExpressionReader(std::string_view text, std::span<const std::string_view> names)
      : text_(text), names_(names) {}

  std::optional<Expression> read(std::string* reason) {
    if (character_count(text_) > Expression::MOST_CHARACTERS) {
      fail("the formula is too long");
    } else if (sum() && (skip(), at_ < text_.size())) {
      fail("unexpected sign");
    }
    if (reason_.empty()) return std::move(result_);
    if (reason) *reason = reason_ + " at " + std::to_string(at_ + 1);
    return std::nullopt;
  }

 private:
  using Step = Expression::Step;

  bool fail(std::string reason) {
    if (reason_.empty()) reason_ = std::move(reason);
    return false;
  }
  void skip() {
    while (at_ < text_.size() && is_blank(text_[at_])) ++at_;
  }
  bool take(char sign) {
    skip();
    if (at_ >= text_.size() || text_[at_] != sign) return false;
    ++at_;
    return true;
  }
  void add(Step step, int name = 0, double number = 0) {
    result_.code_.push_back({step, name, number});
  }

  bool sum() {
    if (!product()) return false;
    while (true) {
      const bool plus = take('+');
      if (!plus && !take('-')) return true;
      if (!product()) return false;
      add(plus ? Step::ADD : Step::SUBTRACT);
    }
  }
  bool product() {
    if (!part()) return false;
    while (true) {
      const bool times = take('*');
      if (!times && !take('/')) return true;
      if (!part()) return false;
      add(times ? Step::MULTIPLY : Step::DIVIDE);
    }
  }
  bool part() {
    if (take('-')) {
      if (!part()) return false;
      add(Step::NEGATE);
      return true;
    }
    if (take('(')) {
      if (!sum()) return false;
      return take(')') || fail("closing parenthesis expected");
    }
    skip();
    if (at_ >= text_.size()) return fail("the formula ends too early");
    const char c = text_[at_];
    if (is_digit(static_cast<unsigned char>(c)) || c == '.') return number();
    if (is_name_sign(c)) return name();
    return fail("unexpected sign");
  }
  bool number() {
    double value = 0;
    const char* start = text_.data() + at_;
    const auto read =
        std::from_chars(start, text_.data() + text_.size(), value, std::chars_format::fixed);
    if (read.ec != std::errc()) return fail("number expected");
    at_ += static_cast<size_t>(read.ptr - start);
    add(Step::NUMBER, 0, value);
    return true;
  }
  static bool is_name_sign(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || c == '.' ||
           is_digit(static_cast<unsigned char>(c));
  }
  bool name() {
    struct Function {
      std::string_view name;
      Step step;
      int arguments;
      bool or_more = false;  // the step takes each further one together with the result so far
    };
    constexpr Function FUNCTIONS[] = {{"round", Step::ROUND, 1},   {"floor", Step::FLOOR, 1},
                                      {"ceil", Step::CEIL, 1},     {"abs", Step::ABS, 1},
                                      {"min", Step::MIN, 2, true}, {"max", Step::MAX, 2, true},
                                      {"lerp", Step::LERP, 3},     {"clamp", Step::CLAMP, 3}};
    const size_t start = at_;
    while (at_ < text_.size() && is_name_sign(text_[at_])) ++at_;
    const std::string_view word = text_.substr(start, at_ - start);
    if (take('(')) {
      for (const Function& function : FUNCTIONS) {
        if (function.name != word) continue;
        for (int i = 0; i < function.arguments; ++i) {
          if (i > 0 && !take(',')) return fail("comma expected");
          if (!sum()) return false;
        }
        add(function.step);
        while (function.or_more && take(',')) {
          if (!sum()) return false;
          add(function.step);
        }
        return take(')') || fail("closing parenthesis expected");
      }
      return fail("unknown function " + std::string(word));
    }
    const auto found = std::find(names_.begin(), names_.end(), word);
    if (found == names_.end()) return fail("unknown name " + std::string(word));
    add(Step::NAME, static_cast<int>(found - names_.begin()));
    return true;
  }

  std::string_view text_;
  std::span<const std::string_view> names_;
  size_t at_ = 0;
  std::string reason_;
  Expression result_;
};

std::optional<Expression> Expression::compile(std::string_view text,
                                              std::span<const std::string_view> names,
                                              std::string* reason) {
  return ExpressionReader(text, names).read(reason);
}

double Expression::evaluate(std::span<const double> values) const {
  double stack[MOST_CHARACTERS + 1];  // each character pushes one number at most
  double* top = stack;
  const auto pop = [&] { return *--top; };
  for (const Code& code : code_) {
    double a, b, c;
    switch (code.step) {
      case Step::NUMBER:
        *top++ = code.number;
        break;
      case Step::NAME:
        *top++ = static_cast<size_t>(code.name) < values.size()
                     ? values[static_cast<size_t>(code.name)]
                     : 0;
        break;
      case Step::ADD:
        b = pop(), a = pop(), *top++ = a + b;
        break;
      case Step::SUBTRACT:
        b = pop(), a = pop(), *top++ = a - b;
        break;
      case Step::MULTIPLY:
        b = pop(), a = pop(), *top++ = a * b;
        break;
      case Step::DIVIDE:
        b = pop(), a = pop(), *top++ = a / b;
        break;
      case Step::NEGATE:
        a = pop(), *top++ = -a;
        break;
      case Step::ROUND:
        a = pop(), *top++ = std::round(a);
        break;
      case Step::FLOOR:
        a = pop(), *top++ = std::floor(a);
        break;
      case Step::CEIL:
        a = pop(), *top++ = std::ceil(a);
        break;
      case Step::ABS:
        a = pop(), *top++ = std::abs(a);
        break;
      case Step::MIN:
        b = pop(), a = pop(), *top++ = std::min(a, b);
        break;
      case Step::MAX:
        b = pop(), a = pop(), *top++ = std::max(a, b);
        break;
      case Step::LERP:
        c = pop(), b = pop(), a = pop(), *top++ = a + (b - a) * c;
        break;
      case Step::CLAMP:
        c = pop(), b = pop(), a = pop(), *top++ = std::max(b, std::min(a, c));
        break;
    }
  }
  return top == stack ? 0 : top[-1];
}

}  // namespace kelbrin
