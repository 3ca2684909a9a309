// What stands on the building plots of a base field, kept in step with the player's game, and the
// field's half of the talk with the shell. A child of the field's root beside "Camera" and
// "Objects".
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/building_view.h"
#include "shell/field_protocol.h"

namespace kelbrin {

class BaseView : public ChainedElement<BaseView>, public AsksHud, public FindsPlot {
 public:
  std::string_view kind() const override { return "BaseView"; }

  // The root calls it once its ground and camera are in place.
  void start_up();
  // One for each plot that this map and the feature switches allow, in the catalogue's order.
  const std::vector<BuildingView*>& views() const { return views_; }
  void focus_slot(std::string_view slot_id) override;

  // The pictures that the player's buildings need, to load them ahead.
  static std::vector<std::string> resources();

 private:
  void hear(std::string topic);
  void refresh();

  std::vector<BuildingView*> views_;
};

}  // namespace kelbrin
