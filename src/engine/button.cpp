// Buttons: states, captions and icons.
#include "engine/button.h"

#include <cmath>

namespace kelbrin {

namespace {
// A look that names no colour for a state shows the normal one.
constexpr ItemName TEXT_COLORS[] = {"font_color", "font_hover_color", "font_pressed_color",
                                    "font_hover_pressed_color", "font_disabled_color"};
constexpr ItemName ICON_COLORS[] = {"icon_color", "icon_hover_color", "icon_pressed_color",
                                    "icon_hover_pressed_color", "icon_disabled_color"};
constexpr ItemName BOXES[] = {"normal", "hover", "pressed", "hover_pressed", "disabled"};

constexpr float NOTE_SIZE = 0.66f;  // share of the text's
}  // namespace

Button::Button(Text text) : text_(std::move(text)) {
  add_kind(Kind::BUTTON);
  pointer_shape(PointerShape::HAND);
}

Button* Button::text(Text text) {
  if (text == text_) return this;
  text_ = std::move(text);
  content_changed();
  redraw();
  return this;
}

Button* Button::note(Text note) {
  if (note == note_) return this;
  note_ = std::move(note);
  content_changed();
  redraw();
  return this;
}

Button* Button::icon(TextureRef icon) {
  if (icon == icon_) return this;
  icon_ = std::move(icon);
  content_changed();
  redraw();
  return this;
}

Button* Button::icon_side(Icon side) {
  side_ = side;
  content_changed();
  redraw();
  return this;
}

Button* Button::icon_fits(bool on) {
  icon_fits_ = on;
  content_changed();
  redraw();
  return this;
}

Button* Button::icons(TextureRef normal, TextureRef pressed, TextureRef disabled) {
  icons_[0] = std::move(normal);
  icons_[1] = std::move(pressed);
  icons_[2] = std::move(disabled);
  content_changed();
  redraw();
  return this;
}

Button* Button::align(TextAlign align) {
  align_ = align;
  redraw();
  return this;
}

Button* Button::wrap(bool on) {
  wrap_ = on;
  content_changed();
  redraw();
  return this;
}

Button* Button::clipped(bool on) {
  clipped_ = on;
  content_changed();
  redraw();
  return this;
}

Button* Button::disabled(bool on) {
  if (disabled_ == on) return this;
  disabled_ = on;
  if (on) cancel_press();
  pointer_shape(on ? PointerShape::ARROW : PointerShape::HAND);
  redraw();
  return this;
}

Button* Button::resting(bool on) {
  resting_ = on;
  return this;
}

void Button::set_press(Press press) {
  mark_ = std::move(press.mark);
  pressed.connect(*this, std::move(press.run));
}

// ── Pointer ─────────────────────────────────────────────────────────────────────────────────────

void Button::cancel_press() {
  Control::cancel_press();
  if (!down_) return;
  down_ = false;
  redraw();
  up();
}

void Button::on_input(InputEvent& event) {
  if (disabled_ || resting_) return;
  // Whoever hears a signal may free this button.
  const Weak<Button> self(this);
  if (event.left_pressed()) {
    down_ = inside_ = true;
    redraw();
    down();
  } else if (event.is_motion() && down_) {
    const bool inside = own_rect().contains(event.local);
    if (inside != inside_) redraw();
    inside_ = inside;
  } else if (event.left_released() && down_) {
    down_ = false;
    redraw();
    up();
    if (event.cancelled || !self || !seen() || !own_rect().contains(event.local)) return;
    act();
    if (self && in_tree()) pressed();
  }
}

void Button::on_hover(bool on) {
  hovered_ = on;
  redraw();
}

void Button::on_leave() {
  down_ = hovered_ = false;
}

// ── Measuring ───────────────────────────────────────────────────────────────────────────────────

TextLayout Button::line(const Text& text, const TextStyle& style, double width) const {
  if (text.empty()) return {};
  const bool limited = wrap_ || clipped_;
  return TextLayout(text.shown(), style,
                    {.width = limited ? static_cast<float>(std::max(width, 1.0)) : 0.0f,
                     .align = align_,
                     .wrap = wrap_,
                     .ellipsis = clipped_ && !wrap_});
}

TextStyle Button::note_style() const {
  TextStyle style = text_style();
  style.font = &Font::text();
  style.size = std::round(style.size * NOTE_SIZE);
  return style;
}

double Button::caption_width() const {
  const auto width = [](const Text& text, const TextStyle& style) {
    return text.empty() ? 0 : std::ceil(text_size(text.shown(), style).x);
  };
  return std::max(width(text_, text_style()), width(note_, note_style()));
}

double Button::caption_height(double width) const {
  const auto height = [&](const Text& text, const TextStyle& style) -> double {
    if (text.empty()) return 0;
    return wrap_ ? line(text, style, width).size().y : style.size * style.face().line_height();
  };
  return height(text_, text_style()) + height(note_, note_style());
}

const TextureRef& Button::shown_icon() const {
  const TextureRef& state = icons_[disabled_ ? 2 : shown_pressed() ? 1 : 0];
  return state ? state : icons_[0] ? icons_[0] : icon_;
}

// The icon's size inside the area that the box leaves.
Vec2 Button::icon_size_in(Vec2 area) const {
  const TextureRef& icon = shown_icon();
  if (!icon) return {};
  Vec2 size = icon->size();
  if (icon_fits_) {
    const double text = caption_width();
    Vec2 room = area;
    if (stands_beside() && !clipped_ && !wrap_ && text > 0) room.x -= text + icon_gap();
    if (side_ == Icon::ABOVE) room.y -= caption_height(area.x);
    size = size * std::max(std::min(room.x / size.x, room.y / size.y), 0.0);
  }
  const int widest = look_constant("icon_max_width");
  if (widest > 0 && size.x > widest) size = size * (widest / size.x);
  return {std::round(size.x), std::round(size.y)};
}

Rect Button::icon_rect() const {
  const TextureRef& icon = shown_icon();
  if (!icon || icon->size().x <= 0 || icon->size().y <= 0) return {};
  const Box* box = normal_box();
  Rect area = box ? box->content(own_rect()) : own_rect();
  area.x += sign_width();
  area.w -= sign_width();
  const Vec2 size = icon_size_in(area.size());
  Vec2 place = area.position();
  if (side_ == Icon::RIGHT) place.x = area.right() - size.x;
  if (stands_beside() && align_ == TextAlign::CENTRE && !text_.empty()) {
    // In the middle stand both together.
    const double free = std::max(area.w - size.x - icon_gap() - caption_width(), 0.0) / 2;
    place.x += side_ == Icon::LEFT ? free : -free;
  }
  if (side_ == Icon::ABOVE || side_ == Icon::MIDDLE) place.x += (area.w - size.x) / 2;
  if (side_ != Icon::ABOVE) place.y += (area.h - size.y) / 2;
  return {std::floor(place.x), std::floor(place.y), size.x, size.y};
}

double Button::measure_width() const {
  const Box* box = normal_box();
  double width = sign_width() + (box ? box->margin_size().x : 0);
  const double text = wrap_ || clipped_ ? 0 : caption_width();
  double icon = 0;
  if (const TextureRef& shown = shown_icon()) {
    // A fitted icon takes what is there, up to the width that the look names.
    const int widest = look_constant("icon_max_width");
    icon = icon_fits_   ? widest
           : widest > 0 ? std::min<double>(shown->size().x, widest)
                        : shown->size().x;
  }
  if (!stands_beside()) return width + std::max(text, icon);
  if (icon > 0 && text > 0) icon += icon_gap();
  return width + text + icon;
}

double Button::measure_height(double width) const {
  const Box* box = normal_box();
  const Vec2 margin = box ? box->margin_size() : Vec2{};
  const Vec2 icon = icon_fits_ ? Vec2{} : icon_size_in({width - margin.x, 1e9});
  const double taken = icon.x > 0 && stands_beside() ? icon.x + icon_gap() : 0;
  const double text = caption_height(width - margin.x - sign_width() - taken);
  const double content = side_ == Icon::ABOVE ? text + icon.y : std::max(text, icon.y);
  return std::ceil(content) + margin.y;
}

// ── Drawing ─────────────────────────────────────────────────────────────────────────────────────

Button::State Button::state() const {
  if (disabled_) return State::DISABLED;
  if (shown_pressed()) return hovered_ ? State::HOVER_PRESSED : State::PRESSED;
  return hovered_ ? State::HOVER : State::NORMAL;
}

// A look need not have a box for every state.
const Box* Button::state_box() const {
  const State state = this->state();
  const Box* box = look_box(BOXES[static_cast<int>(state)]);
  if (!box && state == State::HOVER_PRESSED) box = look_box("pressed");
  return box ? box : normal_box();
}

Color Button::state_color(const ItemName (&names)[5]) const {
  const State state = this->state();
  const Color* color = look_item<Color>(names[static_cast<int>(state)]);
  if (!color && state == State::HOVER_PRESSED) color = look_item<Color>(names[2]);
  return color ? *color : look_color(names[0]);
}

void Button::on_draw(Canvas& canvas) {
  if (const Box* box = state_box()) box->draw(canvas, own_rect(), *this);
  const Rect icon = icon_rect();
  if (!icon.empty()) canvas.picture(shown_icon(), icon, state_color(ICON_COLORS));
  if (text_.empty() && note_.empty()) return;

  const Box* box = normal_box();
  Rect room = box ? box->content(own_rect()) : own_rect();
  room.x += sign_width();
  room.w -= sign_width();
  if (!icon.empty()) {
    const double taken = icon.w + icon_gap();
    if (side_ == Icon::LEFT) room.x += taken;
    if (side_ == Icon::LEFT || side_ == Icon::RIGHT) room.w -= taken;
    if (side_ == Icon::ABOVE) {
      room.h -= icon.bottom() - room.y;
      room.y = icon.bottom();
    }
  }
  const TextLayout text = line(text_, text_style(), room.w),
                   note = line(note_, note_style(), room.w);
  double y = room.y + (room.h - text.size().y - note.size().y) / 2;
  for (const TextLayout* line : {&text, &note}) {
    const double free = wrap_ || clipped_ ? 0 : room.w - line->size().x;
    const double x = align_ == TextAlign::CENTRE ? free / 2 : align_ == TextAlign::RIGHT ? free : 0;
    const Color color = state_color(TEXT_COLORS);
    // Captions of sleeping buttons lie flat.
    disabled_ ? canvas.text(*line, {room.x + x, y}, color)
              : draw_text(canvas, *line, {room.x + x, y}, color);
    y += text.size().y;
  }
}

// ── Toggle buttons ──────────────────────────────────────────────────────────────────────────────

ToggleButton* ToggleButton::on(bool on) {
  change(on, true);
  return this;
}

void ToggleButton::set_silently(bool on) {
  change(on, false);
}

ToggleButton* ToggleButton::group(std::shared_ptr<ButtonGroup> group) {
  group_ = std::move(group);
  if (group_ && on_) group_->on_ = this;
  return this;
}

void ToggleButton::act() {
  if (!group_ || !on_) change(!on_, true);
}

void ToggleButton::change(bool on, bool tell) {
  if (on == on_) return;
  on_ = on;
  redraw();
  const Weak<ToggleButton> self(this);
  if (group_) {
    ToggleButton* before = group_->on_.get();
    if (on) {
      group_->on_ = this;
      if (before && before != this) before->change(false, tell);
    } else if (before == this) {
      group_->on_ = {};
    }
  }
  if (tell && self) toggled(on);
}

CheckBox::CheckBox(Text text) : ToggleButton(std::move(text)) {
  align(TextAlign::LEFT);
  least({0, 48});
}

namespace {
constexpr double SIGN = 32;  // side of the drawn sign where the look has no pictures
}

double CheckBox::sign_width() const {
  const TextureRef picture = look_picture("checked");
  return (picture ? picture->size().x : SIGN) + look_constant("h_separation", 12);
}

void CheckBox::on_draw(Canvas& canvas) {
  ToggleButton::on_draw(canvas);
  const Box* box = look_box("normal");
  const double left = box ? box->margin.left : 0;
  if (const TextureRef picture = look_picture(on() ? "checked" : "unchecked")) {
    canvas.picture(picture, Vec2{left, (size().y - picture->size().y) / 2});
    return;
  }
  const Color color = look_color("font_color");
  const Rect sign{left, (size().y - SIGN) / 2, SIGN, SIGN};
  canvas.box(sign, {.border_color = color, .border = Edges::all(2), .radius = {6, 6, 6, 6}});
  if (!on()) return;
  const Vec2 corner = sign.position();
  const Vec2 tick[] = {corner + Vec2{8, 17}, corner + Vec2{14, 23}, corner + Vec2{25, 10}};
  canvas.stroke(tick, color, 4);
}

// ── Text links ──────────────────────────────────────────────────────────────────────────────────

Link::Link(Text text) : text_(std::move(text)) {
  pointer_shape(PointerShape::HAND);
  least({0, 48});
  fit_x(Fit::CENTRE);
}

Link* Link::text(Text text) {
  text_ = std::move(text);
  content_changed();
  redraw();
  return this;
}

Link* Link::disabled(bool on) {
  disabled_ = on;
  down_ = false;
  redraw();
  return this;
}

void Link::set_press(Press press) {
  mark_ = std::move(press.mark);
  pressed.connect(*this, std::move(press.run));
}

void Link::cancel_press() {
  Control::cancel_press();
  down_ = false;
}

void Link::on_input(InputEvent& event) {
  if (disabled_) return;
  if (event.left_pressed()) down_ = true;
  if (!event.left_released() || !std::exchange(down_, false)) return;
  if (!event.cancelled && seen() && own_rect().contains(event.local)) pressed();
}

double Link::measure_width() const {
  return std::ceil(text_size(text_.shown(), text_style()).x);
}

double Link::measure_height(double) const {
  return std::ceil(text_style().size * text_style().face().line_height());
}

void Link::on_draw(Canvas& canvas) {
  const TextLayout text(text_.shown(), text_style());
  const Vec2 place = (size() - text.size()) / 2;
  const Color color = look_color(disabled_ ? "font_disabled_color" : "font_color");
  canvas.text(text, place, color);
  const double line = place.y + text.ascent() + 3;
  // On coarse screens a unit falls between the pixels.
  const double width = std::max(1.0, canvas.pixel());
  canvas.rect({place.x, std::round(line), text.size().x, width}, color);
}

}  // namespace kelbrin
