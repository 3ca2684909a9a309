/*
 * Shared readers that turn loosely typed module data into colours, numbers and copies with whole
 * counts. Unusable input gives an empty result or is skipped.
 */
#include "content/module_data.h"

#include <algorithm>

namespace kelbrin::module_data {

std::optional<Color> color(const Value& value) {
  const Views<> parts = value.list();
  // At least three parts are needed. A missing fourth becomes 1, and a part that is not finite
  // becomes 0.
  if (!value.is_list() || parts.size() < 3) return {};
  const auto channel = [&](int index, double otherwise) {
    const double number = parts[index].num(otherwise);
    return std::isfinite(number) ? static_cast<float>(number) : 0.0f;
  };
  return Color{channel(0, 0), channel(1, 0), channel(2, 0),
               parts.size() > 3 ? channel(3, 1) : 1.0f};
}

std::vector<Color> colors(const Value& value) {
  std::vector<Color> result;
  for (const Value& entry : value.list()) {
    // Unreadable entries are left out, so the result can be shorter than the list and positions
    // may shift.
    if (const auto one = color(entry)) result.push_back(*one);
  }
  return result;
}

Dict with_whole(const View<>& source, std::span<const std::string_view> names) {
  Dict result;
  for (const auto& [key, value] : source) {
    // Follows nested dicts but not lists: named numbers inside a list are copied unchanged.
    if (value.is_dict()) {
      result.set(key, with_whole(value.dict(), names));
    } else if (value.is_number() && std::ranges::find(names, key) != names.end()) {
      result.set(key, value.whole());
    } else {
      result.set(key, value.deep_copy());
    }
  }
  return result;
}

std::optional<double> number(const View<>& row, std::string_view name) {
  const Value& value = row[name];
  // An empty result keeps a missing number apart from a real 0.
  if (!value.is_number() || !std::isfinite(value.num())) return {};
  return value.num();
}

}  // namespace kelbrin::module_data
