// Amounts of things by id: costs, shortfalls and rewards.
#pragma once

#include <array>
#include <cstdint>
#include <initializer_list>
#include <string_view>

#include "core/value.h"

namespace kelbrin {

// Resource id → amount. Costs may have fractions, shortfalls are whole.
using ResourceCost = View<>;
// Reward id → whole amount, in the order in which it is shown. An id is a resource, "hero:" with a
// hero id, or an item.
using RewardBundle = View<>;

struct Amount {
  std::string_view id;
  int64_t count = 0;
};

// A bundle as the catalogue tables hold it.
class Amounts {
 public:
  constexpr Amounts() = default;
  constexpr Amounts(std::initializer_list<Amount> amounts) {
    for (const Amount& amount : amounts) rows_[size_++] = amount;
  }
  constexpr size_t size() const { return size_; }
  constexpr const Amount* begin() const { return rows_.data(); }
  constexpr const Amount* end() const { return rows_.data() + size_; }

  RewardBundle bundle() const {
    Dict bundle;
    for (const Amount& amount : *this) bundle.set(amount.id, amount.count);
    return bundle;
  }

 private:
  std::array<Amount, 6> rows_;
  size_t size_ = 0;
};

}  // namespace kelbrin
