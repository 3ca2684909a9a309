#include "pages/unit_view_3d.h"

#include "content/tanks.h"
#include "engine/animation.h"
#include "kit/module_art.h"
#include "kit/tile_ground.h"

namespace kelbrin {

namespace {

// So narrow that the tank fills the view, and its gun just stays inside while it turns.
constexpr ModelCamera CAMERA{.from = {4, 3, 4}, .to = {0, 0.32, 0}, .angle = 18};
// 50° from above, 35° from the side.
constexpr ModelLight LIGHT{.direction = {0.369, -0.766, -0.527},
                           .energy = 1.3,
                           .ambient = {0.62f, 0.64f, 0.7f},
                           .ambient_energy = 0.95,
                           .ground = {0.48f, 0.50f, 0.60f}};
constexpr double SHAPE = 1.47;  // least width for a height of 1

}  // namespace

ModuleFile UnitView3D::scene_for(std::string_view troop_class) {
  return troop_class == "tank" ? tank("heavy") : ModuleFile();
}

ModuleFile UnitView3D::tank(std::string_view kind) {
  const TankKind* tank = Tanks::find(kind);
  if (!tank) return {};
  return Modules::file(Modules::find("tanks", tank->id), tank->model);
}

UnitView3D::UnitView3D(const ModuleFile& model) {
  if (model.path.empty()) return;
  picture_ = add<ModelPicture>(nullptr, CAMERA, LIGHT);
  picture_->turn(angle_)->pointer(Pointer::IGNORE);
  frame_steps(true);
  steps_when_seen(true);
  if (!model.packaged) {
    show(ModuleArt::model(model));
    return;
  }
  // Reading a model takes longer than a frame.
  coming_ = Loader::load({model.path});
  coming_->finished.connect(*this, [this, path = model.path] { show(Model::load(path)); });
}

void UnitView3D::show(ModelRef model) {
  constexpr double APPEARS = 0.15;  // seconds
  picture_->model(std::move(model));
  animate(this).to(opacity_of(picture_), 1, APPEARS).from(0);
}

// The stage: a pool of light, two faint beams, a floor with a pale rim, the shade under the tracks.
void UnitView3D::on_draw(Canvas& canvas) {
  constexpr Color POOL = Color::rgb(0x2B83B4), PALE = Color::rgb(0xA9DBF5);
  constexpr double FLOOR = 0.63;  // share of the height at which the middle of the floor lies
  constexpr int POINTS = 72;
  const double tank = model_height();
  const Vec2 room{size().x, tank}, middle{room.x / 2, (size().y - tank) / 2 + FLOOR * tank};
  const Vec2 half{0.43 * room.x, 0.23 * room.y};
  const auto light = [&](Vec2 reach, const Color& color) {
    canvas.set_transform(Transform::move(middle) * Transform::scale(reach));
    draw_glow(canvas, {}, 1, color);
    canvas.reset_transform();
  };
  light({room.x / 2, 0.50 * room.y}, POOL.with_opacity(0.60f));
  for (const double side : {-1.0, 1.0}) {
    const double top = room.x / 2 + side * 0.24 * room.x, foot = room.x / 2 + side * 0.27 * room.x;
    const double narrow = 0.035 * room.y, wide = 0.17 * room.y;
    const Color lit = PALE.with_opacity(0.16f), out = PALE.with_opacity(0);
    canvas.quad({Vec2{top - narrow, 0},
                 {top + narrow, 0},
                 {foot + wide, middle.y},
                 {foot - wide, middle.y}},
                {lit, lit, out, out});
  }
  light(half * 1.15, POOL.with_opacity(0.90f));
  std::vector<Vec2> rim;
  for (int i = 0; i <= POINTS; ++i)
    rim.push_back(middle + Vec2::from_angle(TAU * i / POINTS) * half);
  canvas.stroke(rim, PALE.with_opacity(0.14f), 11);
  canvas.stroke(rim, PALE.with_opacity(0.30f), 3);
  light(Vec2{0.50, 0.17} * tank, Color{0, 0.03f, 0.07f, 0.75f});
}

// In a narrow place it gets smaller instead of losing its ends.
double UnitView3D::model_height() const {
  return std::min(size().y, size().x / SHAPE);
}

void UnitView3D::on_resized() {
  const double height = model_height();
  if (picture_) picture_->place({0, (size().y - height) / 2, size().x, height});
}

void UnitView3D::cancel_press() {
  Control::cancel_press();
  down_ = false;
}

void UnitView3D::on_frame(double seconds) {
  idle_ += seconds;
  if (idle_ < IDLE || shown_rect().empty()) return;
  angle_ += SPIN * seconds;
  picture_->turn(angle_);
}

void UnitView3D::on_input(InputEvent& event) {
  const bool drag = event.is_motion() && down_;
  if (!drag && event.type != InputEvent::Type::BUTTON) return;
  event.consume();
  idle_ = 0;
  if (event.is_left()) down_ = event.pressed;
  if (!drag || !picture_) return;
  angle_ += event.step.x * DRAG;
  picture_->turn(angle_);
}

}  // namespace kelbrin
