// Spoils records: any value may become anything.
#pragma once

#include <cmath>
#include <limits>

#include "core/random.h"
#include "core/value.h"

namespace kelbrin {

class Spoiler {
 public:
  explicit Spoiler(uint64_t seed) : random(seed) {}

  const Value& nonsense() {
    static const Value ALL[] = {nullptr,
                                true,
                                0,
                                -1,
                                1e300,
                                -1e300,
                                1e-300,
                                std::numeric_limits<double>::infinity(),
                                std::nan(""),
                                std::numeric_limits<int64_t>::max(),
                                std::numeric_limits<int64_t>::min(),
                                "",
                                "bot_1",
                                "../../etc",
                                List{},
                                List{1e300, std::nan("")},
                                Dict{},
                                Dict{{"yes", true}}};
    return ALL[random.below(std::size(ALL))];
  }
  // Replaces about one value in `rarity`, at any depth, and cuts some lists.
  Value spoiled(const Value& value, int rarity) {
    if (random.below(rarity) == 0) return nonsense().deep_copy();
    if (value.is_list()) {
      List result;
      for (const Value& entry : value.list()) result.add(spoiled(entry, rarity));
      if (random.below(rarity) == 0 && !result.empty()) result.resize(random.below(result.size()));
      return result;
    }
    if (!value.is_dict()) return value;
    Dict result;
    const View<> source = value.dict();
    for (const auto& [key, entry] : source) result.set(key, spoiled(entry, rarity));
    return result;
  }

  Random random;
};

}  // namespace kelbrin
