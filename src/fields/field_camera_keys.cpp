#include "fields/field_camera_keys.h"

#include "engine/scenes.h"
#include "engine/tree.h"
#include "fields/field_camera.h"
#include "kit/held_keys.h"
#include "kit/popups.h"

namespace kelbrin {

namespace {

class FieldCameraKeys : public Element {
 public:
  FieldCameraKeys() : keys_(add<HeldKeys>()) { frame_steps(true); }
  std::string_view kind() const override { return "FieldCameraKeys"; }

 protected:
  void on_frame(double seconds) override {
    constexpr double SPEED = 900;  // view units a second
    auto* camera = parent()->as<FieldCamera>();
    const Vec2 way = keys_->way();
    if (!camera || way == Vec2{} || !camera->input_enabled()) return;
    if (UiCover::everywhere()) return;
    camera->pan_by(way.normalized() * (-SPEED * seconds));
  }

 private:
  HeldKeys* keys_;
};

}  // namespace

void add_field_camera_keys() {
  scenes().add("world/pc/field_camera_keys", {[] { return std::make_unique<FieldCameraKeys>(); }});
}

}  // namespace kelbrin
