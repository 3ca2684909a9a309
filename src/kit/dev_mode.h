// The developer's switches: a service that holds them and tells when they change. Developer mode
// and the time scale exist in debug builds only; nothing is stored.
#pragma once

#include <array>
#include <string>

#include "core/build_facts.h"
#include "engine/element.h"
#include "kit/land_look.h"

namespace kelbrin {

// The developer sheet lies above every folder that has a button for it. Builds with developer tools
// set these two; without them it is never allowed.
struct DevSheetDoor {
  bool (*allowed)() = [] { return false; };
  void (*toggle)() = [] {};
};

class DevMode : public Element {
 public:
  static constexpr std::array SCALES = {0.25, 0.5, 1.0, 2.0, 4.0};

  // Release builds are tried out by saying so.
  explicit DevMode(bool debug = DEBUG_BUILD);
  std::string_view kind() const override { return "DevMode"; }
  // The one of the running tree; null when there is none.
  static DevMode* find();

  static inline DevSheetDoor sheet;

  bool enabled() const { return enabled_; }
  void set_enabled(bool on);
  void toggle() {
    if (debug_) set_enabled(!enabled_);
  }

  // Speed of animations, timers and rules.
  double time_scale() const { return time_scale_; }
  void set_time_scale(double scale);

  bool show_grid() const { return grid_; }
  bool show_blocked() const { return blocked_; }
  bool show_water_cells() const { return water_cells_; }
  bool show_markings() const { return markings_; }
  bool show_coordinates() const { return coordinates_; }
  bool show_stats() const { return stats_; }
  bool show_glass() const { return glass_; }
  bool show_water() const { return water_; }
  void set_show_grid(bool on) { show(grid_, on); }
  void set_show_blocked(bool on) { show(blocked_, on); }
  void set_show_water_cells(bool on) { show(water_cells_, on); }
  void set_show_markings(bool on) { show(markings_, on); }
  void set_show_coordinates(bool on) { show(coordinates_, on); }
  void set_show_stats(bool on) { show(stats_, on); }
  void set_show_glass(bool on) { show(glass_, on); }
  void set_show_water(bool on);

  // How the generated base is seen from now on.
  const LandLook& land_look() const { return land_look_; }
  void set_land_look(const LandLook& look);

  // The field that the next game shell starts on; asked for once.
  void request_start_field(std::string field);
  std::string consume_start_field() { return std::exchange(start_field_, {}); }

  Signal<bool> changed;  // developer mode
  Signal<double> time_scale_changed;
  Signal<> display_changed;     // one of the eight above
  Signal<bool> water_switched;  // before `display_changed`, for what moves the water
  Signal<> land_look_changed;

 protected:
  void on_enter() override;
  void on_unhandled_input(InputEvent& event) override;

 private:
  void show(bool& flag, bool on);
  void apply_time_scale();

  const bool debug_;
  bool enabled_ = false;
  double time_scale_ = 1;
  bool grid_ = false, blocked_ = false, water_cells_ = false, markings_ = false,
       coordinates_ = true, stats_ = false, glass_ = true, water_ = true;
  LandLook land_look_;
  std::string start_field_;
};

}  // namespace kelbrin
