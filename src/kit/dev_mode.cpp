// Switching for developers.
#include "kit/dev_mode.h"

#include <cmath>

#include "engine/tree.h"

namespace kelbrin {

DevMode::DevMode(bool debug) : debug_(debug) {
  name("DevMode");
  pause(Pause::RUNS);
  unhandled_input(true);
}

DevMode* DevMode::find() {
  return Tree::running() ? Tree::current().root().child<DevMode>("DevMode") : nullptr;
}

void DevMode::on_enter() {
  apply_time_scale();
}

void DevMode::on_unhandled_input(InputEvent& event) {
  if (!debug_ || event.repeat || !event.key_pressed(Key::F3)) return;
  event.consume();
  toggle();
}

void DevMode::set_enabled(bool on) {
  on = on && debug_;
  if (on == enabled_) return;
  enabled_ = on;
  apply_time_scale();
  changed(on);
}

void DevMode::set_time_scale(double scale) {
  if (!debug_ || !std::isfinite(scale)) return;
  scale = std::clamp(scale, SCALES.front(), SCALES.back());
  if (std::abs(scale - time_scale_) < 1e-6) return;
  time_scale_ = scale;
  apply_time_scale();
  time_scale_changed(scale);
}

void DevMode::apply_time_scale() {
  if (tree()) tree()->time_scale(debug_ ? time_scale_ : 1);
}

void DevMode::show(bool& flag, bool on) {
  if (flag == on) return;
  flag = on;
  display_changed();
}

void DevMode::set_show_water(bool on) {
  if (on == water_) return;
  water_ = on;
  water_switched(on);
  display_changed();
}

void DevMode::set_land_look(const LandLook& look) {
  if (std::exchange(land_look_, look) != look) land_look_changed();
}

void DevMode::request_start_field(std::string field) {
  if (debug_) start_field_ = std::move(field);
}

}  // namespace kelbrin
