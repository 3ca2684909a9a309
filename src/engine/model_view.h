// Draws models into off-screen pictures: the duel's tank pictures and the turning preview of the
// pages.
#pragma once

#include <memory>
#include <vector>

#include "engine/model.h"
#include "engine/renderer.h"

namespace kelbrin {

struct ModelCamera {
  Vec3 from, to;
  double height = 0;  // units seen from top to bottom by an orthographic camera; 0: perspective
  double angle = 30;  // degrees seen from top to bottom by a perspective camera

  static ModelCamera tank_picture();
  static ModelCamera preview();
};

struct ModelLight {
  Vec3 direction;  // the way it shines
  double energy = 1;
  Color ambient;
  double ambient_energy = 1;

  static ModelLight tank_picture();
  static ModelLight preview();
};

class ModelView {
 public:
  ModelView(int width, int height, ModelCamera camera, ModelLight light, int samples = 2);
  ~ModelView();

  // Parts are placed and turned one by one; a null model shows nothing.
  struct Part {
    ModelRef model;
    std::string group;  // "" for the whole model
    Vec3 position;
    double turn = 0;  // about the upright axis, in radians
  };
  std::vector<Part> parts;

  // Materials are drawn without shine: metal 0, roughness at least 0.8.
  void draw();
  const TextureRef& texture() const { return target_.texture(); }
  Pixels read() const { return target_.read(); }

 private:
  RenderTarget target_;
  ModelCamera camera_;
  ModelLight light_;
};

}  // namespace kelbrin
