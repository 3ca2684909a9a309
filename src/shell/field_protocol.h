// What a field (the base, the world map) can offer the shell that shows it. Every ability is
// optional: the shell asks for it on the field's root, or on its child "BaseView", and goes
// without what is not there.
//
//   if (auto* view = field->as<KeepsView>()) states[id] = view->save_state();
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "core/geometry.h"
#include "core/signal.h"
#include "core/value.h"
#include "game/catalogue/pages.h"

namespace kelbrin {

// How a field was left: "camera" [x, y], "zoom", and what else the field wants back. Only the field
// itself looks inside.
using FieldState = Dict;

// On the root.
class KeepsView {
 public:
  virtual ~KeepsView() = default;
  virtual FieldState save_state() const = 0;
  // Right after the field has entered the tree.
  virtual void restore_state(const FieldState& state) = 0;
};

// On the root: shows the place of that key.
class FindsPlace {
 public:
  virtual ~FindsPlace() = default;
  virtual void focus(std::string_view key) = 0;
};

// On the child "BaseView": shows a building plot.
class FindsPlot {
 public:
  virtual ~FindsPlot() = default;
  virtual void focus_slot(std::string_view slot_id) = 0;
};

// On the child "BaseView", or on the root of a field without one.
class AsksHud {
 public:
  virtual ~AsksHud() = default;
  Signal<PageName, View<PageParams>> page_requested;  // with its parameters
  Signal<PlaceName> place_requested;
  Signal<std::string, int64_t, Vec2> collected;  // resource id, amount, point of the view
};

}  // namespace kelbrin
