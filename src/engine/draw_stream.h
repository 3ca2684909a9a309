// Everything of one picture on its way to the graphics card: vertices in the order in which
// elements hand them over, and pieces of them in the order of drawing.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/renderer.h"

namespace kelbrin {

struct CardVertex {
  float x, y, u, v;
  Color color;
  int16_t tint[4];  // 4096 = 1; a negative opacity adds light
};
static_assert(sizeof(CardVertex) == 40);

// A growing array whose new places are not cleared first.
template <class T>
class Pile {
 public:
  T* grow(size_t count) {
    if (size_ + count > room_) {
      room_ = std::max(size_ + count, room_ * 2);
      std::unique_ptr<T[]> larger(new T[room_]);
      std::copy_n(data_.get(), size_, larger.get());
      data_ = std::move(larger);
    }
    size_ += count;
    return data_.get() + size_ - count;
  }
  void clear() { size_ = 0; }
  size_t size() const { return size_; }
  T* data() { return data_.get(); }
  const T* data() const { return data_.get(); }
  T& operator[](size_t i) { return data_[i]; }

 private:
  std::unique_ptr<T[]> data_;
  size_t size_ = 0, room_ = 0;
};

// What has to be the same for pieces to share a draw call.
struct DrawKey {
  const Texture* texture = nullptr;
  const Material* material = nullptr;
  Sampling sampling;
  bool plain = false;  // looks at no texture
  bool clipped = false;
  int clip[4] = {0, 0, 0, 0};

  bool joins(const DrawKey& next) const;
};

struct MeshDraw {
  const Mesh* mesh;
  float axes[4], origin[2], tint[4];
};

struct Piece {
  uint32_t key;
  uint32_t first_vertex, vertex_count;
  uint32_t first_index, index_count;  // none: quads
  int mesh = -1;
};

struct SortUnit {
  uint32_t key;         // orders like the number it was made from
  uint32_t first, end;  // in the order of pieces
};

struct Renderer::Stream {
  Pile<CardVertex> vertices;
  std::vector<uint32_t> indices;  // counted from the first vertex of their piece
  std::vector<DrawKey> keys;
  std::vector<Piece> pieces;
  std::vector<uint32_t> order;  // of pieces
  std::vector<MeshDraw> meshes;
  std::vector<SortUnit> units;
  std::vector<uint32_t> sorted_since;  // first unit of each open sorted container
  bool unit_open = false;              // the last piece may still grow

  void clear();
  uint32_t key_number(const DrawKey& key);
  // A place for vertices that are drawn after everything so far.
  CardVertex* quads(const DrawKey& key, size_t count);
  Piece& piece(const DrawKey& key);
  void begin_unit(uint32_t key);
  void sort_units();

 private:
  std::vector<SortUnit> other_units_;
  std::vector<uint32_t> other_order_;
};

}  // namespace kelbrin
