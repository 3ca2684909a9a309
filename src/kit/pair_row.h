// A label and its value on one line. Where both do not fit they wrap, each in its own part.
#pragma once

#include "engine/containers.h"
#include "engine/label.h"

namespace kelbrin {

class PairRow : public Container {
 public:
  PairRow(std::unique_ptr<Label> key, std::unique_ptr<Label> value);
  std::string_view kind() const override { return "PairRow"; }
  Label* key() const { return key_; }
  Label* value() const { return value_; }

 protected:
  double width_of(bool natural) const override;
  double measure_height(double width) const override;
  void arrange() override;

 private:
  double value_width(double width) const;
  Label* key_;
  Label* value_;
};

}  // namespace kelbrin
