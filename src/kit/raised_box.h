// A flat box whose edges catch the light: the plates and buttons of the interface.
#pragma once

#include "draw/box.h"

namespace kelbrin {

class RaisedBox : public FlatBox {
 public:
  using FlatBox::FlatBox;

  float light = 0;  // opacity of the white line along the upper inside
  float light_width = 2;
  float foot = 0;  // opacity of the darker band along the lower inside
  float foot_width = 4;
  float step = 0;  // height of the hard shadow on which the box stands
  Color step_color{0, 0, 0, 1};

  void draw(Canvas& canvas, const Rect& rect, const Element& element) const override;
  BoxRef copy() const override { return std::make_shared<RaisedBox>(*this); }
};

}  // namespace kelbrin
