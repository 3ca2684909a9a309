// A picture in a field: whole, a region, or a frame of a sheet. Fields have thousands: they are
// drawn without a record of their own.
#pragma once

#include "engine/element.h"

namespace kelbrin {

class Renderer;
struct DrawState;

class Sprite : public Element {
 public:
  explicit Sprite(TextureRef texture = nullptr);
  std::string_view kind() const override { return "Sprite"; }

  const TextureRef& texture() const { return texture_; }
  Sprite* texture(TextureRef texture);
  // The part that is drawn, in the texture's logical px; an empty one stands for the whole. It may
  // reach beyond the texture.
  const Rect& region() const { return region_; }
  Sprite* region(const Rect& region);
  // Cuts the region into frames of equal size, counted by rows.
  Sprite* sheet(int columns, int rows);
  int frame() const { return frame_; }
  Sprite* frame(int number);
  // Centred on the element's origin, or with its top left corner there.
  Sprite* centred(bool on);
  // Moves the picture by px of its own, before any scale.
  Sprite* offset(Vec2 offset);

  Vec2 picture_size() const { return frame_region().size(); }
  Rect drawn_rect() const;
  // Is there an opaque pixel at a point given in own coordinates?
  bool covers(Vec2 point) const;

 private:
  friend class Painter;
  void draw(Renderer& renderer, const Transform& to_screen, const DrawState& state,
            const Sampling& sampling) const;
  Rect frame_region() const;

  TextureRef texture_;
  Rect region_;
  Vec2 offset_;
  int columns_ = 1, rows_ = 1, frame_ = 0;
  bool centred_ = true;
};

// The same for all sprites that an element shows, itself among them.
bool sprites_cover(const Element& element, Vec2 point);

}  // namespace kelbrin
