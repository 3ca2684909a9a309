// Scrolls every scroll area of the program: by dragging, with a glide after a flick, and by the
// wheel. A service that needs nothing from the screens.
//
// A drag that begins on a button scrolls and ends the press without a tap. A tap on a gliding list
// stops it and still counts as a tap. Controls that are rolled themselves carry the mark OWN_DRAGS.
#pragma once

#include "engine/scroll_area.h"
#include "kit/tokens.h"

namespace kelbrin {

class DragScroll : public Element {
 public:
  // Distances in view units, times in seconds.
  static constexpr double SLOP = UiKit::TAP_SLOP;
  static constexpr double STEEP = 2;     // a slider yields to drags that are steeper than 1 : 2
  static constexpr double CALM = 0.6;    // a press sooner than that after a movement means the list
  static constexpr double WHEEL = 60;    // way of one notch
  static constexpr double FRICTION = 4;  // speed × e^(-4 t)
  static constexpr double MIN_SPEED = 40;  // a second; slower is at rest
  static constexpr double HOLD = 0.1;      // after such a rest a release does not glide

  static constexpr std::string_view OWN_DRAGS = "own_drags";

  DragScroll();
  std::string_view kind() const override { return "DragScroll"; }
  bool gliding() const { return frame_steps(); }

 protected:
  void on_early_input(InputEvent& event) override;
  void on_frame(double seconds) override;

 private:
  enum class Press : uint8_t {
    NONE,
    OPEN,      // may become a drag
    LEFT_OUT,  // belongs to the control, whatever it does now
    DRAG,
  };
  void press(Vec2 at);
  void release(bool cancelled);
  void wheel(InputEvent& event);
  void move(InputEvent& event);
  void begin_drag(InputEvent& event);
  void drag(InputEvent& event);
  void scrolled();
  void stop_glide() { frame_steps(false); }
  double now() const;

  Press press_ = Press::NONE;
  Vec2 down_, last_;
  bool on_moving_ = false;  // the press came on content that had just moved
  Weak<ScrollBar> bar_;     // of the drag, then of the glide
  bool upright_ = true;
  double scrolled_at_ = -CALM;
  // Motions of one moment count together.
  double moved_at_ = 0, span_ = 0, way_ = 0, speed_before_ = 0;
  double speed_ = 0;  // a second; positive when the scroll position grows
};

}  // namespace kelbrin
