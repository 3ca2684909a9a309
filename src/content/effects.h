// Timed effects on a duel tank: slowing, armour, damage over time and the like.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/failure.h"
#include "core/geometry.h"
#include "core/messages.h"
#include "core/value.h"

namespace kelbrin {

struct ModuleRecord;

// How a new application with a level meets a running one.
enum class EffectStack : uint8_t { REFRESH, STRONGER, KEEP };

struct EffectLook {
  Text label;
  std::optional<Color> color, tint;
  Text notice;     // shown when it starts on the player's own tank
  std::string fx;  // the particles shown on the tank
};

struct EffectKind {
  std::string id;
  View<> rules;                   // numbers without a level; the duel tunes copies of it
  std::optional<Views<>> levels;  // five rows, each overriding members of `rules`
  EffectStack stack = EffectStack::REFRESH;
  EffectLook look;
};

struct EffectTable {
  std::vector<EffectKind> kinds;  // this order is their order in duel messages

  const EffectKind* find(std::string_view id) const;
};

namespace Effects {

const std::vector<EffectKind>& kinds();
const EffectKind* find(std::string_view id);
// A number of an effect at a level (0 = none), or the fallback.
double value(std::string_view id, int64_t level, std::string_view key, double fallback = 0);

Failure validate(const View<>& data);
EffectTable make_table(const std::vector<const ModuleRecord*>& modules);

}  // namespace Effects
}  // namespace kelbrin
