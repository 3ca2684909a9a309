// A window on a larger content.
#include "engine/scroll_area.h"

#include <algorithm>

namespace kelbrin {

ScrollArea::ScrollArea() {
  add_kind(Kind::SCROLL_AREA);
  pointer(Pointer::PASS);
  clips(true);
  x_bar_ = add_part<ScrollBar>(false);
  y_bar_ = add_part<ScrollBar>(true);
  for (ScrollBar* bar : {x_bar_, y_bar_}) {
    bar->value_changed.connect(*this, [this](double) { place_content(); });
  }
}

ScrollArea* ScrollArea::x_scroll(Scroll mode) {
  x_mode_ = mode;
  content_changed();
  return this;
}

ScrollArea* ScrollArea::y_scroll(Scroll mode) {
  y_mode_ = mode;
  content_changed();
  return this;
}

Control* ScrollArea::content() const {
  for (Element* child : children()) {
    if (!child->is(Kind::CONTROL) || child->is(Kind::SCROLL_BAR)) continue;
    auto* control = static_cast<Control*>(child);
    if (control->is_laid_out()) return control;
  }
  return nullptr;
}

// What a bar takes from the content, with the gap between them.
double ScrollArea::bar_room(bool upright) const {
  const double thickness = upright ? y_bar_->least_width() : x_bar_->least_height(0);
  return thickness + look_constant("scrollbar_h_separation");
}

double ScrollArea::width_of(bool natural) const {
  const Box* panel = look_box("panel");
  double width = panel ? panel->margin_size().x : 0;
  const Control* content = this->content();
  if (content && x_mode_ == Scroll::OFF) width += Container::width_of(*content, natural);
  if (y_mode_ == Scroll::KEPT) width += bar_room(true);
  return width;
}

double ScrollArea::measure_height(double width) const {
  const Box* panel = look_box("panel");
  const Vec2 margin = panel ? panel->margin_size() : Vec2{};
  double height = margin.y;
  const Control* content = this->content();
  if (content && y_mode_ == Scroll::OFF) height += content->least_height(width - margin.x);
  if (x_mode_ == Scroll::KEPT) height += bar_room(false);
  return height;
}

Rect ScrollArea::inner_rect() const {
  const Box* panel = look_box("panel");
  return panel ? panel->content(own_rect()) : own_rect();
}

void ScrollArea::arrange() {
  Control* content = this->content();
  const Rect inner = inner_rect();
  Vec2 view = inner.size(), whole;
  if (x_mode_ == Scroll::KEPT) view.y -= bar_room(false);
  if (y_mode_ == Scroll::KEPT) view.x -= bar_room(true);

  const auto measure = [&] {
    if (!content) return;
    whole.x = x_mode_ == Scroll::OFF ? view.x : std::max(content->natural_width(), view.x);
    whole.y = content->least_height(whole.x);
    if (y_mode_ == Scroll::OFF || content->expand_y_share() > 0)
      whole.y = std::max(whole.y, view.y);
  };
  measure();
  // What overflows by a few units takes them from the margin below instead of scrolling.
  constexpr double LEFT_BELOW = 4;
  const Box* panel = look_box("panel");
  const double below = panel ? panel->margin.bottom - LEFT_BELOW : 0;
  if (whole.y > view.y && whole.y <= view.y + below) view.y = whole.y;
  if (x_mode_ == Scroll::NEEDED && whole.x > view.x) view.y -= bar_room(false);
  if (y_mode_ == Scroll::NEEDED && whole.y > view.y) {
    // The bar takes width, and a narrower content is often higher.
    view.x -= bar_room(true);
    measure();
  }

  // The offset is limited only now, so that a column emptied and filled again keeps its place.
  x_bar_->set_page(whole.x, view.x);
  y_bar_->set_page(whole.y, view.y);
  if (wants_offset_) {
    x_bar_->set_silently(wanted_.x);
    y_bar_->set_silently(wanted_.y);
    wants_offset_ = false;
  }
  // A bar that has nothing to scroll has no size: it neither draws nor catches the pointer.
  const bool x_shown = x_mode_ != Scroll::OFF && x_bar_->room() > 0;
  const bool y_shown = y_mode_ != Scroll::OFF && y_bar_->room() > 0;
  const double high = x_shown ? x_bar_->least_height(0) : 0,
               wide = y_shown ? y_bar_->least_width() : 0;
  put(*x_bar_, {inner.x, inner.bottom() - high, x_shown ? view.x : 0, high});
  put(*y_bar_, {inner.right() - wide, inner.y, wide, y_shown ? view.y : 0});
  if (content) put(*content, {inner.x - offset().x, inner.y - offset().y, whole.x, whole.y});
}

void ScrollArea::place_content() {
  Control* content = this->content();
  if (!content) return;
  const Rect inner = inner_rect();
  const Vec2 size = content->size();
  put(*content, {inner.x - offset().x, inner.y - offset().y, size.x, size.y});
}

void ScrollArea::scroll_to(Vec2 offset) {
  wanted_ = offset;
  wants_offset_ = true;
  ask_arranging();
}

void ScrollArea::show(const Control& inside) {
  later([this, target = Weak<const Control>(&inside)] {
    arrange_now();
    Control* content = this->content();
    if (!target || !content || !target->is_inside(*this)) return;
    const Rect place = target->transform_to(*content).bounds(target->own_rect());
    const auto shift = [](double begin, double end, ScrollBar& bar) {
      const double nearest = std::min(std::max(bar.value(), end - bar.page()), begin);
      bar.set_value(nearest);
    };
    shift(place.x, place.right(), *x_bar_);
    shift(place.y, place.bottom(), *y_bar_);
  });
}

void ScrollArea::hold(const std::function<const Control*()>& inside,
                      const std::function<void()>& change) {
  if (wants_offset_) return change();  // it is on its way elsewhere
  const Weak<ScrollArea> self(this);
  const Control* held = inside();
  const double before = held ? held->transform_to(*this).origin.y : 0;
  change();
  if (!held || !self) return;
  held = inside();
  if (!held) return;
  arrange_now();
  y_bar_->set_value(y_bar_->value() + held->transform_to(*this).origin.y - before);
}

void ScrollArea::on_draw(Canvas& canvas) {
  if (const Box* panel = look_box("panel")) panel->draw(canvas, own_rect(), *this);
}

}  // namespace kelbrin
