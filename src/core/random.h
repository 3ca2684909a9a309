// Random numbers that are the same on every machine: server, client and stored games rely on them.
#pragma once

#include <cstdint>

namespace kelbrin {

// The generator behind every roll that a player sees: its state travels in the game state.
constexpr int64_t next_state(int64_t state) {
  return static_cast<int64_t>((static_cast<uint64_t>(state) * 1103515245u + 12345u) & 0x7fffffffu);
}
constexpr double state_unit(int64_t state) {
  return static_cast<double>(state) / 2147483648.0;
}

// Free randomness for looks, sounds, fights and bots: small, seedable, equal on all platforms.
class Random {
 public:
  explicit Random(uint64_t seed = 1) : state_(seed) { next(); }
  uint32_t next() {
    // PCG: a linear generator with a permuted output.
    const uint64_t old = state_;
    state_ = old * 6364136223846793005u + 1442695040888963407u;
    const auto mixed = static_cast<uint32_t>(((old >> 18) ^ old) >> 27);
    const auto turn = static_cast<uint32_t>(old >> 59);
    return (mixed >> turn) | (mixed << ((32 - turn) & 31));
  }
  // From 0 to below 1.
  double unit() { return next() / 4294967296.0; }
  double between(double low, double high) { return low + (high - low) * unit(); }
  // From 0 to below the limit; 0 for a limit of 0 or less.
  int64_t below(int64_t limit) {
    return limit > 0 ? static_cast<int64_t>(unit() * static_cast<double>(limit)) : 0;
  }

 private:
  uint64_t state_;
};

}  // namespace kelbrin
