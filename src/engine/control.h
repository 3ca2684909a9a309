// A control is an element with a rectangle that takes part in layout.
//
// Inside a container (containers.h) the container places it. Anywhere else each of its four edges
// lies at anchor × size of the parent + offset; the parent of a control that lies in no control is
// the whole view. No control is smaller than its least size: the larger of what code asks for and
// what its content needs. Least sizes are right the moment they are asked for; placing happens at
// the end of the frame.
#pragma once

#include "core/messages.h"
#include "draw/box.h"
#include "draw/text_layout.h"
#include "engine/element.h"
#include "engine/input.h"
#include "engine/theme.h"

namespace kelbrin {

// Where a control stays in the room that its container has for it.
enum class Fit : uint8_t { FILL, BEGIN, CENTRE, END };

// What happens to a pointer over a control.
enum class Pointer : uint8_t {
  IGNORE,  // as if the control were not there; its children still count
  PASS,    // it hears the event, then its parent does
  STOP,    // nobody behind it hears anything
};

enum class PointerShape : uint8_t { ARROW, HAND, TEXT };

// Places for `pin`: shares of the parent's width and height.
inline constexpr Vec2 TOP_LEFT{0, 0}, TOP{0.5, 0}, TOP_RIGHT{1, 0}, LEFT{0, 0.5}, CENTRE{0.5, 0.5},
    RIGHT{1, 0.5}, BOTTOM_LEFT{0, 1}, BOTTOM{0.5, 1}, BOTTOM_RIGHT{1, 1};

class Control : public Element {
 public:
  Control();
  ~Control() override;
  std::string_view kind() const override { return "Control"; }

  // ── Rectangle ─────────────────────────────────────────────────────────────────────────────────
  Vec2 size() const { return size_; }
  Rect own_rect() const { return {0, 0, size_.x, size_.y}; }
  Rect rect() const { return {position().x, position().y, size_.x, size_.y}; }  // in the parent
  Rect view_rect() const { return view_transform().bounds(own_rect()); }
  // The part of the view where it can be seen: less what clips cut off, and what lies outside the
  // view by scrolling or camera. Empty: it need not be drawn.
  Rect shown_rect() const;
  // Is a point of the view on this control, through scale, rotation, camera and layer?
  bool covers(Vec2 view_point) const { return own_rect().contains(from_view(view_point)); }

  const Edges& anchors() const { return anchors_; }
  auto* anchors(this auto& self, const Edges& anchors) { return self.set_anchors(anchors), &self; }
  const Edges& offsets() const { return offsets_; }
  auto* offsets(this auto& self, const Edges& offsets) { return self.set_offsets(offsets), &self; }
  // The whole parent, less the insets.
  auto* fill(this auto& self, const Edges& insets = {}) { return self.set_fill(insets), &self; }
  // Ties a point of the control to the same point of the parent: pin(TOP_RIGHT, {64, 64}, {-12,
  // 12}). The control grows away from there when its least size is larger.
  auto* pin(this auto& self, Vec2 point, Vec2 size = {}, Vec2 shift = {}) {
    return self.set_pin(point, size, shift), &self;
  }
  // Freely, from the parent's top left corner.
  auto* place(this auto& self, const Rect& rect) { return self.set_place(rect), &self; }
  // The share of growth beyond the anchored size that goes left and up: 0, 0.5 or 1.
  auto* growth(this auto& self, Vec2 share) { return self.set_growth(share), &self; }

  // ── Layout ────────────────────────────────────────────────────────────────────────────────────
  // The least size asked for by code, and the one that holds.
  Vec2 own_least() const { return own_least_; }
  auto* least(this auto& self, Vec2 size) { return self.set_least(size), &self; }
  double least_width() const;
  double least_height(double width) const;  // when it is that wide
  Vec2 least_size() const;  // at the present width, or at the least one before layout
  // What it takes when there is room enough: a wrapping text then stays on one line.
  double natural_width() const { return std::max(least_width(), measure_natural_width()); }
  // How it uses its room in a container.
  auto* fit_x(this auto& self, Fit fit) { return self.set_fit_x(fit), &self; }
  auto* fit_y(this auto& self, Fit fit) { return self.set_fit_y(fit), &self; }
  auto* fit(this auto& self, Fit both) { return self.fit_x(both), self.fit_y(both), &self; }
  Fit fit_x() const { return fit_x_; }
  Fit fit_y() const { return fit_y_; }
  // Those that expand share what the others in the row or column leave, each at least its least
  // size.
  auto* expand_x(this auto& self, double share = 1) { return self.set_expand_x(share), &self; }
  auto* expand_y(this auto& self, double share = 1) { return self.set_expand_y(share), &self; }
  double expand_x_share() const { return expand_x_; }
  double expand_y_share() const { return expand_y_; }
  // Off: containers neither place it nor count it; it hangs on its anchors like elsewhere.
  auto* laid_out(this auto& self, bool on) { return self.set_laid_out(on), &self; }
  bool is_laid_out() const { return laid_out_ && visible(); }

  // Sets the size to the least one, keeping the pinned point; valid at once.
  void fit_now();
  // Has everything that is open in the tree placed now instead of at the end of the frame.
  void arrange_now();
  // The content needs another size, or must be placed anew.
  void content_changed();

  // ── Look ──────────────────────────────────────────────────────────────────────────────────────
  const std::string& look() const { return look_; }
  auto* look(this auto& self, std::string_view name) { return self.set_look(name), &self; }
  // Overrides of single items, for this control only.
  auto* own(this auto& self, ItemName item, LookItems::Item value) {
    return self.set_own(item, std::move(value)), &self;
  }
  template <class T>
  bool has_own(ItemName item) const {
    return own_ && own_->find<T>(item);
  }
  template <class T>
  const T* look_item(ItemName item) const {
    if (own_) {
      if (const T* found = own_->find<T>(item)) return found;
    }
    return resolved().find<T>(item);
  }
  // Null when the look has none.
  const Box* look_box(ItemName item) const {
    const BoxRef* found = look_item<BoxRef>(item);
    return found ? found->get() : nullptr;
  }
  BoxRef shared_box(ItemName item) const {
    const BoxRef* found = look_item<BoxRef>(item);
    return found ? *found : nullptr;
  }
  Color look_color(ItemName item, const Color& otherwise = {}) const {
    const Color* found = look_item<Color>(item);
    return found ? *found : otherwise;
  }
  int look_constant(ItemName item, int otherwise = 0) const {
    const int* found = look_item<int>(item);
    return found ? *found : otherwise;
  }
  TextureRef look_picture(ItemName item) const {
    const TextureRef* found = look_item<TextureRef>(item);
    return found ? *found : nullptr;
  }
  // Items "font", "font_size" and "outline_size".
  TextStyle text_style() const;
  auto* font_size(this auto& self, int size) { return self.own("font_size", size), &self; }
  auto* font(this auto& self, const Font& font) { return self.own("font", &font), &self; }

  // ── Pointer and keys ──────────────────────────────────────────────────────────────────────────
  Pointer pointer() const { return pointer_; }
  auto* pointer(this auto& self, Pointer filter) { return self.set_pointer(filter), &self; }
  auto* pointer_shape(this auto& self, PointerShape shape) {
    return self.set_pointer_shape(shape), &self;
  }
  PointerShape pointer_shape() const { return shape_; }
  const Text& tooltip() const;
  auto* tooltip(this auto& self, Text text) { return self.set_tooltip(std::move(text)), &self; }
  bool has_focus() const;
  void take_focus();
  void drop_focus();
  // Ends a running press on this control without a tap.
  virtual void cancel_press();
  // What a press on it does; empty when nobody has said so.
  virtual PressMark press_mark() const { return {}; }

  Signal<InputEvent&> input;  // before the control's own handling, which consuming prevents
  Signal<> resized;
  Signal<> arranged;       // its children have been placed
  Signal<> least_changed;  // its least size may be another one, told at the end of the frame
  Signal<> look_changed;   // name, overrides or theme
  Signal<> focus_in, focus_out;

 protected:
  // What the content needs. Heights may follow the width, which is at least `measure_width`.
  virtual double measure_width() const { return 0; }
  virtual double measure_height(double /*width*/) const { return 0; }
  virtual double measure_natural_width() const { return 0; }
  // A text with the outline and shadow of the look (items "font_outline_color", "font_shadow_color"
  // and "shadow_y").
  void draw_text(Canvas& canvas, const TextLayout& text, Vec2 place, const Color& color) const;
  // Places the children; the size is set. Use `put`.
  virtual void arrange();
  static void put(Control& child, const Rect& rect);
  // In a container: placed by the child's own fit inside the room it has.
  static void put_fitted(Control& child, const Rect& room);
  // The width that it would then have.
  static double fitted_width(const Control& child, double room);
  // Do children count for the least size? Then their changes reach this control's parent.
  virtual bool measures_children() const { return false; }

  virtual void on_input(InputEvent&) {}
  virtual void on_hover(bool /*on*/) {}
  virtual void on_resized() {}
  virtual void on_look_changed() {}
  virtual void on_focus(bool /*on*/) {}

  void arrange_children() final;

 private:
  // What the setters do.
  void set_anchors(const Edges& anchors);
  void set_offsets(const Edges& offsets);
  void set_fill(const Edges& insets);
  void set_pin(Vec2 point, Vec2 size, Vec2 shift);
  void set_place(const Rect& rect);
  void set_growth(Vec2 share);
  void set_least(Vec2 size);
  void set_fit_x(Fit fit);
  void set_fit_y(Fit fit);
  void set_expand_x(double share);
  void set_expand_y(double share);
  void set_laid_out(bool on);
  void set_look(std::string_view name);
  void set_own(ItemName item, LookItems::Item value);
  void set_pointer(Pointer filter);
  void set_pointer_shape(PointerShape shape);
  void set_tooltip(Text text);

  friend class Input;
  friend class Tree;
  friend class Element;
  const LookItems& resolved() const;
  void look_may_differ();
  void anchor_in(Vec2 parent_size);
  void shift_offsets(Vec2 by);

  Vec2 size_, own_least_;
  Edges anchors_, offsets_;
  Vec2 growth_;
  mutable double least_width_ = -1, least_height_ = -1, least_height_for_ = -1;
  float expand_x_ = 0, expand_y_ = 0;
  Fit fit_x_ = Fit::FILL, fit_y_ = Fit::FILL;
  bool laid_out_ = true, size_told_ = false, least_told_ = false;
  Pointer pointer_ = Pointer::STOP;
  PointerShape shape_ = PointerShape::ARROW;
  std::string look_;
  std::unique_ptr<LookItems> own_;
  mutable const LookItems* resolved_ = nullptr;
  mutable uint32_t resolved_version_ = 0;
  std::unique_ptr<Text> tooltip_;
};

}  // namespace kelbrin
