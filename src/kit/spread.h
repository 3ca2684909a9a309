// Cards beside each other where the width allows it, below each other where not: as many equal
// columns as fit the cards. Cards of one line share its height.
#pragma once

#include "engine/containers.h"
#include "kit/tokens.h"

namespace kelbrin {

class Spread : public Container {
 public:
  // The least width of a column, and the room between lines; 0: as much as between blocks.
  explicit Spread(double least = 480, int most_columns = 2, double apart = 0);
  std::string_view kind() const override { return "Spread"; }
  // Keeps the greatest number of columns, however narrow they get.
  Spread* all_columns(bool on);

 protected:
  double width_of(bool natural) const override;
  double measure_height(double width) const override;
  void arrange() override;

 private:
  double across() const;
  double apart() const;
  int columns(double width) const;
  double walk(double width, bool place) const;
  double least_;
  int most_;
  double apart_;
  bool all_columns_ = false;
};

}  // namespace kelbrin
