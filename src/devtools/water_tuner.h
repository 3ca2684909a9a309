// Every number of the water's shaders as a slider, over the lower part of the screen. A change
// reaches all water that is seen at once, and is kept for every later start, in any build.
#pragma once

#include "devtools/dev_rows.h"
#include "devtools/late_save.h"
#include "engine/layer.h"

namespace kelbrin {

class IsoV2WaterTuner : public Layer {
 public:
  IsoV2WaterTuner();
  std::string_view kind() const override { return "IsoV2WaterTuner"; }

  // A power of ten that parts the range into about 200 to 2000 steps.
  static double step_of(double range);

 private:
  std::vector<DevRow> rows();
  double value(const std::string& name, double otherwise) const;
  void set(const std::string& name, double value);
  void push(const std::string& name, double value);
  void copy() const;
  void reset();

  Dict values_;
  LateSave* save_;
  DevList* list_;
};

}  // namespace kelbrin
