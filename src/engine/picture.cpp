// Pictures and plain colours as controls.
#include "engine/picture.h"

#include <algorithm>

namespace kelbrin {

Picture::Picture(TextureRef texture, double least_side) : texture_(std::move(texture)) {
  pointer(Pointer::IGNORE);
  if (least_side > 0) least({least_side, least_side});
}

Picture* Picture::texture(TextureRef texture) {
  if (texture == texture_) return this;
  texture_ = std::move(texture);
  redraw();
  return this;
}

Picture* Picture::picture_fit(PictureFit fit) {
  fit_ = fit;
  redraw();
  return this;
}

Rect Picture::drawn_rect() const {
  if (!texture_ || fit_ == PictureFit::STRETCH) return own_rect();
  const Vec2 whole = texture_->size();
  const double x = size().x / whole.x, y = size().y / whole.y;
  const Vec2 drawn = whole * (fit_ == PictureFit::COVER ? std::max(x, y) : std::min(x, y));
  Rect rect = Rect::around(size() / 2, drawn);
  if (fit_ == PictureFit::KEEP_TOP) rect.y = 0;
  return rect;
}

void Picture::on_draw(Canvas& canvas) {
  if (!texture_ || size().x <= 0 || size().y <= 0) return;
  const Rect drawn = drawn_rect();
  if (fit_ != PictureFit::COVER) {
    canvas.picture(texture_, drawn);
    return;
  }
  // Only the part that lies inside.
  const double scale = drawn.w / texture_->size().x;
  const Vec2 corner = (drawn.position() * -1) / scale, part = size() / scale;
  canvas.picture(texture_, own_rect(), Rect{corner.x, corner.y, part.x, part.y});
}

ColorRect* ColorRect::color(const Color& color) {
  color_ = color;
  redraw();
  return this;
}

void ColorRect::on_draw(Canvas& canvas) {
  canvas.rect(own_rect(), color_);
}

NinePatch::NinePatch(TextureRef texture, const Edges& corners, bool middle)
    : texture_(std::move(texture)), corners_(corners), middle_(middle) {
  pointer(Pointer::IGNORE);
}

void NinePatch::on_draw(Canvas& canvas) {
  if (texture_) canvas.nine_patch(texture_, own_rect(), corners_, {}, middle_);
}

}  // namespace kelbrin
