// Collecting pieces, sorting them by depth and joining them.
#include "draw/draw_stream.h"

#include <cmath>
#include <cstring>
#include <limits>
#include <utility>

#include "draw/gl.h"
#include "draw/material.h"

namespace kelbrin {

namespace {
constexpr int SQUARE = 32;  // px
}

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

Renderer::Stream::Squares Renderer::Stream::squares_of(const Piece& piece) const {
  constexpr float FAR = std::numeric_limits<float>::max();
  float left = FAR, top = FAR, right = -FAR, bottom = -FAR;
  const CardVertex* vertex = vertices.data() + piece.first_vertex;
  for (const CardVertex* end = vertex + piece.vertex_count; vertex != end; ++vertex) {
    left = std::min(left, vertex->x);
    top = std::min(top, vertex->y);
    right = std::max(right, vertex->x);
    bottom = std::max(bottom, vertex->y);
  }
  const auto square = [](float px, int count) {
    return int(std::min(std::max(0.0f, px / SQUARE), float(count - 1)));
  };
  return {square(left, columns_), square(top, rows_), square(right, columns_),
          square(bottom, rows_)};
}

// The earliest call that takes the piece and comes after everything beneath it. So things of one
// texture meet in one call wherever nothing else lies between them.
uint32_t Renderer::Stream::call_for(const Piece& piece) {
  const DrawKey& key = keys[piece.key];
  if (piece.mesh >= 0) {
    calls.push_back({key, 0, 0, piece.mesh});
    open_calls_ = uint32_t(calls.size());
    return open_calls_ - 1;
  }
  // While there is but one call, it does not matter where it draws.
  const bool only = calls.size() == open_calls_ + 1 && calls.back().key.joins(key);
  const Squares touched = only ? Squares{} : squares_of(piece);
  const auto for_touched = [&](auto&& visit) {
    for (int row = touched.top; row <= touched.bottom; ++row) {
      uint32_t* squares = last_calls_.data() + row * columns_;
      for (int column = touched.left; column <= touched.right; ++column) visit(squares[column]);
    }
  };
  uint32_t call = open_calls_;
  for_touched([&](uint32_t beneath) { call = std::max(call, beneath); });
  while (call < calls.size() && !calls[call].key.joins(key)) ++call;
  if (call == calls.size()) {
    calls.push_back({key, 0, 0, -1});
  } else if (calls[call].key.plain) {
    calls[call].key = key;
  }
  for_touched([&](uint32_t& last) { last = call; });
  return call;
}

void Renderer::Stream::join_pieces(int width, int height) {
  calls.clear();
  open_calls_ = 0;
  columns_ = width / SQUARE + 1;
  rows_ = height / SQUARE + 1;
  last_calls_.clear();
  std::ranges::fill_n(last_calls_.grow(size_t(columns_) * rows_), columns_ * rows_, 0);
  call_of_.clear();
  for (const uint32_t number : order) {
    const Piece& piece = pieces[number];
    const uint32_t call = call_for(piece);
    call_of_.push(call);
    calls[call].index_count += piece.index_count ? piece.index_count : piece.vertex_count / 4 * 6;
  }
  size_t count = 0;
  for (DrawCall& call : calls) {
    call.first_index = count;
    count += std::exchange(call.index_count, 0);
  }
  joined.clear();
  joined.grow(count);
  for (size_t i = 0; i < order.size(); ++i) {
    const Piece& piece = pieces[order[i]];
    DrawCall& call = calls[call_of_[i]];
    uint32_t* out = joined.data() + call.first_index + call.index_count;
    const uint32_t base = piece.first_vertex;
    if (piece.index_count) {
      const uint32_t* from = indices.data() + piece.first_index;
      for (uint32_t k = 0; k < piece.index_count; ++k) *out++ = base + from[k];
    } else {
      for (uint32_t v = base; v < base + piece.vertex_count; v += 4) {
        for (const uint32_t corner : {0, 1, 2, 0, 2, 3}) *out++ = v + corner;
      }
    }
    call.index_count = size_t(out - joined.data()) - call.first_index;
  }
}

// ── Has anything changed? ───────────────────────────────────────────────────────────────────────

namespace {

// Megabytes in a fraction of a millisecond: four lanes that do not wait for each other.
class Digest {
 public:
  explicit Digest(uint64_t seed) : lanes_{seed, 1, 2, 3} {}
  void add(const void* data, size_t size) {
    const auto* at = static_cast<const uint8_t*>(data);
    for (; size > 0; at += sizeof(lanes_)) {
      uint64_t words[4] = {};
      const size_t part = std::min(size, sizeof(words));
      std::memcpy(words, at, part);
      for (int i = 0; i < 4; ++i) lanes_[i] = mixed(lanes_[i] ^ words[i]);
      size -= part;
    }
  }
  void add(uint64_t number) { lanes_[0] = mixed(lanes_[0] ^ number); }
  uint64_t number() const {
    return mixed(mixed(mixed(lanes_[0]) ^ lanes_[1]) ^ lanes_[2]) ^ lanes_[3];
  }

 private:
  static uint64_t mixed(uint64_t value) {
    value *= 0x9e3779b97f4a7c15ull;
    return value ^ value >> 29;
  }
  uint64_t lanes_[4];
};

}  // namespace

uint64_t Renderer::Stream::digest(uint64_t seed) const {
  Digest digest(seed);
  bool rests = true;
  // One that is not on the card yet may still be on its way.
  const auto look_at = [&](const Texture* texture) {
    if (!texture) return;
    rests &= texture->name_ && texture->context_ == gl::context();
    digest.add(texture->serial_);
    digest.add(texture->version_);
  };
  for (const DrawCall& call : calls) {
    const Material* material = call.key.material;
    // Fields with meshes never rest.
    if (call.mesh >= 0 || (material && material->shader_->moves())) return 0;
    if (!call.key.plain) look_at(call.key.texture);
    digest.add(uint64_t(call.key.sampling.filter) << 8 | uint64_t(call.key.sampling.edge));
    digest.add(call.index_count);
    if (material) {
      digest.add(material->serial());
      digest.add(material->version_);
      for (const TextureRef& texture : material->textures_) look_at(texture.get());
    }
    if (call.key.clip >= 0) {
      const Clip& clip = clips[size_t(call.key.clip)];
      digest.add(clip.sides.data(), sizeof(clip.sides));
      digest.add(uint64_t(clip.everywhere));
      look_at(clip.mask);
      if (clip.mask) {
        digest.add(clip.axes, sizeof(clip.axes));
        digest.add(clip.origin, sizeof(clip.origin));
      }
    }
    if (!rests) return 0;
  }
  digest.add(vertices.data(), vertices.size() * sizeof(CardVertex));
  digest.add(joined.data(), joined.size() * sizeof(uint32_t));
  return std::max<uint64_t>(digest.number(), 1);
}

}  // namespace kelbrin
