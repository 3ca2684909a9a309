// Shows a part of a larger content. Dragging and the wheel are handled by a service of the kit that
// asks for the bars; the area itself only follows them.
#pragma once

#include <functional>

#include "engine/containers.h"
#include "engine/range.h"

namespace kelbrin {

enum class Scroll : uint8_t {
  OFF,     // as long as the content on this axis
  NEEDED,  // the bar shows when the content is longer
  KEPT,    // the same, but the bar's room is always kept free
};

class ScrollArea : public Container {
 public:
  ScrollArea();
  std::string_view kind() const override { return "ScrollArea"; }

  Scroll x_scroll() const { return x_mode_; }
  Scroll y_scroll() const { return y_mode_; }
  ScrollArea* x_scroll(Scroll mode);
  ScrollArea* y_scroll(Scroll mode);

  // The first control added is the content. It is at least as high as the area when it expands.
  Control* content() const;

  Vec2 offset() const { return {x_bar_->value(), y_bar_->value()}; }
  // Takes its effect with the next layout when the content is still to be laid out.
  void scroll_to(Vec2 offset);
  void scroll_to_end() { scroll_to({x_bar_->value(), 1e18}); }
  // Moved in place of this one by drags and wheel steps here, while this one has nothing to scroll.
  ScrollArea* deputy() const { return deputy_.get(); }
  void deputy(ScrollArea* other) { deputy_ = other; }
  // Scrolls as little as needed to have a control inside in view.
  void show(const Control& inside);
  // Has a control inside stand still in view while the change adds or removes what lies above it.
  // It is asked for before and after the change, and may be null.
  void hold(const std::function<const Control*()>& inside, const std::function<void()>& change);

  ScrollBar& x_bar() const { return *x_bar_; }
  ScrollBar& y_bar() const { return *y_bar_; }
  ScrollBar& bar(bool upright) const { return upright ? *y_bar_ : *x_bar_; }

 protected:
  double width_of(bool natural) const override;
  double measure_height(double width) const override;
  void arrange() override;
  void on_draw(Canvas& canvas) override;

 private:
  Rect inner_rect() const;
  double bar_room(bool upright) const;
  void place_content();

  Scroll x_mode_ = Scroll::OFF, y_mode_ = Scroll::NEEDED;
  ScrollBar* x_bar_;
  ScrollBar* y_bar_;
  Weak<ScrollArea> deputy_;
  Vec2 wanted_;
  bool wants_offset_ = false;
};

}  // namespace kelbrin
