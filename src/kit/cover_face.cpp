// Cutting a face out of its picture.
#include "kit/cover_face.h"

#include <algorithm>

#include "kit/round_outline.h"

namespace kelbrin {

CoverFace* CoverFace::fill(Control* parent, TextureRef picture) {
  auto* face = parent->add<CoverFace>(std::move(picture));
  face->laid_out(false)->Control::fill();
  return face;
}

CoverFace::CoverFace(TextureRef picture) : texture_(std::move(picture)) {
  pointer(Pointer::IGNORE);
}

CoverFace* CoverFace::texture(TextureRef picture) {
  texture_ = std::move(picture);
  redraw();
  return this;
}

void CoverFace::on_draw(Canvas& canvas) {
  const double w = size().x, h = size().y;
  if (!texture_ || w <= 0 || h <= 0) return;
  const Vec2 whole = texture_->size();
  const double zoom = std::max(w / whole.x, h / whole.y);
  const Vec2 corner = (whole - size() / zoom) / 2;  // of the visible part, in the picture

  // A full outline and a clear one a pixel further out: the edge is smooth.
  const double soft = canvas.pixel() / 2;
  const double radius = std::min<double>(look_constant("corner_radius"), std::min(w, h) / 2);
  Triangles face;
  for (const auto& [out, opacity] : {std::pair(-std::min(soft, radius), 1.0f), {soft, 0.0f}}) {
    for (Vec2 at : round_outline(own_rect().grown(out), radius + out, CORNER_STEPS)) {
      const Vec2 uv = (corner + at / zoom) * Vec2{1 / whole.x, 1 / whole.y};
      face.vertices.push_back({.x = static_cast<float>(at.x),
                               .y = static_cast<float>(at.y),
                               .u = static_cast<float>(uv.x),
                               .v = static_cast<float>(uv.y),
                               .color = {1, 1, 1, opacity}});
    }
  }
  const auto count = static_cast<uint32_t>(face.vertices.size() / 2);
  for (uint32_t i = 0; i < count; ++i) {
    const uint32_t next = (i + 1) % count, out = count + i, next_out = count + next;
    if (i > 0 && next > 0) face.indices.insert(face.indices.end(), {0, i, next});
    face.indices.insert(face.indices.end(), {i, out, next_out, i, next_out, next});
  }
  canvas.triangles(face, texture_);

  const auto* outer = parent()->as<Control>();
  const Box* rim = outer ? outer->look_box("rim") : nullptr;
  if (rim) rim->draw(canvas, own_rect(), *this);
}

}  // namespace kelbrin
