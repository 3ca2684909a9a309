// How long the name of a player is, in every form that asks for one.
#pragma once

#include <string_view>

#include "core/text.h"

namespace kelbrin::PlayerNames {

inline constexpr size_t LEAST = 3, MOST = 16;  // characters

inline bool fits(std::string_view name) {
  const size_t length = character_count(name);
  return length >= LEAST && length <= MOST;
}

}  // namespace kelbrin::PlayerNames
