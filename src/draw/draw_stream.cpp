// Collecting pieces, sorting them by depth and joining them.
#include "draw/draw_stream.h"

#include <cmath>

namespace kelbrin {

void Renderer::Stream::clear() {
  vertices.clear();
  indices.clear();
  pieces.clear();
  order.clear();
  units.clear();
  keys.clear();
  clips.clear();
  meshes.clear();
  sorted_since.clear();
  piece_open = false;
}

int Renderer::Stream::clip_number(const Rect& clip) {
  const std::array<int, 4> sides = {int(std::lround(clip.x)), int(std::lround(clip.y)),
                                    int(std::lround(clip.right())),
                                    int(std::lround(clip.bottom()))};
  // Few areas clip, and their children come one after the other.
  for (size_t i = clips.size(); i-- > 0;) {
    if (clips[i].sides == sides && !clips[i].mask) return int(i);
  }
  clips.push_back({.sides = sides});
  return int(clips.size() - 1);
}

int Renderer::Stream::masked_clip(int clip, const Texture& mask, const Transform& to_px) {
  Clip masked = clip < 0 ? Clip{.everywhere = true} : clips[size_t(clip)];
  const Transform from_px = to_px.inverse();
  masked.mask = &mask;
  masked.axes[0] = float(from_px.x.x);
  masked.axes[1] = float(from_px.x.y);
  masked.axes[2] = float(from_px.y.x);
  masked.axes[3] = float(from_px.y.y);
  masked.origin[0] = float(from_px.origin.x);
  masked.origin[1] = float(from_px.origin.y);
  clips.push_back(masked);
  return int(clips.size() - 1);
}

CardVertex* Renderer::Stream::triangles(const DrawKey& key, size_t count, const uint32_t* first,
                                        size_t index_count) {
  add_piece(key_number(key), uint32_t(count), uint32_t(index_count));
  std::copy_n(first, index_count, indices.grow(index_count));
  return vertices.grow(count);
}

void Renderer::Stream::mesh(const DrawKey& key, const MeshDraw& draw) {
  add_piece(key_number(key), 0, 0);
  pieces.back().mesh = int32_t(meshes.size());
  meshes.push_back(draw);
}

// Radix sort: stable, and in a time that only grows with the number of units. All digits are
// counted in one walk; a digit that all units share is skipped.
void Renderer::Stream::sort_units() {
  const uint32_t start = sorted_since.back();
  sorted_since.pop_back();
  piece_open = false;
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
    other_units_.clear();
    const uint32_t first = from->first;
    SortUnit *source = from, *target = other_units_.grow(count);
    for (int d = 0; d < DIGITS; ++d) {
      auto& digit = counts[d];
      if (digit[source[0].key >> (d * BITS) & (SIZE - 1)] == count) continue;
      uint32_t sum = 0;
      for (uint32_t& place : digit) sum += std::exchange(place, sum);
      for (size_t i = 0; i < count; ++i) {
        target[digit[source[i].key >> (d * BITS) & (SIZE - 1)]++] = source[i];
      }
      std::swap(source, target);
    }
    // Pieces follow their units.
    const size_t moved = order.size() - first;
    other_order_.clear();
    std::copy_n(order.data() + first, moved, other_order_.grow(moved));
    uint32_t* place = order.data() + first;
    for (size_t i = 0; i < count; ++i) {
      for (uint32_t k = source[i].first; k < source[i].end; ++k) *place++ = other_order_[k - first];
    }
  }
  units.shrink(start);
}

void Renderer::Stream::join_pieces() {
  calls.clear();
  joined.clear();
  uint32_t last_key = ~0u;
  for (const uint32_t number : order) {
    const Piece& piece = pieces[number];
    if (piece.mesh >= 0) {
      calls.push_back({keys[piece.key], 0, 0, piece.mesh});
      last_key = ~0u;
      continue;
    }
    if (piece.key != last_key) {
      const DrawKey& key = keys[piece.key];
      if (calls.empty() || calls.back().mesh >= 0 || !calls.back().key.joins(key)) {
        calls.push_back({key, joined.size(), 0, -1});
      } else if (calls.back().key.plain && !key.plain) {
        calls.back().key = key;
      }
      last_key = piece.key;
    }
    const uint32_t base = piece.first_vertex;
    if (piece.index_count) {
      uint32_t* out = joined.grow(piece.index_count);
      const uint32_t* from = indices.data() + piece.first_index;
      for (uint32_t i = 0; i < piece.index_count; ++i) out[i] = base + from[i];
    } else {
      uint32_t* out = joined.grow(piece.vertex_count / 4 * 6);
      for (uint32_t v = base; v < base + piece.vertex_count; v += 4, out += 6) {
        out[0] = v;
        out[1] = v + 1;
        out[2] = v + 2;
        out[3] = v;
        out[4] = v + 2;
        out[5] = v + 3;
      }
    }
    calls.back().index_count = joined.size() - calls.back().first_index;
  }
}

}  // namespace kelbrin
