// Small conversions that the five module kinds share: JSON knows neither whole numbers nor colours.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "core/messages.h"
#include "core/value.h"

namespace kelbrin::module_data {

// From an array of at least three numbers; anything else is no colour.
std::optional<Color> color(const Value& value);
std::vector<Color> colors(const Value& value);

// A copy in which the named numbers are whole, also in inner dictionaries (not in arrays).
Dict with_whole(const View<>& source, std::span<const std::string_view> names);

// A number of a row that may be missing.
std::optional<double> number(const View<>& row, std::string_view name);

// A member that players read.
inline Text message(const View<>& source, std::string_view name) {
  return MessageId::from_data(source.view(name));
}

// Entries by id. Tables are short, so a walk is as good as an index.
template <class T>
const T* find(const std::vector<T>& entries, std::string_view id) {
  for (const T& entry : entries) {
    if (entry.id == id) return &entry;
  }
  return nullptr;
}

}  // namespace kelbrin::module_data
