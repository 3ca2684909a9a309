// The one vertex format, and triangles made of it.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "core/geometry.h"

namespace kelbrin {

// The colour is data: four unclamped numbers that reach the shader as they are. Tint and opacity
// that elements inherit travel beside it.
struct Vertex {
  float x = 0, y = 0;
  float u = 0, v = 0;
  Color color;
};
static_assert(sizeof(Vertex) == 32);

// This u says "no picture here": plain shapes then share a draw call with any picture.
constexpr float NO_PICTURE = -1e9f;

// An indexed triangle list. The order of triangles is the order of drawing.
struct Triangles {
  std::vector<Vertex> vertices;
  std::vector<uint32_t> indices;

  void clear() {
    vertices.clear();
    indices.clear();
  }
  bool empty() const { return indices.empty(); }
};

// The part of a convex outline that lies in a rectangle, its picture coordinates and colours mixed
// at the new corners. Empty when there is none.
std::vector<Vertex> clipped(std::span<const Vertex> convex, const Rect& rect);

// Triangles that stay on the graphics card: build them once, draw them under any transform. For
// ground meshes of thousands of vertices; small things are cheaper in a canvas.
class Mesh {
 public:
  explicit Mesh(Triangles triangles);
  ~Mesh();
  Mesh(const Mesh&) = delete;
  Mesh& operator=(const Mesh&) = delete;

  const Rect& bounds() const { return bounds_; }
  size_t index_count() const { return triangles_.indices.size(); }

 private:
  friend class Renderer;
  void bind() const;

  Triangles triangles_;  // kept, since a lost graphics context takes the buffers with it
  Rect bounds_;
  mutable uint32_t buffers_[2] = {0, 0};
  mutable uint32_t vertex_array_ = 0;
  mutable uint32_t context_ = 0;
};
using MeshRef = std::shared_ptr<const Mesh>;

}  // namespace kelbrin
