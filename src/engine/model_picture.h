// A control that shows a 3D model, as sharp as the screen allows. It draws only when something has
// changed, and rests while nobody can see it.
#pragma once

#include <memory>

#include "draw/model_view.h"
#include "engine/control.h"

namespace kelbrin {

class ModelPicture : public Control {
 public:
  ModelPicture(ModelRef model, const ModelCamera& camera, const ModelLight& light);
  std::string_view kind() const override { return "ModelPicture"; }

  const ModelRef& model() const { return model_; }
  ModelPicture* model(ModelRef model);
  // About the upright axis, in radians.
  double turn() const { return turn_; }
  ModelPicture* turn(double angle);

 protected:
  void on_draw(Canvas& canvas) override;
  void on_frame(double seconds) override;

 private:
  ModelRef model_;
  ModelCamera camera_;
  ModelLight light_;
  double turn_ = 0;
  std::unique_ptr<ModelView> view_;
  int width_ = 0, height_ = 0;  // px of the view
};

}  // namespace kelbrin
