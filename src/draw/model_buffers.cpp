// Bringing models to the graphics card.
#include "draw/model_buffers.h"

namespace kelbrin {

// Copies the surfaces of a model into buffers on the graphics card, the body's first and then the
// turret's, in one flat list. Model::upload_part spreads the work over calls: textures come first,
// and the buffers are made in one go once no texture has work left. The buffers belong to the
// context they were made in and are built anew when it changes.
Model::Buffers::Buffers(const Model& model) : context(gl::context()) {
  for (const auto* part : {&model.body(), &model.turret()}) {
    for (const ModelSurface& surface : *part) {
      Surface made;
      glGenVertexArrays(1, &made.vertex_array);
      glGenBuffers(1, &made.vertices);
      glGenBuffers(1, &made.indices);
      glBindVertexArray(made.vertex_array);
      glBindBuffer(GL_ARRAY_BUFFER, made.vertices);
      glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(surface.vertices.size() * sizeof(ModelVertex)),
                   surface.vertices.data(), GL_STATIC_DRAW);
      glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, made.indices);
      glBufferData(GL_ELEMENT_ARRAY_BUFFER, GLsizeiptr(surface.indices.size() * 4),
                   surface.indices.data(), GL_STATIC_DRAW);
      // Must match the fields of ModelVertex: position, normal, uv, open. They start at bytes 0,
      // 12, 24 and 32.
      constexpr GLint SIZES[] = {3, 3, 2, 1};
      size_t offset = 0;
      for (GLuint i = 0; i < 4; ++i) {
        glEnableVertexAttribArray(i);
        glVertexAttribPointer(i, SIZES[i], GL_FLOAT, GL_FALSE, sizeof(ModelVertex),
                              reinterpret_cast<const void*>(offset));
        offset += size_t(SIZES[i]) * 4;
      }
      surfaces.push_back(made);
    }
  }
  // Otherwise a later index buffer binding would change the last surface's vertex array.
  glBindVertexArray(0);
}

Model::Buffers::~Buffers() {
  // In another context these names may stand for other objects.
  if (context != gl::context()) return;
  for (const Surface& surface : surfaces) {
    glDeleteVertexArrays(1, &surface.vertex_array);
    const GLuint buffers[] = {surface.vertices, surface.indices};
    glDeleteBuffers(2, buffers);
  }
}

bool Model::upload_part() const {
  if (!gl::context()) return false;
  for (const ModelMaterial& material : materials_) {
    // Returns after one texture reports work, so the caller has to call again.
    if (material.texture && material.texture->upload_part()) return true;
  }
  // Replacing buffers of a lost context deletes nothing on the card, as their destructor compares
  // contexts.
  if (!buffers_ || buffers_->context != gl::context()) buffers_ = std::make_unique<Buffers>(*this);
  return false;
}

}  // namespace kelbrin
