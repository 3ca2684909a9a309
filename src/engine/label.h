// A text that players read.
#pragma once

#include "engine/control.h"

namespace kelbrin {

class Label : public Control {
 public:
  Label(Text text = {}, int font_size = 0, const Color* color = nullptr);
  Label(Text text, int font_size, const Color& color) : Label(std::move(text), font_size, &color) {}
  std::string_view kind() const override { return "Label"; }

  const Text& text() const { return text_; }
  Label* text(Text text);
  // Item "font_color".
  Label* color(const Color& color) { return own("font_color", color); }
  // Items "outline_size" and "font_outline_color".
  Label* outline(int width, const Color& color);
  Label* align(TextAlign across, Fit down = Fit::CENTRE);
  // Breaks lines between words; these get smaller rather than torn. The height follows the width.
  Label* wrap(bool on = true);
  // Shows "…" or nothing instead of asking for the width that the text needs.
  Label* ellipsis(bool on = true);
  Label* clipped(bool on = true);
  // The letters get smaller before "…" takes the place of some.
  Label* shrinks(bool on = true);
  Label* most_lines(int count);
  // Leaves room before the first line, for what stands in front of the text.
  Label* indent(double width);

 protected:
  double measure_width() const override;
  double measure_natural_width() const override;
  double measure_height(double width) const override;
  void on_draw(Canvas& canvas) override;
  void on_look_changed() override;

 private:
  const TextLayout& layout(double width) const;
  // The look may give the text a box of its own, with margins.
  const Box* box() const { return look_box("panel"); }
  Vec2 padding() const { return box() ? box()->margin_size() : Vec2{}; }

  Text text_;
  TextAlign across_ = TextAlign::LEFT;
  Fit down_ = Fit::CENTRE;
  bool wrap_ = false, ellipsis_ = false, clipped_ = false, shrinks_ = false;
  int most_lines_ = 0;
  double indent_ = 0;
  mutable TextLayout layout_;
  mutable double layout_width_ = -1;  // that `layout_` was made for; below 0 when it is out of date
};

}  // namespace kelbrin
