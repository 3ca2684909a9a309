// Draws models into off-screen pictures: the duel's tank pictures and the turning preview of the
// pages.
#pragma once

#include "draw/model.h"
#include "draw/render_target.h"

namespace kelbrin {

struct ModelCamera {
  Vec3 from, to;
  double height = 0;  // units from top to bottom of an orthographic picture; 0: perspective
  double angle = 30;  // degrees from top to bottom of a perspective one
};

struct ModelLight {
  Vec3 direction;  // the way it shines
  double energy = 1;
  Color ambient;
  double ambient_energy = 1;
  Color ground;  // share of the ambient light that comes from below
};

class ModelView {
 public:
  ModelView(int width, int height, const ModelCamera& camera, const ModelLight& light,
            int samples = 2);

  ModelRef model;  // null: an empty picture
  // Turns about the upright axis, in radians; the turret's is added to the model's.
  double turn = 0, turret_turn = 0;
  // Without metal and shine, whatever the model's materials say.
  bool matte = false;
  // Units by which dark outlines are thinner: seen from near they would be too broad.
  double thinner = 0;

  // Compiles what all of them draw with, which may take a frame; false when it was there already.
  static bool compile();
  void draw();
  const TextureRef& texture() const { return target_.texture(); }
  Pixels read() const { return target_.read(); }
  // See `RenderTarget::lost`.
  Signal<>& lost() { return target_.lost; }

 private:
  RenderTarget target_;
  ModelCamera camera_;
  ModelLight light_;
};

}  // namespace kelbrin
