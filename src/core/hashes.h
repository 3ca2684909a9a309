// Fixed hashes and generators: the same numbers on every machine, because server, client and stored
// games rely on them. Whole numbers wrap; right shifts keep the sign.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/value.h"

namespace kelbrin {

// World map placements.
constexpr int64_t world_hash(int64_t a, int64_t b) {
  int64_t h = wrap_mul(a, 73856093) ^ wrap_mul(b, 19349663) ^ 1540483477;
  h = wrap_mul(h ^ (h >> 13), 1274126177);
  return wrap_abs(h ^ (h >> 16));
}
// Simulated people and their rolls.
constexpr int64_t actor_hash(int64_t a, int64_t b) {
  int64_t h = wrap_mul(a, 73856093) ^ wrap_mul(b, 19349663);
  h = wrap_mul(h ^ (h >> 13), 1274126177);
  return wrap_abs(h ^ (h >> 16));
}
// Look of the world's terrain.
constexpr int64_t terrain_hash(int64_t a, int64_t b) {
  int64_t h = wrap_mul(a, 83492791) ^ wrap_mul(b, 19349669) ^ 739982445;
  h = wrap_mul(h ^ (h >> 15), 2246822519);
  return wrap_abs(h ^ (h >> 13));
}
constexpr double unit_of(int64_t hash) {
  return static_cast<double>(hash % 100003) / 100003.0;
}
constexpr double world_unit(int64_t a, int64_t b) {
  return unit_of(world_hash(a, b));
}
constexpr double actor_unit(int64_t a, int64_t b) {
  return unit_of(actor_hash(a, b));
}
// A number from 0 to below 1 for a cell and a purpose.
constexpr double hash01(int64_t x, int64_t y, int64_t salt) {
  int64_t h = wrap_mul(x, 73856093) ^ wrap_mul(y, 19349663) ^ wrap_mul(salt, 83492791);
  h = wrap_mul(h ^ (h >> 13), 1274126177);
  return unit_of(wrap_abs(h ^ (h >> 16)));
}

// Hash for everything that only has to be stable: FNV-1a over the bytes with a final mix.
constexpr uint32_t mix32(uint32_t h) {
  h = (h ^ (h >> 16)) * 0x85ebca6bu;
  h = (h ^ (h >> 13)) * 0xc2b2ae35u;
  return h ^ (h >> 16);
}
constexpr uint32_t text_hash(std::string_view text, uint32_t seed = 2166136261u) {
  uint32_t h = seed;
  for (const char c : text) h = (h ^ static_cast<unsigned char>(c)) * 16777619u;
  return mix32(h);
}
constexpr uint32_t number_hash(int64_t a, int64_t b = 0, int64_t c = 0) {
  uint32_t h = 2166136261u;
  for (const int64_t number : {a, b, c}) {
    h = mix32((h ^ static_cast<uint32_t>(number)) * 16777619u +
              static_cast<uint32_t>(number >> 32));
  }
  return h;
}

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
