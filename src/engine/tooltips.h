// Shows the tooltip of the control on which the mouse rests or a finger is held. One service does
// it for the whole program; the look is "Tooltip".
#pragma once

#include "engine/element.h"

namespace kelbrin {

class Control;
class Label;
class Layer;
class Panel;

class Tooltips : public Element {
 public:
  Tooltips();
  bool shown() const;

 protected:
  void on_frame(double seconds) override;

 private:
  void show(const Control& control);

  Layer* layer_;
  Panel* panel_;
  Label* text_;
  Weak<Control> over_;
  Vec2 from_;
  double rest_ = 0;
};

}  // namespace kelbrin
