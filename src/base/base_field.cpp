#include "base/base_field.h"

#include "base/traffic.h"
#include "engine/tree.h"
#include "kit/dev_mode.h"
#include "terrain/views/overlays.h"

namespace kelbrin {

BaseField::BaseField(SceneryRef scenery, std::unique_ptr<Element> ground,
                     std::unique_ptr<Element> objects)
    : scenery_(std::move(scenery)) {
  ground_ = add(std::move(ground))->name("Ground");
  objects->depth_sorted(true)->add<Element>()->name("Buildings")->depth_sorted(true);
  add(std::move(objects))->name("Objects");
  add<Element>()->name("Overlays");
  view_ = add<BaseView>(*this)->name("BaseView");
  camera_ = add<FieldCamera>()->name("Camera");
}

void BaseField::on_ready() {
  add<IsoV2BlockedView>([this](Cell cell) {
    return !traffic_ || traffic_->ways().is_open(cell);
  })->name("Blocked");
  if (DevMode* switches = DevMode::find()) {
    switches->changed.connect(*this, [this](bool) { redraw_all(); });
    switches->display_changed.connect(*this, [this] { redraw_all(); });
  }
}

void BaseField::on_leave() {
  if (DevMode* switches = DevMode::find()) {
    switches->changed.disconnect(*this);
    switches->display_changed.disconnect(*this);
  }
}

void BaseField::redraw_all() {
  for (Element* member : tree()->group("iso_v2_redraw")) member->redraw();
}

bool BaseField::blocked_visible() const {
  const DevMode* switches = DevMode::find();
  return switches && switches->show_blocked();
}

void BaseField::populate(Vec2 tank_start) {
  if (!traffic_) traffic_ = std::make_shared<IsoV2Traffic>(IsoV2Nav(*scenery_, built_));
  view_->start_up(traffic_);
  tank_ = at("Objects")->add<IsoV2TankView>(traffic_, tank_start)->name("Units");
  view_->plots_changed.connect(*tank_, [this] { tank_->nav_changed(); });
  camera_->field_tapped.connect(this, &BaseField::tap);
}

void BaseField::set_built_slots(IsoV2Layout::BuiltSlots built) {
  built_ = std::move(built);
  traffic_->ways().refresh_slots(built_);
  child("Blocked")->redraw();
}

FieldState BaseField::save_state() const {
  FieldState state = camera_->view_state();
  state.set("map", kind());
  return state;
}

void BaseField::restore_state(const FieldState& state) {
  if (state.text("map", std::string(kind())) == kind()) camera_->restore_view(state);
}

// Buildings come first; a tap on open ground sends the tank there.
void BaseField::tap(Vec2 point) {
  if (!view_->tap(canvas_transform().inverse() * point)) tank_->tap(surface_at(point));
}

}  // namespace kelbrin
