// A band or line that fades out towards its ends: headings and rules.
#pragma once

#include "draw/box.h"

namespace kelbrin {

class RibbonBox : public Box {
 public:
  using Box::Box;

  Color fill{0, 0, 0, 0};
  Color edge{0, 0, 0, 0};  // lines along the top and the bottom
  float edge_width = 2;
  float fade_left = 0.3f, fade_right = 0.3f;  // shares of the width; together at most 1

  void draw(Canvas& canvas, const Rect& rect, const Element& element) const override;
  BoxRef copy() const override { return std::make_shared<RibbonBox>(*this); }
};

}  // namespace kelbrin
