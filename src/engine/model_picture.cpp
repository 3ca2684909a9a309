// Models as controls.
#include "engine/model_picture.h"

#include <cmath>

#include "draw/canvas.h"

namespace kelbrin {

ModelPicture::ModelPicture(ModelRef model, const ModelCamera& camera, const ModelLight& light)
    : model_(std::move(model)), camera_(camera), light_(light) {
  steps_when_seen(true);
}

ModelPicture* ModelPicture::model(ModelRef model) {
  model_ = std::move(model);
  redraw();
  return this;
}

ModelPicture* ModelPicture::turn(double angle) {
  if (angle == turn_) return this;
  turn_ = angle;
  if (!frame_steps()) redraw();
  return this;
}

// Steps only while it is out of view and waits to be drawn.
void ModelPicture::on_frame(double) {
  if (shown_rect().empty()) return;
  frame_steps(false);
  redraw();
}

void ModelPicture::on_draw(Canvas& canvas) {
  if (!model_ || own_rect().empty()) return;
  const bool rests = shown_rect().empty();
  frame_steps(rests);
  if (!rests) {
    const int width = int(std::lround(size().x / canvas.pixel())),
              height = int(std::lround(size().y / canvas.pixel()));
    if (!view_ || width != width_ || height != height_) {
      view_ = std::make_unique<ModelView>(width, height, camera_, light_);
      view_->matte = true;
      view_->thinner = 0.017;
      view_->lost().connect(*this, [this] { redraw(); });
      width_ = width;
      height_ = height;
    }
    view_->model = model_;
    view_->turn = turn_;
    view_->draw();
  }
  if (view_) canvas.picture(view_->texture(), own_rect());
}

}  // namespace kelbrin
