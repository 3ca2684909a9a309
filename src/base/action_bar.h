// The row of buttons that opens under the selected building. It only tells which one was pressed.
#pragma once

#include <string>
#include <vector>

#include "engine/element.h"
#include "game/catalogue/buildings.h"

namespace kelbrin {

class BuildingView;
class GameCore;
class Row;

class BaseActionBar : public Element {
 public:
  BaseActionBar();
  std::string_view kind() const override { return "BaseActionBar"; }

  // What the building offers as it stands now, the main action second.
  static std::vector<ActionName> actions(const GameCore& core, std::string_view slot_id);

  void show_for(const BuildingView& view, const GameCore& core);
  // What the building offers may have changed while the bar is open.
  void refresh(const GameCore& core);
  void hide_bar();
  void zoom(double zoom);
  // Moves the buttons up by that many view units, where something else lies over their place.
  void raise(double up) { raised_->position({0, -up}); }
  // Draws the eye to the main button, or to the one that the main quest asks for.
  void point_out(const GameCore& core);
  // What it takes around the plot's south corner, in view units; empty while hidden.
  Rect room() const;

  Signal<std::string, ActionName> action;  // of a plot

 private:
  void fill(std::vector<ActionName> ids);
  void add_item(ActionName id);
  void move_row(double by);
  void pulse(size_t item);

  std::vector<ActionName> shown_;
  Element* raised_;
  Row* row_;
  std::string slot_id_;
};

}  // namespace kelbrin
