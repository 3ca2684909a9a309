// Controls: rectangles, least sizes, looks.
#include "engine/control.h"

#include <algorithm>

#include "core/messages.h"
#include "engine/tree.h"

namespace kelbrin {

// Works out where a control lies, how small it may get and which look applies to it. A laid-out
// child of a container gets its rectangle from that container, any other from its anchors and
// offsets, and both ways end in put(), which notes changes for the tree. Least sizes are measured
// on demand and kept until content_changed() forgets them here and in the ancestors that counted
// them. A change of look goes through look_may_differ(), which leads to the same forgetting.
Control::Control() {
  add_kind(Kind::CONTROL);
  controls_ = 1;
}

Control::~Control() = default;

// ── Rectangle ───────────────────────────────────────────────────────────────────────────────────

namespace {
bool is_placed_by_parent(const Control& control) {
  return control.parent() && control.parent()->is(Kind::CONTAINER) && control.is_laid_out();
}

double in_range(double from, double to, double share) {
  return from + (to - from) * share;
}
}  // namespace

void Control::set_anchors(const Edges& anchors) {
  anchors_ = anchors;
  if (parent()) parent()->ask_arranging();
}

void Control::set_offsets(const Edges& offsets) {
  offsets_ = offsets;
  if (parent()) parent()->ask_arranging();
}

void Control::set_fill(const Edges& insets) {
  anchors_ = {0, 0, 1, 1};
  // Offsets count to the right and downward from their anchor, so insets at the far edges turn
  // negative: a right inset of 10 in a parent 200 wide ends at 190.
  offsets({insets.left, insets.top, -insets.right, -insets.bottom});
}

void Control::set_pin(Vec2 point, Vec2 size, Vec2 shift) {
  const auto x = static_cast<float>(point.x), y = static_cast<float>(point.y);
  anchors_ = {x, y, x, y};
  // If the least size forces the control to grow, it grows around the pinned point, which keeps
  // its place.
  growth_ = point;
  // For point {1, 1}, size {100, 40} and shift {-10, -10} the corner is {-110, -50}, so the
  // control ends 10 before the parent's right and bottom edges.
  const Vec2 corner = shift - size * point;
  offsets({static_cast<float>(corner.x), static_cast<float>(corner.y),
           static_cast<float>(corner.x + size.x), static_cast<float>(corner.y + size.y)});
}

void Control::set_place(const Rect& rect) {
  anchors_ = {};
  offsets({static_cast<float>(rect.x), static_cast<float>(rect.y), static_cast<float>(rect.right()),
           static_cast<float>(rect.bottom())});
  // With the anchors cleared the parent's size plays no part, so an empty one will do, and the
  // rectangle is there at once instead of after the next pass.
  if (!is_placed_by_parent(*this)) anchor_in({});
}

void Control::set_growth(Vec2 share) {
  growth_ = share;
  offsets(offsets_);
}

void Control::shift_offsets(Vec2 by) {
  // A container decides the place of such a child, so its offsets are left alone.
  if (is_placed_by_parent(*this)) return;
  const auto x = static_cast<float>(by.x), y = static_cast<float>(by.y);
  offsets_ = {offsets_.left + x, offsets_.top + y, offsets_.right + x, offsets_.bottom + y};
}

void Control::anchor_in(Vec2 parent) {
  Rect rect{parent.x * anchors_.left + offsets_.left, parent.y * anchors_.top + offsets_.top, 0, 0};
  rect.w = parent.x * anchors_.right + offsets_.right - rect.x;
  rect.h = parent.y * anchors_.bottom + offsets_.bottom - rect.y;
  const double width = std::max(rect.w, least_width());
  const double height = std::max(rect.h, least_height(width));
  // Anchors may give less than the least size; growth_ says how much of the excess goes left and
  // up. With 100 anchored, 140 needed and a growth of 0.5, x moves left by 20.
  rect.x -= (width - rect.w) * growth_.x;
  rect.y -= (height - rect.h) * growth_.y;
  put(*this, {rect.x, rect.y, width, height});
}

void Control::put(Control& child, const Rect& rect) {
  Tree* tree = child.tree();
  if (tree && child.position_ != rect.position()) tree->controls_moved_ = true;
  child.position_ = rect.position();
  const Vec2 size{std::max(rect.w, 0.0), std::max(rect.h, 0.0)};
  // The position is stored before this, so a pure move is kept and yet costs no new arranging of
  // the children. An equal size still goes on while size_told_ is not set.
  if (size == child.size_ && child.size_told_) return;
  child.size_ = size;
  child.redraw();
  if (tree && tree->arranging_) {
    // The running pass comes to the child next; marking its ancestors would start another one.
    child.arrange_self_ = child.arrange_below_ = true;
  } else {
    child.ask_arranging();
  }
  if (tree) tree->resized_.emplace_back(&child);
}

double Control::fitted_width(const Control& child, double room) {
  // Without FILL the child takes its natural width as far as the room allows, but not less than
  // its least width. With natural 120 and least 40, a room of 200 gives 120 and a room of 30 gives
  // 40.
  const double most = child.fit_x_ == Fit::FILL ? room : std::min(child.natural_width(), room);
  return std::max(child.least_width(), most);
}

void Control::put_fitted(Control& child, const Rect& room) {
  Rect rect = room;
  rect.w = fitted_width(child, room.w);
  const double least_height = child.least_height(rect.w);
  // A child that needs more height than the room has runs past it. The free height is then
  // negative: 50 in a room of 30 sticks out by 10 at both ends with CENTRE, and only at the bottom
  // with FILL.
  if (child.fit_y_ != Fit::FILL || least_height > room.h) rect.h = least_height;
  const auto place = [](Fit fit, double free) {
    return fit == Fit::CENTRE ? free / 2 : fit == Fit::END ? free : 0;
  };
  rect.x += place(child.fit_x_, room.w - rect.w);
  rect.y += place(child.fit_y_, room.h - rect.h);
  put(child, rect);
}

Rect Control::shown_rect() const {
  if (!seen()) return {};
  Rect shown = view_rect().clipped({0, 0, tree()->view_size().x, tree()->view_size().y});
  // Clipping ancestors count only up to the nearest layer; what lies above it does not cut the
  // rectangle.
  for (const Element* e = parent(); e && !e->is(Kind::LAYER) && !shown.empty(); e = e->parent()) {
    if (e->clips() && e->is(Kind::CONTROL)) {
      shown = shown.clipped(static_cast<const Control*>(e)->view_rect());
    }
  }
  return shown.empty() ? Rect() : shown;
}

// ── Layout ──────────────────────────────────────────────────────────────────────────────────────

void Control::set_least(Vec2 size) {
  if (size == own_least_) return;
  own_least_ = size;
  content_changed();
}

double Control::least_width() const {
  // A negative value means not measured yet; content_changed() sets it back to that.
  if (least_width_ < 0) least_width_ = std::max(own_least_.x, measure_width());
  return least_width_;
}

double Control::least_height(double width) const {
  // Only the height for the last width asked is kept, so asking for two widths in turn measures
  // anew each time.
  if (least_height_for_ != width) {
    least_height_ = std::max(own_least_.y, measure_height(width));
    least_height_for_ = width;
  }
  return least_height_;
}

Vec2 Control::least_size() const {
  return {least_width(), least_height(std::max(size_.x, least_width()))};
}

void Control::set_fit_x(Fit fit) {
  fit_x_ = fit;
  if (parent()) parent()->ask_arranging();
}

void Control::set_fit_y(Fit fit) {
  fit_y_ = fit;
  if (parent()) parent()->ask_arranging();
}

void Control::set_expand_x(double share) {
  expand_x_ = static_cast<float>(share);
  if (parent()) parent()->ask_arranging();
}

void Control::set_expand_y(double share) {
  expand_y_ = static_cast<float>(share);
  if (parent()) parent()->ask_arranging();
}

void Control::set_laid_out(bool on) {
  if (laid_out_ == on) return;
  laid_out_ = on;
  // The parent has one child more or fewer to count, which is more than a change of place.
  if (parent()) parent()->children_altered();
}

void Control::fit_now() {
  const Vec2 least{least_width(), least_height(least_width())};
  const Vec2 point = growth_;
  // Shrinks or grows the offsets to the least size around the growth point. From 0 to 100 with a
  // least width of 60 and a point of 0.5, left becomes 20 and right 80. The new left is taken from
  // the old right, so right must be set after it.
  offsets_.left = static_cast<float>(in_range(offsets_.left, offsets_.right - least.x, point.x));
  offsets_.top = static_cast<float>(in_range(offsets_.top, offsets_.bottom - least.y, point.y));
  offsets_.right = static_cast<float>(offsets_.left + least.x);
  offsets_.bottom = static_cast<float>(offsets_.top + least.y);
  const auto* outer =
      parent() && parent()->is(Kind::CONTROL) ? static_cast<Control*>(parent()) : nullptr;
  anchor_in(outer ? outer->size() : tree() ? tree()->view_size() : Vec2{});
}

void Control::arrange_now() {
  if (tree()) tree()->arrange();
}

// Forgets the known least sizes here and in every container that counted them. Where all of that is
// already forgotten, everything above has been told too.
void Control::content_changed() {
  Element* element = this;
  while (element) {
    if (!element->is(Kind::CONTROL)) {
      element->ask_arranging();
      return;
    }
    auto& control = static_cast<Control&>(*element);
    const bool known = control.least_width_ < 0 && control.least_height_for_ < 0 &&
                       control.arrange_self_ && control.arrange_below_;
    // The control the call began with is never skipped; the shortcut holds only for its ancestors.
    if (known && element != this) return;
    control.least_width_ = control.least_height_for_ = -1;
    control.ask_arranging();
    if (!control.least_told_ && control.in_tree() && control.least_changed.receivers()) {
      // Several changes before the deferred call runs lead to a single signal.
      control.least_told_ = true;
      control.later([&control] {
        // Reset before the signal goes out, so that a receiver that changes the content again can
        // have another one queued.
        control.least_told_ = false;
        control.least_changed();
      });
    }
    Element* outer = control.parent();
    if (!outer || !outer->is(Kind::CONTROL) || static_cast<Control*>(outer)->measures_children()) {
      element = outer;
      continue;
    }
    // This parent does not count its children, so its own least size stands and the walk up ends
    // with a request to arrange it.
    outer->ask_arranging();
    return;
  }
}

void Control::arrange() {
  for (Element* child : children()) {
    if (child->is(Kind::CONTROL)) static_cast<Control*>(child)->anchor_in(size_);
  }
}

void Control::arrange_children() {
  arrange();
  if (is(Kind::CONTAINER)) {
    // What the container leaves alone hangs on its anchors.
    for (Element* child : children()) {
      if (!child->is(Kind::CONTROL)) continue;
      auto* control = static_cast<Control*>(child);
      if (!control->laid_out_) control->anchor_in(size_);
    }
  }
  // Only noted for the tree here, so receivers do not run in the middle of this control's
  // arranging.
  if (tree() && arranged.receivers()) tree()->arranged_.emplace_back(this);
}

// ── Look ────────────────────────────────────────────────────────────────────────────────────────

void Control::set_look(std::string_view name) {
  if (name == look_) return;
  look_ = name;
  look_may_differ();
}

void Control::set_own(ItemName item, LookItems::Item value) {
  if (!own_) own_ = std::make_unique<LookItems>();
  // A box may have been changed inside, all else can be compared.
  const bool same = std::visit(
      [&]<class T>(const T& wanted) {
        // A box is never looked up, so it never counts as the same and setting one always takes
        // effect.
        const T* present = std::is_same_v<T, BoxRef> ? nullptr : own_->find<T>(item);
        return present && *present == wanted;
      },
      value);
  if (same) return;
  own_->set(item, std::move(value));
  look_may_differ();
}

const LookItems& Control::resolved() const {
  const uint32_t version = theme().version();
  // The theme's answer is kept until its version number changes or look_may_differ() drops it.
  if (!resolved_ || resolved_version_ != version) {
    resolved_ = &theme().resolve(look_, kind());
    resolved_version_ = version;
  }
  return *resolved_;
}

void Control::look_may_differ() {
  // Comes first, so that everything after it reads the new look. The signal goes last, when the
  // sizes are already forgotten and redrawing has been asked for.
  resolved_ = nullptr;
  on_look_changed();
  content_changed();
  redraw();
  look_changed();
}

TextStyle Control::text_style() const {
  // The look stores a pointer to a font, so the lookup answers a pointer to that pointer; null
  // means the look has no such item.
  const Font* const* font = look_item<const Font*>("font");
  return {.font = font ? *font : nullptr,
          .size = static_cast<float>(look_constant("font_size", 16)),
          .outline = static_cast<float>(look_constant("outline_size"))};
}

void Control::draw_text(Canvas& canvas, const TextLayout& text, Vec2 place,
                        const Color& color) const {
  // Drawn before the text so that it lies beneath. Its opacity is multiplied by that of the text:
  // 0.5 and 0.5 give 0.25, so both fade together.
  if (const Color* shadow = look_item<Color>("font_shadow_color")) {
    canvas.text_shadow(text, place + Vec2{0, double(look_constant("shadow_y", 2))},
                       shadow->with_opacity(shadow->a * color.a));
  }
  canvas.text(text, place, color, look_color("font_outline_color", {0, 0, 0, 1}));
}

// ── Pointer and focus ───────────────────────────────────────────────────────────────────────────

void Control::set_pointer(Pointer filter) {
  pointer_ = filter;
}

void Control::set_pointer_shape(PointerShape shape) {
  shape_ = shape;
}

const Text& Control::tooltip() const {
  // The function answers a reference, so a control without a tooltip needs an empty text that
  // outlives the call.
  static const Text NONE;
  return tooltip_ ? *tooltip_ : NONE;
}

void Control::set_tooltip(Text text) {
  tooltip_ = std::make_unique<Text>(std::move(text));
}

bool Control::has_focus() const {
  return tree() && tree()->input().focus() == this;
}

void Control::take_focus() {
  if (tree()) tree()->input().set_focus(this);
}

void Control::drop_focus() {
  // Leaves the focus alone when another control has it. The check also makes sure there is a tree.
  if (has_focus()) tree()->input().set_focus(nullptr);
}

// Controls drawn by hand note their press in this mark.
void Control::cancel_press() {
  if (has_mark("tap_down")) mark("tap_down", {});
}

}  // namespace kelbrin
