// Meshes on the graphics card.
#include "draw/mesh.h"

#include <algorithm>

#include "draw/shader_program.h"

namespace kelbrin {

Mesh::Mesh(Triangles triangles) : triangles_(std::move(triangles)) {
  Vec2 least{1e30, 1e30}, most{-1e30, -1e30};
  for (const Vertex& vertex : triangles_.vertices) {
    least = {std::min<double>(least.x, vertex.x), std::min<double>(least.y, vertex.y)};
    most = {std::max<double>(most.x, vertex.x), std::max<double>(most.y, vertex.y)};
  }
  if (!triangles_.vertices.empty()) bounds_ = Rect::between(least, most);
}

Mesh::~Mesh() {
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
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers_[1]);
  glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(triangles_.vertices.size() * sizeof(Vertex)),
               triangles_.vertices.data(), GL_STATIC_DRAW);
  glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(triangles_.indices.size() * 4),
               triangles_.indices.data(), GL_STATIC_DRAW);
  describe_vertices(sizeof(Vertex));
}

}  // namespace kelbrin
