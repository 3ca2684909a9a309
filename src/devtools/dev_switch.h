// A switch that shows whether something is on: a pill with a knob.
#pragma once

#include "engine/button.h"

namespace kelbrin {

class DevSwitch : public ToggleButton {
 public:
  DevSwitch() { look("HeaderAction")->least({76, 44})->fit_y(Fit::CENTRE); }
  std::string_view kind() const override { return "DevSwitch"; }

 protected:
  void on_draw(Canvas& canvas) override;
};

// The strip by which the developer sheet is pulled.
class DevGrip : public Control {
 public:
  static constexpr double TAP = 14;  // a shorter way is a tap

  DevGrip() { least({0, 30})->pointer(Pointer::STOP); }
  std::string_view kind() const override { return "DevGrip"; }
  void cancel_press() override;

  Signal<> grabbed;
  Signal<double> dragged, moved;  // the way down since the press; the last one tells the whole

 protected:
  void on_input(InputEvent& event) override;
  void on_draw(Canvas& canvas) override;

 private:
  bool down_ = false;
  double press_ = 0;
};

}  // namespace kelbrin
