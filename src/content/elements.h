// Elements of the duel: fire, acid. For each of five levels how their ground burns and what it
// looks like.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "core/failure.h"
#include "core/geometry.h"
#include "core/value.h"

namespace kelbrin {

struct ModuleRecord;

struct ElementLook {
  Color hot, cold;
  std::vector<Color> ramp;      // from the dark edge of a tongue to its core
  std::vector<Color> jet_ramp;  // the same for flame sheets and jets
};

struct ElementKind {
  static constexpr int LEVELS = 5;

  std::string id;
  std::string fx;    // its flames are drawn with this, if any
  std::string buff;  // the effect on a tank that stands in it or is hit by it, if any
  // Five rows of rules: time (s), dps, size, effect. The duel tunes copies of them.
  Views<> levels;
  std::array<ElementLook, LEVELS> looks;
};

struct ElementTable {
  std::vector<ElementKind> kinds;  // the position is the element's slot in the burning ground

  const ElementKind* find(std::string_view id) const;
};

namespace Elements {

inline constexpr int MAX = ElementKind::LEVELS;

const std::vector<ElementKind>& kinds();
const ElementKind* find(std::string_view id);
// A base level and a bonus together, within 1…5.
int level(int64_t base, int64_t bonus = 0);

Failure validate(const View<>& data);
ElementTable make_table(const std::vector<const ModuleRecord*>& modules);

}  // namespace Elements
}  // namespace kelbrin
