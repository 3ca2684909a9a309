// Looks at a field: its position lies in the middle of the view, `zoom` is the size of a field unit
// in view units. Fields derive their own cameras with input from it.
#pragma once

#include "engine/element.h"

namespace kelbrin {

class Camera : public Element {
 public:
  Camera();
  std::string_view kind() const override { return "Camera"; }

  double zoom() const { return zoom_; }
  virtual void set_zoom(double zoom);
  // Moves the picture without moving the camera: shaking.
  void set_draw_offset(Vec2 offset) { draw_offset_ = offset; }
  // The view never leaves this part of the field; it is centred where the view is larger. Empty: no
  // limit.
  const Rect& limits() const { return limits_; }
  void set_limits(const Rect& limits) { limits_ = limits; }

  void make_current();
  // What the middle of the view really shows, within the limits.
  Vec2 centre() const;
  Rect seen_rect() const;  // in field units
  Transform field_to_view() const;

 protected:
  void on_enter() override { make_current(); }

 private:
  double zoom_ = 1;
  Vec2 draw_offset_;
  Rect limits_;
};

}  // namespace kelbrin
