// What a look draws behind and around a control. Boxes are shared and live: change one in place,
// call `changed`, and every control that uses it lays out and draws again.
#pragma once

#include <memory>

#include "draw/canvas.h"

namespace kelbrin {

class Element;

// Draws nothing; its margins keep the content away from the edges.
class Box {
 public:
  Box() = default;
  explicit Box(const Edges& margin) : margin(margin) {}
  virtual ~Box() = default;

  Edges margin;  // between the edge of the box and the content

  Vec2 margin_size() const { return {margin.left + margin.right, margin.top + margin.bottom}; }
  Rect content(const Rect& rect) const {
    return {rect.x + margin.left, rect.y + margin.top, rect.w - margin.left - margin.right,
            rect.h - margin.top - margin.bottom};
  }

  // The element tells boxes that vary with its name and place; they keep no state of it.
  virtual void draw(Canvas& /*canvas*/, const Rect& /*rect*/, const Element& /*element*/) const {}
  virtual std::shared_ptr<Box> copy() const { return std::make_shared<Box>(*this); }
  void changed() const;
};
using BoxRef = std::shared_ptr<Box>;

// Plain colour, border, rounded corners, shadow.
class FlatBox : public Box {
 public:
  FlatBox() = default;
  explicit FlatBox(const BoxLook& look, const Edges& margin = {}) : Box(margin), look(look) {}

  BoxLook look;
  Edges expand;  // drawn that far beyond the control

  Rect shape(const Rect& rect) const {
    return {rect.x - expand.left, rect.y - expand.top, rect.w + expand.left + expand.right,
            rect.h + expand.top + expand.bottom};
  }
  void draw(Canvas& canvas, const Rect& rect, const Element& element) const override;
  BoxRef copy() const override { return std::make_shared<FlatBox>(*this); }
};

// A picture whose corners keep their size.
class ImageBox : public Box {
 public:
  ImageBox(TextureRef texture, const Edges& corners, const Edges& margin = {})
      : Box(margin), texture(std::move(texture)), corners(corners) {}

  TextureRef texture;
  Edges corners;
  Color tint;
  bool middle = true;

  void draw(Canvas& canvas, const Rect& rect, const Element& element) const override;
  BoxRef copy() const override { return std::make_shared<ImageBox>(*this); }
};

}  // namespace kelbrin
