// A slider that a tap never moves: it follows a drag from where it stands.
#pragma once

#include "engine/range.h"

namespace kelbrin {

class KitSlider : public Slider {
 public:
  KitSlider();
  KitSlider(double least, double greatest, double step, double value);
  std::string_view kind() const override { return "Slider"; }
  // The present press moves the value.
  bool dragging() const { return dragging_; }
  void cancel_press() override;

 protected:
  void on_input(InputEvent& event) override;

 private:
  bool down_ = false, dragging_ = false;
  double press_x_ = 0;  // in the view
  double start_ = 0;
};

}  // namespace kelbrin
