#include "devtools/lowpoly_demo.h"

#include <filesystem>

#include "core/command_line.h"
#include "core/format.h"
#include "core/log.h"
#include "core/text.h"
#include "devtools/lowpoly_land.h"
#include "draw/canvas.h"
#include "engine/app.h"
#include "engine/camera.h"
#include "engine/waits.h"

namespace kelbrin {

LowpolyDemo::LowpolyDemo() : land_(std::make_shared<Mesh>(LowpolyLand::triangles())) {
  log_info("lowpoly", fill("LOWPOLY triangles: %d", {land_->index_count() / 3}));
  if (const MaterialRef water = Material::load("iso_v2/lowpoly/lowpoly_water")) {
    water->set("level_px", float(LowpolyLand::LEVEL_PX));
    water->set("z_scale", float(LowpolyLand::ZS));
    own_material(water);
  }
  auto* camera = add<Camera>();
  camera->position(LowpolyLand::project({25, 13, 2}));
  camera->set_zoom(1.7);
}

void LowpolyDemo::on_enter() {
  if (App* app = App::current()) {
    background_before_ = std::exchange(app->background, {0.12f, 0.13f, 0.15f});
  }
}

void LowpolyDemo::on_leave() {
  if (App* app = App::current()) app->background = background_before_;
}

void LowpolyDemo::on_ready() {
  const std::string path = command_line().value("shot");
  if (!path.empty()) start(save_pictures(path, int(read_whole(command_line().value("frames")))));
}

void LowpolyDemo::on_draw(Canvas& canvas) {
  canvas.mesh(land_);
}

Task<> LowpolyDemo::save_pictures(std::string path, int more) {
  App& app = *App::current();
  co_await seconds(1);
  co_await frame_drawn();
  bool saved = app.save_picture(path);
  const std::string stem = std::filesystem::path(path).replace_extension().string();
  for (int i = 0; i < more && saved; ++i) {
    co_await seconds(0.1);
    co_await frame_drawn();
    saved = app.save_picture(stem + fill("_%02d.png", {i}));
  }
  app.quit(saved ? 0 : 1);
}

}  // namespace kelbrin
