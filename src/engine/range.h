// Controls that show a number between two ends.
#pragma once

#include "engine/control.h"

namespace kelbrin {

class Range : public Control {
 public:
  Range();
  std::string_view kind() const override { return "Range"; }

  double least_value() const { return least_; }
  double greatest_value() const { return greatest_; }
  double step() const { return step_; }
  double value() const { return value_; }
  double share() const { return greatest_ > least_ ? (value_ - least_) / (greatest_ - least_) : 0; }
  // Values are held between the ends and to the step; a step of 0 allows any.
  void set_range(double least, double greatest, double step = 0);
  void set_value(double value);
  void set_silently(double value);

  Signal<double> value_changed;

 protected:
  virtual double held(double value) const;
  virtual void on_value() { redraw(); }

 private:
  double least_ = 0, greatest_ = 100, step_ = 0, value_ = 0;
};

// Boxes `ground` and `fill`. A caption is an ordinary label laid over it.
class ProgressBar : public Range {
 public:
  ProgressBar();
  ProgressBar(double value, double greatest);
  std::string_view kind() const override { return "ProgressBar"; }
  using Range::value;
  ProgressBar* range(double least, double greatest) { return set_range(least, greatest), this; }
  ProgressBar* value(double value) { return set_value(value), this; }

 protected:
  double measure_width() const override;
  double measure_height(double width) const override;
  void on_draw(Canvas& canvas) override;
};

// Horizontal: boxes `track`, `fill`; picture `grabber`. Its pointer handling can be replaced by
// consuming the events of `input` or overriding `on_input`.
class Slider : public Range {
 public:
  Slider();
  std::string_view kind() const override { return "Slider"; }
  using Range::value;
  Slider* range(double least, double greatest, double step = 0) {
    return set_range(least, greatest, step), this;
  }
  Slider* value(double value) { return set_value(value), this; }
  double grabber_width() const;

 protected:
  double measure_height(double width) const override;
  void on_draw(Canvas& canvas) override;
  void on_input(InputEvent& event) override;

 private:
  bool down_ = false;
};

// Boxes `scroll`, `grabber`, `grabber_highlight`, `grabber_pressed`; as wide as the margins of
// `scroll`.
class ScrollBar : public Range {
 public:
  explicit ScrollBar(bool upright = true);
  std::string_view kind() const override { return "ScrollBar"; }
  bool upright() const { return upright_; }
  // The part of the whole length that is in view. Values run from 0 to length − page.
  double length() const { return greatest_value(); }
  double page() const { return page_; }
  void set_page(double length, double page);
  double room() const { return std::max(length() - page_, 0.0); }

 protected:
  double held(double value) const override;
  double measure_width() const override;
  double measure_height(double width) const override;
  void on_draw(Canvas& canvas) override;
  void on_input(InputEvent& event) override;
  void on_hover(bool on) override;

 private:
  Rect grabber() const;
  const bool upright_;
  double page_ = 0, grab_at_ = 0, grab_value_ = 0;
  bool down_ = false, hovered_ = false;
};

}  // namespace kelbrin
