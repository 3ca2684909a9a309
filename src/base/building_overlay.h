// The signs over a building plot: name, price of an empty lot, timer of a build with its button,
// the bubble that calls for collecting, and the level below. They keep their size on the screen.
#pragma once

#include <string>

#include "engine/element.h"
#include "game/records.h"

namespace kelbrin {

class BuildingView;
class Button;
class Column;
class GameCore;
class Label;
class Panel;
class ProgressBar;
class Row;

class BuildingOverlay : public Element {
 public:
  // What lies above what in the layer of the signs; levels are lowest.
  static constexpr int SIGNS = 1, ACTIONS = 2, NEWS = 3;

  explicit BuildingOverlay(const BuildingView& view);
  std::string_view kind() const override { return "BuildingOverlay"; }

  void refresh(const GameCore& core);
  void zoom(double zoom);
  bool wants_collecting() const;

  // What must not be covered by other signs, around the plot's top point in view units; empty when
  // there is nothing.
  Rect room() const;
  // Of everything above that point.
  double height() const;
  // Where the level stands, in the same measure, or would stand if it were raised or not; empty
  // when there is none.
  Rect level_room() const { return level_room(raised_); }
  Rect level_room(bool raised) const;
  // Off while something else covers a part of it.
  void show_level(bool on);
  // Over the building's own foot instead of below it.
  void raise_level(bool on);
  // Moves the signs aside by that much, in view units. They glide there.
  void keep_aside(Vec2 by);
  // Fades them out while something else needs their place.
  void step_back(bool on);
  // The same for what the bars of the HUD cover: it would peep out beside them.
  void below_hud(bool signs, bool level);
  // Does a point of the view lie on a plate of this plot?
  bool covers(Vec2 view_point) const;

  Signal<std::string> collect_pressed;              // plot
  Signal<std::string, std::string> action_pressed;  // plot; "free", "help" or "speed"

 protected:
  void on_frame(double seconds) override;

 private:
  class TimerButton;
  void build_timer();
  void build_plate();
  void refresh_timer(const GameCore& core, const View<Job>& job);
  void refresh_plate(const GameCore& core);
  void show_name();
  void place();
  Vec2 level_foot(bool raised) const;

  const BuildingView& view_;  // both go with the field
  Element* float_;            // moves the signs without laying them out
  Column* stack_;
  Button* bubble_;
  Label* name_;
  Panel* timer_;
  ProgressBar* bar_;
  Label* time_;
  TimerButton* action_;
  Panel* plate_;
  Label* plate_name_;
  Label* price_;
  Panel* tag_;
  Label* level_;

  double zoom_ = 1, clock_ = 0;
  bool back_ = false, below_ = false, raised_ = false;
  bool level_shown_ = true, level_below_ = false;
  Vec2 aside_, shown_aside_;
};

}  // namespace kelbrin
