// Filling templates like "%s: level %d". Templates and values may come from the network, so a
// missing value leaves its placeholder, too many are ignored, and a wrong kind gives its text form.
#pragma once

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

#include "core/value.h"

namespace kelbrin {

// Knows %s %d %f %% with the flags +, 0, a width and a precision; "%,1f" writes a comma where
// "%.1f" writes a point. Filled values are never scanned again; without values nothing is formatted
// at all.
std::string fill(std::string_view pattern, std::span<const Value> values);
inline std::string fill(std::string_view pattern, std::initializer_list<Value> values) {
  return fill(pattern, std::span<const Value>(values.begin(), values.size()));
}

// A number with a fixed count of decimals, always with a point.
std::string fixed(double number, int decimals);
// A value as a text: whole reals without a fraction.
std::string plain_text(const Value& value);

}  // namespace kelbrin
