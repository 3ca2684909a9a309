#include "world/world_view.h"

#include "core/projection.h"
#include "draw/canvas.h"
#include "engine/scenes.h"
#include "world/world_ground.h"

namespace kelbrin {

namespace {

constexpr Rect BOUNDS{-12000, -6000, 24000, 12000};
constexpr double LEAST_ZOOM = 0.05, FIRST_ZOOM = 0.62;
constexpr double CELL = 4;  // fields of the ground, in map cells
// The pattern repeats after two fields each way.
constexpr int PATTERN_WIDTH = 256, PATTERN_HEIGHT = 128;
constexpr double AROUND = 20'000;  // more than half a view at the lowest zoom

}  // namespace

WorldView::WorldView() {
  add<WorldGround>()->name("Ground");
  camera_ = add<FieldCamera>();
  camera_->name("Camera");
  camera_->zoom_min = LEAST_ZOOM;
  camera_->set_zoom(FIRST_ZOOM);
}

void WorldView::on_ready() {
  camera_->set_pan_bounds(BOUNDS, false);
  camera_->set_input_enabled(true);
}

void add_world_scenes() {
  scenes().add(std::string(WorldView::SCENE), {[] { return std::make_unique<WorldView>(); }});
}

}  // namespace kelbrin
