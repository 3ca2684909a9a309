// The camera of every field: pans with finger or mouse and glides on after a flick, zooms by pinch,
// wheel and touchpad about the point under them, and tells where the field was tapped. Fields move
// it with `nudge_to` and `focus_on`, or have it follow something.
#pragma once

#include <functional>
#include <vector>

#include "engine/camera.h"
#include "fields/pointer_owners.h"

namespace kelbrin {

class FieldCamera : public Camera {
 public:
  static constexpr double TAP_SLACK = 16;  // view units; a longer way is no tap

  FieldCamera();
  std::string_view kind() const override { return "FieldCamera"; }

  double zoom_min = 0.5;
  double zoom_max = 2.2;
  // What the camera may look at, in field units; empty: everything. With `inside` the whole view
  // stays within, else only its middle.
  void set_pan_bounds(const Rect& bounds, bool inside);
  const Rect& pan_bounds() const { return bounds_; }
  // For fields that are no rectangles: from a place within the bounds to the nearest one that shows
  // something.
  std::function<Vec2(Vec2)> onto_field;
  bool view_inside() const { return inside_; }
  // The lowest zoom at which the view is not larger than what it must stay inside.
  double zoom_floor() const;

  bool input_enabled() const { return enabled_; }
  void set_input_enabled(bool on);
  // Brings zoom and place within their limits.
  void settle();

  // The view as fields keep it while they are not shown: "camera" [x, y] and "zoom".
  Dict view_state() const;
  // What is missing stays as it is. Switches the input on.
  void restore_view(const View<>& state);

  // The nearest place to that one where the view stays within its bounds.
  Vec2 within(Vec2 place) const { return within(place, zoom()); }

  // Moves the field along with a pointer that went this way (view units).
  void pan_by(Vec2 way);
  // Glides there; 0 seconds jump.
  void nudge_to(Vec2 place, double seconds = 0.65);
  // Glides there and zooms; takes no input on the way, but does afterwards.
  void focus_on(Vec2 place, double zoom = 1.05, double seconds = 0.55);

  void follow(const Element& element, double smooth = 5);
  void stop_follow();
  // Where it is heading: the followed element, moved by the player's own panning.
  Vec2 follow_target() const;
  Vec2 manual_offset() const { return manual_; }
  // Back to the followed element; all pointers are let go.
  void recenter();
  bool panning() const { return panning_; }

  // The table of pointer owners: an own one, unless another was handed over before entering.
  PointerOwners& pointers() { return *owners_.get(); }
  void use_pointers(PointerOwners& shared) { owners_ = &shared; }

  Signal<Vec2> field_tapped;  // in field units
  // While set, it gets the taps of all cameras instead: developers pick points with it.
  static inline std::function<void(Vec2)> tap_hook;

 protected:
  void on_enter() override;
  void on_frame(double seconds) override;
  void on_early_input(InputEvent& event) override;
  void on_unhandled_input(InputEvent& event) override;

 private:
  struct Held {
    int finger;
    Vec2 at;
  };

  void mouse(InputEvent& event);
  bool press(const InputEvent& event);
  void lift(const InputEvent& event);
  void drag(InputEvent& event);
  void pinch();
  void begin_gesture(Vec2 at);
  void end_gesture(bool tap, Vec2 at);
  void tap(Vec2 at);
  Held* held(int finger);

  double within_zoom(double zoom) const;
  void zoom_by(double factor, Vec2 at);
  Vec2 within(Vec2 place, double zoom) const;
  void glide(double seconds, std::function<void(double way)> move);
  void glide_on(double seconds);
  void stop_gliding();
  void stop_glides();

  bool enabled_ = false, inside_ = false;
  Rect bounds_;
  Weak<PointerOwners> owners_;

  // The running gesture.
  std::vector<Held> held_;  // fingers, in the order of pressing
  bool panning_ = false, several_ = false, caught_ = false;
  Vec2 pressed_at_;
  double travel_ = 0;
  double pinch_distance_ = 0;
  Vec2 pinch_middle_;

  // What goes on by itself. Speeds are those of the picture, in view units a second.
  Vec2 frame_way_, speed_;
  bool coasting_ = false;
  double wheel_zoom_ = 0;  // the zoom that the wheel asked for; 0: none
  Vec2 wheel_at_;
  // Animations move after the frame's steps, and the field would show what lay in view before.
  struct Glide {
    std::function<void(double way)> move;  // null: none is running
    double seconds = 0, passed = 0;
  } glide_;
  bool focusing_ = false;

  Weak<const Element> followed_;
  double smooth_ = 5;
  Vec2 manual_;
};

}  // namespace kelbrin
