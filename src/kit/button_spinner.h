// A turning arc on a button whose request is under way. Its owner shows and hides it.
#pragma once

#include "engine/button.h"

namespace kelbrin {

class ButtonSpinner : public Control {
 public:
  static constexpr double RADIUS = 14, WIDTH = 4;
  static constexpr double INSET = 34;  // from the button's right edge to the middle

  // Adds it, hidden.
  static ButtonSpinner* attach(Button* button);
  explicit ButtonSpinner(Button& button);
  std::string_view kind() const override { return "ButtonSpinner"; }
  Color color;

 protected:
  void on_frame(double seconds) override;
  void on_leave() override;
  void on_draw(Canvas& canvas) override;

 private:
  // Beside the caption there is no room: it turns in the middle, over a darkened button.
  bool lies_on_caption() const;
  Button& button_;  // the parent
  double time_ = 0;
};

}  // namespace kelbrin
