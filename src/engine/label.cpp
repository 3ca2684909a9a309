// Texts that players read.
#include "engine/label.h"

#include <cmath>

#include "draw/longest_word.h"

namespace kelbrin {

namespace {

// Letters get smaller, down to this share, before a word is torn or a text is cut.
constexpr float SMALLEST = 0.75f;

// What is wider than so many letters are high is nobody's word, and breaks where it must.
float word_width(const Text& text, const TextStyle& style) {
  constexpr float WIDEST = 12;
  return std::min(longest_word(text.shown(), style), WIDEST * style.size);
}

}  // namespace

Label::Label(Text text, int font_size, const Color* color) : text_(std::move(text)) {
  add_kind(Kind::LABEL);
  pointer(Pointer::IGNORE);
  if (font_size > 0) this->font_size(font_size);
  if (color) this->color(*color);
}

Label* Label::text(Text text) {
  if (text == text_) return this;
  text_ = std::move(text);
  layout_width_ = -1;
  content_changed();
  redraw();
  return this;
}

Label* Label::outline(int width, const Color& color) {
  own("font_outline_color", color);
  return own("outline_size", width);
}

Label* Label::align(TextAlign across, Fit down) {
  across_ = across;
  down_ = down;
  layout_width_ = -1;
  redraw();
  return this;
}

Label* Label::wrap(bool on) {
  wrap_ = on;
  on_look_changed();
  content_changed();
  redraw();
  return this;
}

Label* Label::ellipsis(bool on) {
  ellipsis_ = on;
  return wrap(wrap_);
}

Label* Label::clipped(bool on) {
  clipped_ = on;
  clips(on);
  return wrap(wrap_);
}

Label* Label::shrinks(bool on) {
  shrinks_ = on;
  return wrap(wrap_);
}

Label* Label::most_lines(int count) {
  most_lines_ = count;
  return wrap(wrap_);
}

Label* Label::indent(double width) {
  indent_ = width;
  return wrap(wrap_);
}

void Label::on_look_changed() {
  layout_width_ = -1;
}

// A width of 0 sets no limit.
const TextLayout& Label::layout(double width) const {
  if (layout_width_ != width) {
    TextStyle style = text_style();
    if (wrap_ && width > 0) {
      const auto least = static_cast<int>(style.size * SMALLEST);
      const float word = word_width(text_, style);
      if (word > width) style.size = fitting_size(static_cast<int>(style.size), word, width, least);
    }
    const TextBox room{.width = static_cast<float>(width),
                       .align = across_,
                       .wrap = wrap_,
                       .ellipsis = ellipsis_,
                       .most_lines = most_lines_,
                       .indent = static_cast<float>(indent_)};
    layout_ = TextLayout(text_.shown(), style, room);
    const float smallest = style.size * SMALLEST;
    while (shrinks_ && layout_.cut() && --style.size >= smallest) {
      layout_ = TextLayout(text_.shown(), style, room);
    }
    layout_width_ = width;
  }
  return layout_;
}

double Label::measure_width() const {
  if (wrap_) return std::ceil(word_width(text_, text_style()) * SMALLEST) + padding().x;
  if (ellipsis_ || clipped_) return padding().x;
  // Whole units, so that a rounding rest never breaks a line that was measured to fit.
  return std::ceil(layout(0).size().x) + padding().x;
}

double Label::measure_natural_width() const {
  if (!wrap_ && !ellipsis_ && !clipped_) return 0;
  return std::ceil(text_size(text_.shown(), text_style()).x + indent_) + padding().x;
}

double Label::measure_height(double width) const {
  const bool limited = wrap_ || ellipsis_;
  return std::ceil(layout(limited ? std::max(width - padding().x, 1.0) : 0).size().y) + padding().y;
}

void Label::on_draw(Canvas& canvas) {
  Rect room = own_rect();
  if (const Box* box = this->box()) {
    box->draw(canvas, room, *this);
    room = box->content(room);
  }
  if (text_.empty()) return;
  // One line is aligned here; several need to know their width.
  const bool limited = wrap_ || ellipsis_;
  const TextLayout* text = &layout(limited ? std::max(room.w, 1.0) : 0);
  Vec2 place = room.position();
  if (!limited && text->line_count() > 1 && across_ != TextAlign::LEFT) {
    text = &layout(std::max(room.w, text->size().x));
  } else if (!limited) {
    const double free = room.w - text->size().x;
    place.x += across_ == TextAlign::CENTRE ? free / 2 : across_ == TextAlign::RIGHT ? free : 0;
  }
  const double free = room.h - text->size().y;
  place.y += down_ == Fit::CENTRE ? free / 2 : down_ == Fit::END ? free : 0;
  draw_text(canvas, *text, place, look_color("font_color"));
}

}  // namespace kelbrin
