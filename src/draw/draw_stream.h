// Everything of one picture on its way to the graphics card: vertices in the order in which
// elements hand them over, and pieces of them in the order of drawing.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "draw/renderer.h"

namespace kelbrin {

// 4096 = 1; a negative opacity adds light.
struct TintBits {
  int16_t r, g, b, a;
};

struct CardVertex {
  float x, y, u, v;
  Color color;
  TintBits tint;
};
static_assert(sizeof(CardVertex) == 40);

// A growing array of plain data whose new places are not cleared first.
template <class T>
class Pile {
 public:
  T* grow(size_t count) {
    if (size_ + count > room_) [[unlikely]]
      move_to(std::max(size_ + count, room_ * 2));
    size_ += count;
    return data_ + size_ - count;
  }
  void push(const T& value) { *grow(1) = value; }
  void clear() { size_ = 0; }
  void shrink(size_t size) { size_ = size; }
  // Memory for at least this many, used or not.
  void reserve(size_t room) {
    if (room > room_) move_to(room);
  }
  size_t size() const { return size_; }
  bool empty() const { return size_ == 0; }
  T* data() { return data_; }
  const T* data() const { return data_; }
  T& operator[](size_t i) { return data_[i]; }
  T& back() { return data_[size_ - 1]; }
  T* begin() { return data_; }
  T* end() { return data_ + size_; }

 private:
  // Kept out of the short functions around it, which run for every sprite.
  [[gnu::noinline]] void move_to(size_t room) {
    std::unique_ptr<T[]> larger = std::make_unique_for_overwrite<T[]>(room);
    std::copy_n(data_, size_, larger.get());
    memory_ = std::move(larger);
    data_ = memory_.get();
    room_ = room;
  }

  std::unique_ptr<T[]> memory_;
  T* data_ = nullptr;
  size_t size_ = 0, room_ = 0;
};

// What has to be the same for pieces to share a draw call.
struct DrawKey {
  const Texture* texture = nullptr;
  const Material* material = nullptr;
  Sampling sampling;
  bool plain = false;  // looks at no texture
  int clip = -1;       // in `clips`
  bool operator==(const DrawKey&) const = default;
  bool joins(const DrawKey& next) const {
    return material == next.material && clip == next.clip &&
           (plain || next.plain || (texture == next.texture && sampling == next.sampling));
  }
};

// What limits drawing: a rectangle, a picture that lets through only where it is opaque, or both.
struct Clip {
  std::array<int, 4> sides = {0, 0, 0, 0};  // left, top, right, bottom, in px of the target
  bool everywhere = false;                  // no rectangle
  const Texture* mask = nullptr;
  float axes[4] = {}, origin[2] = {};  // from px of the target to the mask
};

struct MeshDraw {
  const Mesh* mesh;
  float axes[4], origin[2], tint[4];
};

struct Piece {
  uint32_t key;
  uint32_t first_vertex, vertex_count;
  uint32_t first_index, index_count;  // none: quads
  int32_t mesh;                       // or -1
};

// Pieces that the graphics card draws in one go.
struct DrawCall {
  DrawKey key;
  size_t first_index, index_count;
  int32_t mesh;  // or -1
};

struct SortUnit {
  uint32_t key;         // orders like the number it was made from
  uint32_t first, end;  // in the order of pieces
};

struct Renderer::Stream {
  Pile<CardVertex> vertices;
  Pile<uint32_t> indices;  // counted from the first vertex of their piece
  Pile<Piece> pieces;
  Pile<uint32_t> order;  // of pieces
  Pile<SortUnit> units;
  std::vector<DrawKey> keys;
  std::vector<Clip> clips;
  std::vector<MeshDraw> meshes;
  std::vector<uint32_t> sorted_since;  // first unit of each open sorted container
  bool piece_open = false;             // the last piece may still grow
  // What `join_pieces` makes of all that: one index list in the order of drawing, and as few calls
  // as may be.
  std::vector<DrawCall> calls;
  Pile<uint32_t> joined;

  void clear();
  int clip_number(const Rect& clip);
  // The clip of that number (-1: none), and a picture that covers the unit square of `to_px`.
  int masked_clip(int clip, const Texture& mask, const Transform& to_px);
  // A place for vertices that are drawn after everything so far.
  CardVertex* quads(const DrawKey& key, size_t count) {
    const uint32_t number = key_number(key);
    if (piece_open && pieces.back().key == number && !pieces.back().index_count) {
      pieces.back().vertex_count += uint32_t(count);
    } else {
      add_piece(number, uint32_t(count), 0);
      piece_open = true;
    }
    return vertices.grow(count);
  }
  CardVertex* triangles(const DrawKey& key, size_t count, const uint32_t* first,
                        size_t index_count);
  void mesh(const DrawKey& key, const MeshDraw& draw);

  void begin_unit(uint32_t key) {
    if (units.size() > sorted_since.back()) units.back().end = uint32_t(order.size());
    units.push({key, uint32_t(order.size()), 0});
    piece_open = false;
  }
  void sort_units();
  // For a picture of that size in px.
  void join_pieces(int width, int height);
  // A number for all that decides how the joined picture looks; 0 when the next one may differ
  // although nobody changed anything.
  uint64_t digest(uint64_t seed) const;

 private:
  uint32_t key_number(const DrawKey& key) {
    // Neighbours usually share their key.
    if (keys.empty() || !(keys.back() == key)) keys.push_back(key);
    return uint32_t(keys.size() - 1);
  }
  void add_piece(uint32_t key, uint32_t vertex_count, uint32_t index_count) {
    order.push(uint32_t(pieces.size()));
    pieces.push(
        {key, uint32_t(vertices.size()), vertex_count, uint32_t(indices.size()), index_count, -1});
    piece_open = false;
  }

  // Columns and rows of squares, the last ones included.
  struct Squares {
    int left = 0, top = 0, right = -1, bottom = -1;
  };
  Squares squares_of(const Piece& piece) const;
  uint32_t call_for(const Piece& piece);

  Pile<SortUnit> other_units_;
  Pile<uint32_t> other_order_;
  Pile<uint32_t> call_of_;  // by place in `order`
  // The picture in squares: the last call that draws into each of them.
  int columns_ = 0, rows_ = 0;
  Pile<uint32_t> last_calls_;
  uint32_t open_calls_ = 0;  // the first call that may still take more
};

}  // namespace kelbrin
