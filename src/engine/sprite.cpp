// Sprites.
#include "engine/sprite.h"

#include <algorithm>

#include "engine/canvas.h"

namespace kelbrin {

Sprite* Sprite::texture(TextureRef texture) {
  if (texture == texture_) return this;
  texture_ = std::move(texture);
  redraw();
  return this;
}

Sprite* Sprite::region(const Rect& region) {
  region_ = region;
  redraw();
  return this;
}

Sprite* Sprite::sheet(int columns, int rows) {
  columns_ = std::max(columns, 1);
  rows_ = std::max(rows, 1);
  redraw();
  return this;
}

Sprite* Sprite::frame(int number) {
  if (number == frame_) return this;
  frame_ = number;
  redraw();
  return this;
}

Sprite* Sprite::centred(bool on) {
  centred_ = on;
  redraw();
  return this;
}

Sprite* Sprite::offset(Vec2 offset) {
  offset_ = offset;
  redraw();
  return this;
}

Rect Sprite::frame_region() const {
  if (!texture_) return {};
  const Vec2 whole = texture_->size();
  const Rect all = region_.empty() ? Rect{0, 0, whole.x, whole.y} : region_;
  const int frame = std::clamp(frame_, 0, columns_ * rows_ - 1);
  const double w = all.w / columns_, h = all.h / rows_;
  return {all.x + frame % columns_ * w, all.y + frame / columns_ * h, w, h};
}

Rect Sprite::drawn_rect() const {
  const Vec2 size = picture_size(), corner = centred_ ? offset_ - size / 2 : offset_;
  return {corner.x, corner.y, size.x, size.y};
}

bool Sprite::covers(Vec2 point) const {
  const Rect drawn = drawn_rect();
  return texture_ && drawn.contains(point) &&
         texture_->opaque_at(point - drawn.position() + frame_region().position());
}

void Sprite::on_draw(Canvas& canvas) {
  if (texture_) canvas.picture(texture_, drawn_rect(), frame_region());
}

}  // namespace kelbrin
