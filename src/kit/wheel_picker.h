// A drum of numbers that is rolled past a marked row: flicks glide, and it always rests on a whole
// row.
#pragma once

#include <string>
#include <vector>

#include "engine/control.h"

namespace kelbrin {

class WheelPicker : public Control {
 public:
  static constexpr double ROW = 54;  // height of a row
  static constexpr int VISIBLE = 5;
  static constexpr int FONT = 28;           // of the middle row
  static constexpr double FRICTION = 5;     // speed × e^(-5 t)
  static constexpr double SNAP = 16;        // rest of the way × e^(-16 t)
  static constexpr double MIN_SPEED = 0.6;  // rows a second; slower snaps

  WheelPicker();
  std::string_view kind() const override { return "WheelPicker"; }

  // Labels stand for the values of the same position. Tells nothing.
  void setup(std::vector<int> values, int start, std::vector<std::string> labels = {});
  int count() const { return static_cast<int>(values_.size()); }
  int value() const;  // in the middle row; 0 without values

  Signal<int> changed;

 protected:
  void on_input(InputEvent& event) override;
  void on_frame(double seconds) override;
  void on_draw(Canvas& canvas) override;

 private:
  int last() const { return std::max(count() - 1, 0); }
  int nearest() const;
  void step_by(int rows);
  void report();

  std::vector<int> values_;
  std::vector<std::string> labels_;
  double position_ = 0;  // in rows
  double speed_ = 0;     // rows a second, positive towards later values
  double notches_ = 0;   // of the mouse wheel, not yet a whole row
  double lag_ = 0;       // rows that the picture is behind, after a step
  double moved_ = 0;     // way of the pointer since the press, back and forth
  double moved_at_ = 0;
  bool dragging_ = false;
  int reported_ = 0;
};

}  // namespace kelbrin
