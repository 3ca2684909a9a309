// Waiting for a resting pointer.
#include "engine/tooltips.h"

#include <algorithm>

#include "engine/containers.h"
#include "engine/label.h"
#include "engine/layer.h"
#include "engine/tree.h"

namespace kelbrin {

namespace {
constexpr int LAYER = 130;      // above all dialogs
constexpr double REST = 0.6;    // seconds
constexpr double SLOP = 24;     // a finger never lies quite still
constexpr double WIDEST = 420;  // longer texts wrap
constexpr double GAP = 12;      // from the control, and from the edges of the view

// The control that has something to say about this place.
Control* speaker(Element* element) {
  for (; element; element = element->parent()) {
    if (!element->is(Kind::CONTROL)) continue;
    auto* control = static_cast<Control*>(element);
    if (!control->tooltip().empty()) return control;
    if (control->pointer() == Pointer::STOP) return nullptr;
  }
  return nullptr;
}
}  // namespace

Tooltips::Tooltips() {
  name("Tooltips");
  pause(Pause::RUNS);
  frame_steps(true);
  layer_ = add<Layer>(LAYER)->visible(false);
  panel_ = layer_->add<Panel>()->look("Tooltip")->pointer(Pointer::IGNORE);
  text_ = panel_->add<Label>()->wrap();
}

bool Tooltips::shown() const {
  return layer_->visible();
}

void Tooltips::on_frame(double) {
  Input& input = tree()->input();
  const bool held = !input.fingers().empty();
  Control* over = speaker(held ? input.held() : input.hovered());
  const bool moved = input.pointer().distance(from_) > (held ? SLOP : 0);
  if (over != over_.get() || (moved && !shown())) {
    over_ = over;
    from_ = input.pointer();
    rest_ = 0;
    layer_->visible(false);
    return;
  }
  if (!over || shown()) return;
  rest_ += tree()->time().real;
  if (rest_ < REST) return;
  if (held) input.cancel_press();  // it has been read, not pressed
  show(*over);
}

void Tooltips::show(const Control& control) {
  const Vec2 view = tree()->view_size();
  text_->text(control.tooltip())->least({0, 0});
  text_->least({std::min(text_->natural_width(), WIDEST), 0});
  const Vec2 size = panel_->least_size();
  const Rect target = control.view_rect();
  const double x =
      std::clamp(target.centre().x - size.x / 2, GAP, std::max(view.x - size.x - GAP, GAP));
  const double above = target.y - size.y - GAP;
  panel_->place({x, above > GAP ? above : target.bottom() + GAP, size.x, size.y});
  layer_->visible(true);
}

}  // namespace kelbrin
