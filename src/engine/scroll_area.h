// Shows a part of a larger content. Dragging and the wheel are handled by a service of the kit that
// asks for the bars; the area itself only follows them.
#pragma once

#include "engine/containers.h"
#include "engine/range.h"

namespace kelbrin {

enum class Scroll : uint8_t {
  OFF,     // as long as the content on this axis
  NEEDED,  // the bar shows when the content is longer
  KEPT,    // the same, but the bar's room is always kept free
};

class ScrollArea : public Chained<ScrollArea, Container> {
 public:
  ScrollArea();
  std::string_view kind() const override { return "ScrollArea"; }

  Scroll x_scroll() const { return x_mode_; }
  Scroll y_scroll() const { return y_mode_; }
  ScrollArea* x_scroll(Scroll mode);
  ScrollArea* y_scroll(Scroll mode);

  // The content goes here; a column unless `content` was given another control.
  Vec2 offset() const { return {x_bar_->value(), y_bar_->value()}; }
  void scroll_to(Vec2 offset);
  // After the next layout, when the length is known.
  void scroll_to_end();
  void show(const Control& inside);

  ScrollBar& x_bar() const { return *x_bar_; }
  ScrollBar& y_bar() const { return *y_bar_; }
  ScrollBar& bar(bool upright) const { return upright ? *y_bar_ : *x_bar_; }

 protected:
  double measure_width() const override;
  double measure_height(double width) const override;
  void arrange() override;
  void on_draw(Canvas& canvas) override;

 private:
  void follow_bars();
  Control* content() const;
  Scroll x_mode_ = Scroll::OFF, y_mode_ = Scroll::NEEDED;
  ScrollBar* x_bar_;
  ScrollBar* y_bar_;
  bool to_end_ = false;
  Weak<const Control> to_show_;
};

}  // namespace kelbrin
