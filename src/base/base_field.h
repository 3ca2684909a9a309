// What the fields of the base have in common, whatever their ground: layers for things, the
// player's buildings, trucks and tank, signs, and a camera.
//
// Its layers, by name: "Ground" (what lies flat), "Objects" (sorted by depth; "Buildings" inside
// dissolves into the same order), "Overlays" (signs above everything), "BaseView" (what stands on
// the plots) and "Camera".
#pragma once

#include "base/base_view.h"
#include "base/tank_view.h"
#include "engine/element.h"
#include "fields/field_camera.h"
#include "shell/field_protocol.h"

namespace kelbrin {

class BaseField : public Element, public KeepsView {
 public:
  FieldCamera& camera() { return *camera_; }
  // The player's tank; null until the field is in place.
  IsoV2TankView* units() const { return tank_; }
  // The map point under a point of the canvas; (-1, -1) where there is none.
  virtual Vec2 surface_at(Vec2 canvas_point) const = 0;

  FieldState save_state() const override { return camera_->view_state(); }
  void restore_state(const FieldState& state) override { camera_->restore_view(state); }

 protected:
  explicit BaseField(std::unique_ptr<Element> ground = std::make_unique<Element>(),
                     std::unique_ptr<Element> objects = std::make_unique<Element>());
  // Once ground and camera are in place.
  void populate(Vec2 tank_start);

  Element* ground_;
  BaseView* view_;
  FieldCamera* camera_;
  IsoV2TankView* tank_ = nullptr;

 private:
  void tap(Vec2 point);
};

}  // namespace kelbrin
