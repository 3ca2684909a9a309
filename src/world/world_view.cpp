#include "world/world_view.h"

#include "core/projection.h"
#include "draw/canvas.h"
#include "engine/scenes.h"
#include "fields/layout.h"

namespace kelbrin {

namespace {

constexpr Rect BOUNDS{-12000, -6000, 24000, 12000};
constexpr double LEAST_ZOOM = 0.05, FIRST_ZOOM = 0.62;
constexpr double CELL = 4;  // fields of the ground, in map cells
// The pattern repeats after two fields each way.
constexpr int PATTERN_WIDTH = 256, PATTERN_HEIGHT = 128;
constexpr double AROUND = 20'000;  // more than half a view at the lowest zoom

// Meadow in large fields of two tones with worn borders between them.
Pixels meadow() {
  constexpr Color TONES[] = {Color::rgb(0x5f7f3a), Color::rgb(0x67883f)};
  constexpr Color BORDER = Color::rgb(0x8a8550);
  Pixels pixels(PATTERN_WIDTH, PATTERN_HEIGHT);
  for (int y = 0; y < PATTERN_HEIGHT; ++y) {
    for (int x = 0; x < PATTERN_WIDTH; ++x) {
      const Vec2 place = IsoV2Math::unproject({x + 0.5, y + 0.5}) / CELL;
      const Cell field = Cell::of(place);
      const Vec2 inside = place - Vec2{double(field.x), double(field.y)};
      const double edge = std::min({inside.x, inside.y, 1 - inside.x, 1 - inside.y}) * CELL *
                          IsoV2Math::HALF_CELL.y;
      const float grain = float(IsoV2Layout::hash01({x / 2, y / 2}, 3)) * 0.05f;
      const Color ground = TONES[(field.x + field.y) & 1].lighten(grain);
      pixels.set_color(x, y, ground.mix(BORDER, float(clamp01(2 - edge)) * 0.5f));
    }
  }
  return pixels;
}

}  // namespace

WorldView::WorldView() : ground_(Texture::from_pixels(meadow())) {
  camera_ = add<FieldCamera>();
  camera_->name("Camera");
  camera_->zoom_min = LEAST_ZOOM;
  camera_->set_zoom(FIRST_ZOOM);
}

void WorldView::on_ready() {
  camera_->set_pan_bounds(BOUNDS, false);
  camera_->set_input_enabled(true);
}

void WorldView::on_draw(Canvas& canvas) {
  canvas.set_sampling({Sampling::Filter::MIPMAP, Sampling::Edge::REPEAT});
  // The middle of the view may stand on the border, so the ground goes on behind it.
  const Rect all = BOUNDS.grown(AROUND);
  canvas.picture(ground_, all, all);
}

void add_world_scenes() {
  scenes().add(std::string(WorldView::SCENE), {[] { return std::make_unique<WorldView>(); }});
}

}  // namespace kelbrin
