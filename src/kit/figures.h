// The few numbers that decide, in the foot of a page: each below its name where there is room for
// all on one line, else two pairs a line. They never break.
//
//   figures_ = body_->foot()->add<Figures>();
//   figures_->show({{"Squad power"_t, grouped_number(power)}, …});  // as often as they change
#pragma once

#include <vector>

#include "engine/containers.h"
#include "kit/ui_kit.h"

namespace kelbrin {

class Figures : public Container {
 public:
  std::string_view kind() const override { return "Figures"; }
  void show(const std::vector<UiKit::PairItem>& items);

 protected:
  double width_of(bool natural) const override;
  double measure_height(double width) const override;
  void arrange() override;
  void on_draw(Canvas& canvas) override;

 private:
  struct Figure {
    Label* name;
    Label* value;
    double beside() const;  // width of both on one line
    double below() const;   // of the wider one
  };
  double gap_on_one_line(double width) const;
  double line_height() const;
  double left_half(double width) const;

  std::vector<Figure> figures_;
  std::vector<Rect> rules_;  // between neighbours
};

}  // namespace kelbrin
