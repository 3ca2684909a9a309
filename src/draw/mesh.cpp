// Meshes on the graphics card.
#include "draw/mesh.h"

#include <algorithm>
#include <array>
#include <utility>

#include "draw/shader_program.h"

namespace kelbrin {

// Cuts convex outlines to rectangles on the processor, and keeps finished triangle lists in
// buffers on the graphics card. Clipping takes one side at a time: what one side leaves is the
// input for the next. A mesh measures its bounds when it is built but touches the card only at its
// first bind, which fills the buffers; later binds reuse them while the graphics context stays the
// same.
std::vector<Vertex> clipped(std::span<const Vertex> convex, const Rect& rect) {
  // How far inside each side of the rectangle a corner lies.
  const std::array<double (*)(const Vertex&, const Rect&), 4> insides = {
      [](const Vertex& v, const Rect& r) { return v.x - r.x; },
      [](const Vertex& v, const Rect& r) { return r.right() - v.x; },
      [](const Vertex& v, const Rect& r) { return v.y - r.y; },
      [](const Vertex& v, const Rect& r) { return r.bottom() - v.y; }};
  std::vector<Vertex> outline(convex.begin(), convex.end());
  for (const auto inside : insides) {
    const std::vector<Vertex> before = std::exchange(outline, {});
    for (size_t i = 0; i < before.size(); ++i) {
      const Vertex &a = before[i], &b = before[(i + 1) % before.size()];
      const double from = inside(a, rect), to = inside(b, rect);
      if (from >= 0) outline.push_back(a);
      // A corner exactly on the side is already kept above and makes no cut, or it would come
      // twice. With 3 inside and -1 outside, t is 3 / 4: the new corner lies three quarters of the
      // way to b.
      if ((from > 0 && to < 0) || (from < 0 && to > 0)) {
        const auto t = float(from / (from - to));
        const auto mix = [t](float p, float q) { return p + (q - p) * t; };
        outline.push_back(
            {mix(a.x, b.x), mix(a.y, b.y), mix(a.u, b.u), mix(a.v, b.v), a.color.mix(b.color, t)});
      }
    }
  }
  if (outline.size() < 3) outline.clear();
  return outline;
}

Mesh::Mesh(Triangles triangles) : triangles_(std::move(triangles)) {
  Vec2 least{1e30, 1e30}, most{-1e30, -1e30};
  for (const Vertex& vertex : triangles_.vertices) {
    least = {std::min<double>(least.x, vertex.x), std::min<double>(least.y, vertex.y)};
    most = {std::max<double>(most.x, vertex.x), std::max<double>(most.y, vertex.y)};
  }
  // Without vertices the extremes still hold their huge starting values, so the bounds keep their
  // default.
  if (!triangles_.vertices.empty()) bounds_ = Rect::between(least, most);
}

Mesh::~Mesh() {
  // Names from a lost context may belong to other objects in the present one.
  if (!vertex_array_ || context_ != gl::context()) return;
  glDeleteVertexArrays(1, &vertex_array_);
  glDeleteBuffers(2, buffers_);
}

void Mesh::bind() const {
  if (vertex_array_ && context_ == gl::context()) {
    glBindVertexArray(vertex_array_);
    return;
  }
  context_ = gl::context();
  glGenVertexArrays(1, &vertex_array_);
  glGenBuffers(2, buffers_);
  glBindVertexArray(vertex_array_);
  glBindBuffer(GL_ARRAY_BUFFER, buffers_[0]);
  // The vertex array records this binding, so it has to be bound before.
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers_[1]);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(triangles_.vertices.size() * sizeof(Vertex)),
               triangles_.vertices.data(), GL_STATIC_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(triangles_.indices.size() * 4),
               triangles_.indices.data(), GL_STATIC_DRAW);
  describe_vertices(sizeof(Vertex));
}

}  // namespace kelbrin
