// Editing one line of text.
#include "engine/text_field.h"

#include <algorithm>
#include <cmath>

#include "core/text.h"
#include "engine/device.h"
#include "engine/picture.h"
#include "engine/tree.h"

namespace kelbrin {

namespace {
constexpr double BLINK = 0.53;  // seconds that the caret is shown, then hidden
constexpr double CARET = 2;     // its width
constexpr float LEANING = 2;    // so far letters reach beyond their places

// What typing and pasting may bring along: line ends, tabs, controls.
std::u32string typable(std::string_view text) {
  std::u32string characters = to_characters(text);
  // Done on whole characters, because the values from 128 to 159 also occur as single bytes within
  // longer UTF-8 characters.
  std::erase_if(characters, [](char32_t c) { return c < 32 || (c >= 127 && c < 160); });
  return characters;
}
}  // namespace

TextField::TextField(std::string text) {
  add_kind(Kind::TEXT_FIELD);
  pointer_shape(PointerShape::TEXT);
  // The line is a part of its own, so a blinking caret redraws it without the box around it. It
  // has to exist before the text is set, which redraws it.
  line_ = add_part<Drawing>([this](Canvas& canvas, Vec2) { draw_line(canvas); })->clips(true);
  this->text(std::move(text));
}

// Replaces everything and puts the caret at the end. Unlike replace() it does not emit
// text_changed, works on read-only fields too and lets control characters pass.
TextField* TextField::text(std::string text) {
  text_ = std::move(text);
  if (greatest_length_ > 0) text_ = first_characters(text_, greatest_length_);
  caret_ = anchor_ = static_cast<int>(character_count(text_));
  // Reset here because keep_caret_in_view() does nothing before the field has a size.
  shift_ = 0;
  keep_caret_in_view();
  line_->redraw();
  // An on-screen keyboard may hold its own copy of the text, which would be outdated now.
  if (has_focus()) device().renew_edited(Device::KeyboardRequest(*this));
  return this;
}

TextField* TextField::placeholder(Text text) {
  placeholder_ = std::move(text);
  line_->redraw();
  return this;
}

// Counted in characters; 0 or less sets no limit. A text already there is not cut until it is set
// anew.
TextField* TextField::greatest_length(int characters) {
  greatest_length_ = characters;
  return this;
}

TextField* TextField::masked(bool on) {
  masked_ = on;
  // Switching it off leaves this kind in place. Another kind has to be set after this call.
  if (on) keyboard_ = KeyboardKind::PASSWORD;
  line_->redraw();
  return this;
}

TextField* TextField::read_only(bool on) {
  read_only_ = on;
  redraw();
  line_->redraw();
  return this;
}

TextField* TextField::keyboard(KeyboardKind kind) {
  keyboard_ = kind;
  return this;
}

TextField* TextField::own_keyboard(bool on) {
  own_keyboard_ = on;
  return this;
}

// ── Caret and selection ─────────────────────────────────────────────────────────────────────────

void TextField::set_caret(int character) {
  move_caret(character, false);
}

void TextField::select(int from, int to) {
  // The first move sets the anchor, the second leaves it there and takes only the caret along.
  move_caret(from, false);
  move_caret(to, true);
}

void TextField::select_all() {
  select(0, static_cast<int>(character_count(text_)));
}

std::string TextField::selected_text() const {
  // Caret and anchor count characters, not bytes, so the text is cut in its decoded form.
  const std::u32string characters = to_characters(text_);
  return from_characters(std::u32string_view(characters)
                             .substr(selection_begin(), selection_end() - selection_begin()));
}

// Keys, pointer and edits all move the caret through here. It limits the place to the text, and
// the anchor follows unless a selection is being drawn out.
void TextField::move_caret(int to, bool selecting) {
  caret_ = std::clamp(to, 0, static_cast<int>(character_count(text_)));
  if (!selecting) anchor_ = caret_;
  // Starts with the visible half of the blinking, so the caret can be seen while it moves.
  blink_ = 0;
  keep_caret_in_view();
  line_->redraw();
}

void TextField::insert(std::string_view text) {
  replace(selection_begin(), selection_end(), text);
}

// Typing, pasting and erasing end here. The range must lie within the text, with from not beyond
// to.
void TextField::replace(int from, int to, std::string_view text) {
  if (read_only_) return;
  std::u32string characters = to_characters(text_), added = typable(text);
  const int rest = static_cast<int>(characters.size()) - (to - from);
  // Only what fits is added: with a limit of 10, 8 characters and 3 of them selected, 5 remain, so
  // 5 of 7 pasted ones are taken. The upper bound matters as well, since resize() would fill up a
  // shorter text with zeros.
  if (greatest_length_ > 0) added.resize(std::clamp<int>(greatest_length_ - rest, 0, added.size()));
  // No change, no signal. With a selection it goes on and removes it, even if nothing is left to
  // add.
  if (added.empty() && from == to) return;
  characters.replace(from, to - from, added);
  text_ = from_characters(characters);
  // After text_ is set, as move_caret() limits the place to the new length. The signal comes last,
  // so listeners find text and caret in agreement.
  move_caret(from + static_cast<int>(added.size()), false);
  text_changed(text_);
}

// ── Keys and pointer ────────────────────────────────────────────────────────────────────────────

void TextField::on_input(InputEvent& event) {
  if (event.type == InputEvent::Type::TEXT) {
    insert(event.text);
    event.consume();
  } else if (event.type == InputEvent::Type::KEY) {
    if (event.pressed) on_key(event);
  } else if (event.left_pressed() && event.echo && !has_focus()) {
    // A finger may be about to scroll the form: only its tap begins to edit.
    tapping_ = true;
  } else if (event.left_released() && std::exchange(tapping_, false)) {
    // The tap is over in any case, as the exchange above has cleared it. One that was cancelled or
    // ended outside changes neither focus nor caret.
    if (event.cancelled || !own_rect().contains(event.local)) return;
    take_focus();
    move_caret(caret_at(event.local.x), false);
  } else if (event.left_pressed()) {
    take_focus();
    selecting_ = true;
    // With shift the anchor stays, so the press extends the selection to this place.
    move_caret(caret_at(event.local.x), event.shift);
  } else if (event.is_motion() && selecting_) {
    move_caret(caret_at(event.local.x), true);
  } else if (event.left_released()) {
    selecting_ = false;
    // The player may have put the keyboard away.
    if (!event.cancelled) show_keyboard();
  }
}

void TextField::on_key(InputEvent& event) {
  const int length = static_cast<int>(character_count(text_));
  const std::u32string characters = to_characters(text_);
  // The next place to either side, or the next word's border with the control key.
  const auto step = [&](int way) {
    int at = std::clamp(caret_ + way, 0, length);
    // With the control key both ways stop at the first letter of a word or at an end of the text.
    // In "ab cd" the caret goes from 5 by 4 to 3, and from 0 by 1 and 2 to 3 as well.
    const auto in_word = [&](int i) { return i >= 0 && i < length && characters[i] != U' '; };
    while (event.ctrl && at > 0 && at < length && !(in_word(at) && !in_word(at - 1))) at += way;
    return at;
  };
  const auto erase = [&](int way) {
    if (has_selection()) return replace(selection_begin(), selection_end(), {});
    const int other = step(way);
    // At the end of the text step() returns the caret's own place, and replace() does nothing with
    // the empty range.
    replace(std::min(caret_, other), std::max(caret_, other), {});
  };
  // Taken by default; the cases below that leave a key to others undo it.
  event.consume();
  switch (event.key) {
    case Key::LEFT:
      // Without shift a selection collapses to the side of the arrow instead of moving the caret
      // on from there.
      return move_caret(has_selection() && !event.shift ? selection_begin() : step(-1),
                        event.shift);
    case Key::RIGHT:
      return move_caret(has_selection() && !event.shift ? selection_end() : step(1), event.shift);
    case Key::HOME:
    case Key::UP:
      return move_caret(0, event.shift);
    case Key::END:
    case Key::DOWN:
      return move_caret(length, event.shift);
    case Key::BACKSPACE:
      return erase(-1);
    case Key::DELETE:
      return erase(1);
    case Key::ENTER:
    case Key::PAD_ENTER:
      return submitted(text_);
    case Key::A:
      if (event.ctrl) return select_all();
      break;
    case Key::C:
    case Key::X:
      if (!event.ctrl || !has_selection()) break;
      // Hidden texts stay hidden.
      if (!masked_) device().set_clipboard(selected_text());
      // On a read-only field replace() refuses, so this only copies.
      if (event.key == Key::X && !masked_) replace(selection_begin(), selection_end(), {});
      return;
    case Key::V:
      // Goes through insert(), so control characters and the greatest length are taken care of.
      if (event.ctrl) return insert(device().clipboard());
      break;
    case Key::ESCAPE:
    case Key::BACK:
    case Key::TAB:
      event.consumed = false;
      return;
    default:
      // Other keys come as text too. Function keys are for those who wait for unhandled keys.
      if (event.key >= Key::F1 && event.key <= Key::F12) event.consumed = false;
  }
}

void TextField::on_focus(bool on) {
  // Steps are needed only for the blinking, which only a field with the focus shows.
  frame_steps(on);
  blink_ = 0;
  redraw();
  line_->redraw();
  if (on) {
    show_keyboard();
    editing_began();
  } else {
    if (own_keyboard_ && device().has_screen_keyboard()) device().hide_keyboard();
    // Ends the selection where the caret is.
    anchor_ = caret_;
    selecting_ = false;
    editing_ended();
  }
}

void TextField::show_keyboard() {
  if (!own_keyboard_ || !device().has_screen_keyboard()) return;
  device().show_keyboard(Device::KeyboardRequest(*this));
}

void TextField::on_frame(double seconds) {
  const bool shown = blink_ < BLINK;
  blink_ = std::fmod(blink_ + seconds, 2 * BLINK);
  // Redraws only when the caret appears or vanishes: from 0.50 a step of 0.05 passes 0.53 and
  // hides it, while one from 0.10 changes nothing.
  if (shown != (blink_ < BLINK)) line_->redraw();
}

// ── Measuring and drawing ───────────────────────────────────────────────────────────────────────

std::string TextField::shown() const {
  // Masked texts get one dot for each character, so places counted in text_ are valid in the
  // layout of the dots, too.
  if (!masked_) return text_;
  std::string dots;
  for (size_t i = character_count(text_); i > 0; --i) dots += "•";
  return dots;
}

const Box* TextField::state_box() const {
  // Read-only goes before focus. A look without a box for the state falls back to the normal one,
  // and the result is null if that is missing, too.
  const Box* box = look_box(read_only_ ? "read_only" : has_focus() ? "focus" : "normal");
  return box ? box : look_box("normal");
}

double TextField::measure_width() const {
  // Measured with the normal box in every state, so the field keeps its size when it gets the
  // focus. The text has no influence on the width, as longer ones scroll.
  const Box* box = look_box("normal");
  return (box ? box->margin_size().x : 0) + look_constant("least_width", 60);
}

double TextField::measure_height(double) const {
  const Box* box = look_box("normal");
  const TextStyle style = text_style();
  return std::ceil(style.size * style.face().line_height()) + (box ? box->margin_size().y : 0);
}

Rect TextField::text_rect() const {
  const Box* box = look_box("normal");
  return box ? box->content(own_rect()) : own_rect();
}

int TextField::caret_at(double x) const {
  const TextLayout layout(shown(), text_style());
  // Undoes the shift of the drawing: with the text's room at 10 and a shift of 30, a press at 25
  // means 45 in the layout.
  return static_cast<int>(layout.caret_at(static_cast<float>(x - text_rect().x + shift_)));
}

void TextField::keep_caret_in_view() {
  // There is no room to work with yet; on_enter() and on_resized() come back here later.
  if (!in_tree() || size().x <= 0) return;
  const TextLayout layout(shown(), text_style());
  const double room = std::max(text_rect().w - CARET, 0.0), caret = layout.caret_x(caret_);
  // Shifts as little as needed: with a room of 100, a caret at 250 brings a shift of 0 to 150.
  shift_ = std::clamp(shift_, caret - room, caret);
  // Leaves no gap behind the last letter after erasing: if the text is 180 long, the shift falls
  // to 80. A text that fits is not shifted at all.
  shift_ = std::clamp(shift_, 0.0, std::max(layout.size().x - room, 0.0));
}

void TextField::on_resized() {
  keep_caret_in_view();
  line_->redraw();
}

void TextField::on_enter() {
  on_look_changed();
}

void TextField::on_look_changed() {
  const Box* box = look_box("normal");
  const Edges margin = box ? box->margin : Edges{};
  // The part clips, so it is wider than the text's room by LEANING on both sides, or leaning
  // letters would be cut off there.
  line_->fill({margin.left - LEANING, 0, margin.right - LEANING, 0});
  on_resized();
}

void TextField::on_draw(Canvas& canvas) {
  if (const Box* box = state_box()) box->draw(canvas, own_rect(), *this);
}

void TextField::draw_line(Canvas& canvas) const {
  const Color color = look_color("font_color");
  const TextStyle style = text_style();
  Rect room = text_rect();
  // From here on in the line's own coordinates. With a margin of 10 the part begins at 8 and the
  // text at 2 in it, which is 10 in the field again.
  room.x = LEANING;
  const double top = room.y + (room.h - style.size * style.face().line_height()) / 2;
  if (text_.empty()) {
    const Color faint = look_color("placeholder_color", color.with_opacity(0.5f));
    // Shortened with an ellipsis, as a placeholder does not scroll.
    const TextBox box{.width = static_cast<float>(room.w), .wrap = false, .ellipsis = true};
    canvas.text(TextLayout(placeholder_.shown(), style, box), {room.x, top}, faint);
  }
  const TextLayout layout(shown(), style);
  const Vec2 place{room.x - shift_, top};
  const Rect line{0, top, 0, layout.line_height()};
  if (has_selection()) {
    const double from = layout.caret_x(selection_begin()), to = layout.caret_x(selection_end());
    const Rect marked{place.x + from, line.y, to - from, line.h};
    // Drawn before the text, to lie under it, and kept to the room, as a selection may go on
    // beyond what is in view.
    canvas.rect(marked.clipped({room.x, line.y, room.w, line.h}),
                look_color("selection_color", {0.3f, 0.5f, 0.8f, 0.6f}));
  }
  if (!text_.empty()) canvas.text(layout, place, color);
  if (has_focus() && blink_ < BLINK) {
    // Before the first letter, behind the last one, in the middle between two.
    const bool last = caret_ == static_cast<int>(character_count(text_));
    // At 0 the caret stands in the strip that LEANING leaves free. Behind the last letter it takes
    // the width that keep_caret_in_view() has held back from the room.
    const double back = caret_ == 0 ? CARET : last ? 0 : CARET / 2;
    const double x = place.x + layout.caret_x(caret_) - back;
    canvas.rect({x, line.y, CARET, line.h}, look_color("caret_color", color));
  }
}

}  // namespace kelbrin
