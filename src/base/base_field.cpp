#include "base/base_field.h"

#include "base/traffic.h"

namespace kelbrin {

BaseField::BaseField(std::unique_ptr<Element> ground, std::unique_ptr<Element> objects) {
  ground_ = add(std::move(ground))->name("Ground");
  objects->depth_sorted(true)->add<Element>()->name("Buildings")->depth_sorted(true);
  add(std::move(objects))->name("Objects");
  add<Element>()->name("Overlays");
  view_ = add<BaseView>()->name("BaseView");
  camera_ = add<FieldCamera>()->name("Camera");
}

void BaseField::populate(Vec2 tank_start) {
  const auto traffic = std::make_shared<IsoV2Traffic>();
  view_->start_up(traffic);
  tank_ = at("Objects")->add<IsoV2TankView>(traffic, tank_start)->name("Units");
  view_->plots_changed.connect(*tank_, [this] { tank_->nav_changed(); });
  camera_->field_tapped.connect(this, &BaseField::tap);
}

// Buildings come first; a tap on open ground sends the tank there.
void BaseField::tap(Vec2 point) {
  if (!view_->tap(canvas_transform().inverse() * point)) tank_->tap(surface_at(point));
}

}  // namespace kelbrin
