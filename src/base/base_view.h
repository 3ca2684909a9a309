// What stands on the building plots of a base field, kept in step with the player's game, what a
// tap on it means, and the field's half of the talk with the shell. A child of the field's root
// beside "Camera", "Objects" and "Overlays".
#pragma once

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/building_view.h"
#include "base/power_line.h"
#include "engine/loader.h"
#include "game/catalogue/buildings.h"
#include "shell/field_protocol.h"

namespace kelbrin {

class BaseActionBar;
class BaseField;
class BaseFields;
class BaseHarvester;
class BuildingOverlay;
class FieldCamera;
class GuideArrow;
class IsoV2Traffic;

class BaseView : public Element, public AsksHud, public FindsPlot {
 public:
  explicit BaseView(BaseField& field) : field_(field) {}
  std::string_view kind() const override { return "BaseView"; }

  // The field calls it once its ground and camera are in place.
  void start_up(std::shared_ptr<IsoV2Traffic> traffic);
  // One for each plot that this map and the feature switches allow, in the catalogue's order.
  std::vector<BuildingView*> views() const;

  // A tap on the field, in its own coordinates. False: it meant nothing here.
  bool tap(Vec2 point);
  // Opens the actions of a plot; an empty id closes them.
  void select(std::string_view slot_id);
  const std::string& selected() const { return selected_; }
  void focus_slot(std::string_view slot_id) override;

  Signal<> plots_changed;  // which of them are built on, and so where vehicles can drive

  // The pictures that the player's buildings need, to load them ahead.
  static Resources resources();
  // The plot that newcomers see first; empty for everybody else.
  static std::string first_slot();
  // From its sign to the middle of that view: the plot stands in the upper third, over the base.
  static Vec2 first_offset(Vec2 view_size) { return {0, view_size.y / 6}; }

 protected:
  void on_frame(double seconds) override;

 private:
  struct Plot {
    BuildingView* view;
    BuildingOverlay* overlay;
    int64_t seen_level = -1;  // at the last refresh
    BaseHarvester* truck = nullptr;
    double unloaded_at = -1;  // game time; below 0 before the first time
    bool collecting = false;  // until the answer
  };
  Plot* plot(std::string_view slot_id);
  void add_plots();
  void hear(std::string topic);
  void refresh();
  void refresh_plot(Plot& plot);
  void point_the_way();
  void arrange_signs();
  bool lies_on_chosen(const Plot& plot, const Rect& sign) const;
  void hide_covered_signs();
  bool level_misleads(const Plot& plot) const;
  void rest_unseen();

  Plot* plot_at(Vec2 point);
  void act(const std::string& slot_id, ActionName action);
  void act_on_timer(const std::string& slot_id, const std::string& action);
  Task<> collect(std::string slot_id);
  void celebrate(const Plot& plot, int64_t level);
  void float_text(double amount, std::string_view resource, Vec2 place);
  void keep_truck(Plot& plot);
  void show_unloaded(Plot& plot);
  void look_at(const Plot& plot);
  // Of building sites, and of what can be built now.
  static Resources next_pictures();
  Task<> load_next();

  BaseField& field_;
  std::vector<Plot> plots_;  // never changes after the start
  std::shared_ptr<IsoV2Traffic> traffic_;
  BaseFields* ore_ = nullptr;  // null on a map without ore
  std::optional<PowerLine> wires_;
  FieldCamera* camera_ = nullptr;
  Element* signs_ = nullptr;
  BaseActionBar* bar_ = nullptr;
  GuideArrow* guide_ = nullptr;
  std::string selected_;
  std::string guided_;  // shown by the arrow in place of the quest's choice
  int64_t quest_ = -1;  // the main one then
  double zoom_ = -1;
  Rect seen_;
  LoadingRef next_;
};

}  // namespace kelbrin
