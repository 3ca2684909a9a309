// What decides on a page, and the button that does it: beside each other in low views, where the
// button is 200 to 400 wide, else above each other.
#pragma once

#include "engine/containers.h"

namespace kelbrin {

class PageFoot : public Container {
 public:
  PageFoot();
  std::string_view kind() const override { return "PageFoot"; }
  Column* numbers() const { return numbers_; }
  Row* buttons() const { return buttons_; }
  void beside(bool on);

 protected:
  double width_of(bool natural) const override;
  double measure_height(double width) const override;
  void arrange() override;

 private:
  bool shares_line() const;
  double buttons_width(double width) const;
  Column* numbers_;
  Row* buttons_;
  bool beside_ = false;
};

}  // namespace kelbrin
