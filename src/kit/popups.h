// One behaviour for everything that opens and closes: a tap beside a popup closes it, the back
// action closes the topmost open thing, and the field leaves touches on whatever covers it alone.
#pragma once

#include <functional>
#include <vector>

#include "engine/control.h"
#include "kit/tokens.h"

namespace kelbrin {

namespace Tap {
// How far the pointer may travel between press and release of a tap, in view units.
inline constexpr double SLOP = UiKit::TAP_SLOP;
}  // namespace Tap

// Guards a popup, as its child. The tap also reaches what lies under it, and one tap closes at most
// one popup: the topmost.
class TapOutside : public Element {
 public:
  // `keep` are controls beside the popup that count as inside, such as the button that opens it.
  static TapOutside* attach(Control* popup, std::function<void()> on_outside,
                            const std::vector<Control*>& keep = {});
  std::string_view kind() const override { return "TapOutside"; }

 protected:
  void on_enter() override;
  void on_early_input(InputEvent& event) override;

 private:
  TapOutside(Control* popup, std::function<void()> on_outside, const std::vector<Control*>& keep);
  void popup_changed();
  bool is_topmost() const;
  bool is_outside(Vec2 view_point) const;

  Control* const popup_;  // the parent
  std::function<void()> on_outside_;
  std::vector<Weak<Control>> keep_;
  uint64_t shown_ = 0;  // grows with each showing of any popup
  bool armed_ = false;
  Vec2 down_;
};

namespace UiBack {
// From now on the thing can be closed by the back action whenever it is on screen. How it closes is
// its own matter: it may hide, free itself or step back a page.
void add(Element* shown, std::function<void()> close);
// Closes the topmost thing on screen, in that layer or above; false when there is none. At most
// once a frame: later calls get the same answer.
bool back(int least_layer = 0);
// How many things could be closed now.
int depth();
}  // namespace UiBack

namespace UiCover {
void add(Control* control);
// Does a covering control lie at this point of the view?
bool at(Vec2 view_point);
// Does a page or a window lie over the whole view?
bool everywhere();
// Does the splash, a page or a window lie over the middle of this control?
bool hides(const Control& control);
}  // namespace UiCover

}  // namespace kelbrin
