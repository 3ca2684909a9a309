// Sprites.
#include "engine/sprite.h"

#include <algorithm>

#include "draw/renderer.h"

namespace kelbrin {

Sprite::Sprite(TextureRef texture) : texture_(std::move(texture)) {
  add_kind(Kind::SPRITE);
}

Sprite* Sprite::texture(TextureRef texture) {
  texture_ = std::move(texture);
  return this;
}

Sprite* Sprite::region(const Rect& region) {
  region_ = region;
  return this;
}

Sprite* Sprite::sheet(int columns, int rows) {
  // At least one of each, as frame_region() divides by them.
  columns_ = std::max(columns, 1);
  rows_ = std::max(rows, 1);
  return this;
}

Sprite* Sprite::frame(int number) {
  // Kept as it is and limited only in frame_region(), so sheet() may be called after this.
  frame_ = number;
  return this;
}

Sprite* Sprite::centred(bool on) {
  centred_ = on;
  return this;
}

Sprite* Sprite::offset(Vec2 offset) {
  offset_ = offset;
  return this;
}

// The part of the texture to draw. A sheet of 4 by 2 on a texture of 64 by 32 has frames of 16 by
// 16; frame 5 is in column 1 of row 1, at 16, 16.
Rect Sprite::frame_region() const {
  if (!texture_) return {};
  // A plain region needs no look at the texture's size.
  if (columns_ * rows_ == 1 && !region_.empty()) return region_;
  const Vec2 whole = texture_->size();
  const Rect all = region_.empty() ? Rect{0, 0, whole.x, whole.y} : region_;
  if (columns_ * rows_ == 1) return all;
  // Numbers outside the sheet show its first or last frame.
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
  // The distance from the drawn corner, added to the frame's corner, is the place in the texture.
  // With a frame of 16 by 16, centred, the origin is 8, 8 inside it.
  return texture_ && drawn.contains(point) &&
         texture_->opaque_at(point - drawn.position() + frame_region().position());
}

bool sprites_cover(const Element& element, Vec2 point) {
  // The cast rests on the kind that the constructor of Sprite adds.
  if (element.is(Kind::SPRITE) && static_cast<const Sprite&>(element).covers(point)) return true;
  // Each child gets the point in its own coordinates. Hidden children are left out with all below
  // them; whether the first element is visible is up to the caller.
  return std::ranges::any_of(element.children(), [point](const Element* child) {
    return child->visible() && sprites_cover(*child, child->local_transform().inverse() * point);
  });
}

void Sprite::draw(Renderer& renderer, const Transform& to_screen, const DrawState& state,
                  const Sampling& sampling) const {
  const Rect region = frame_region();
  // The same corner as in drawn_rect(), from the region already at hand instead of working it out
  // twice.
  const Vec2 corner = centred_ ? offset_ - region.size() / 2 : offset_;
  renderer.draw(texture_, {corner.x, corner.y, region.w, region.h}, region, to_screen, state,
                sampling);
}

}  // namespace kelbrin
