// How the plain boxes draw.
#include "draw/box.h"

namespace kelbrin {

void FlatBox::draw(Canvas& canvas, const Rect& rect, const Element&) const {
  canvas.box(shape(rect), look);
}

void ImageBox::draw(Canvas& canvas, const Rect& rect, const Element&) const {
  if (texture) canvas.nine_patch(texture, rect, corners, tint, middle);
}

}  // namespace kelbrin
