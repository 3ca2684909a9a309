// Collecting pieces and sorting them by depth.
#include "engine/draw_stream.h"

#include <algorithm>
#include <array>

namespace kelbrin {

bool DrawKey::joins(const DrawKey& next) const {
  return material == next.material && clipped == next.clipped &&
         (!clipped || std::equal(clip, clip + 4, next.clip)) &&
         (plain || next.plain || (texture == next.texture && sampling == next.sampling));
}

void Renderer::Stream::clear() {
  vertices.clear();
  indices.clear();
  keys.clear();
  pieces.clear();
  order.clear();
  meshes.clear();
  units.clear();
  sorted_since.clear();
  unit_open = false;
}

uint32_t Renderer::Stream::key_number(const DrawKey& key) {
  // Neighbours usually share their key.
  if (keys.empty() || !keys.back().joins(key) || keys.back().plain != key.plain)
    keys.push_back(key);
  return uint32_t(keys.size() - 1);
}

Piece& Renderer::Stream::piece(const DrawKey& key) {
  order.push_back(uint32_t(pieces.size()));
  unit_open = true;
  return pieces.emplace_back(
      Piece{key_number(key), uint32_t(vertices.size()), 0, uint32_t(indices.size()), 0, -1});
}

CardVertex* Renderer::Stream::quads(const DrawKey& key, size_t count) {
  const uint32_t number = key_number(key);
  Piece* last = unit_open ? &pieces.back() : nullptr;
  if (!last || last->key != number || last->index_count || last->mesh >= 0) last = &piece(key);
  last->vertex_count += uint32_t(count);
  return vertices.grow(count);
}

void Renderer::Stream::begin_unit(uint32_t key) {
  const auto here = uint32_t(order.size());
  if (units.size() > sorted_since.back()) units.back().end = here;
  units.push_back({key, here, here});
  unit_open = false;
}

// Radix sort: stable, and in a time that only grows with the number of units. All digits are
// counted in one walk; a digit that all units share is skipped.
void Renderer::Stream::sort_units() {
  const uint32_t start = sorted_since.back();
  sorted_since.pop_back();
  unit_open = false;
  const size_t count = units.size() - start;
  if (count == 0) return;
  SortUnit* from = units.data() + start;
  from[count - 1].end = uint32_t(order.size());
  const bool sorted = std::is_sorted(
      from, from + count, [](const SortUnit& a, const SortUnit& b) { return a.key < b.key; });
  if (!sorted) {
    constexpr int BITS = 11, DIGITS = 3, SIZE = 1 << BITS;
    static std::array<std::array<uint32_t, SIZE>, DIGITS> counts;
    for (auto& digit : counts) digit.fill(0);
    for (size_t i = 0; i < count; ++i) {
      for (int d = 0; d < DIGITS; ++d) ++counts[d][from[i].key >> (d * BITS) & (SIZE - 1)];
    }
    other_units_.resize(count);
    const uint32_t first = from->first;
    SortUnit *source = from, *target = other_units_.data();
    for (int d = 0; d < DIGITS; ++d) {
      auto& digit = counts[d];
      if (digit[source[0].key >> (d * BITS) & (SIZE - 1)] == count) continue;
      uint32_t sum = 0;
      for (uint32_t& place : digit) sum += std::exchange(place, sum);
      for (size_t i = 0; i < count; ++i)
        target[digit[source[i].key >> (d * BITS) & (SIZE - 1)]++] = source[i];
      std::swap(source, target);
    }
    // Pieces follow their units.
    other_order_.assign(order.begin() + first, order.end());
    uint32_t* place = order.data() + first;
    for (size_t i = 0; i < count; ++i) {
      for (uint32_t k = source[i].first; k < source[i].end; ++k) *place++ = other_order_[k - first];
    }
  }
  units.resize(start);
}

}  // namespace kelbrin
