// What stands on the building plots of a base field, and the field's half of the talk with the
// shell: a child of the field's root beside "Camera" and "Objects".
#pragma once

#include "engine/chained.h"
#include "shell/field_protocol.h"

namespace kelbrin {

class BaseView : public ChainedElement<BaseView>, public AsksHud, public FindsPlot {
 public:
  std::string_view kind() const override { return "BaseView"; }

  // The root calls it once its ground and camera are in place.
  void start_up();
  void focus_slot(std::string_view slot_id) override;
};

}  // namespace kelbrin
