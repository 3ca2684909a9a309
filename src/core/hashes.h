// Fixed hashes: the same numbers on every machine, because server, client and stored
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

// Colours by which developers tell the cells of a map apart.
constexpr int64_t cell_mix(int64_t x, int64_t y) {
  int64_t h = wrap_mul(x, 73856093) ^ wrap_mul(y, 19349663);
  h = wrap_mul(h ^ (h >> 13), 1274126177);
  return (h ^ (h >> 16)) & 0x7fffffff;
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

}  // namespace kelbrin
