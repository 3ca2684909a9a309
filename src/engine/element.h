// The scene tree: everything in it is an Element, be it a service, a field, a sprite or a control.
//
// A parent owns its children. Adding a subtree to the tree runs `on_enter` for all of it, parents
// first, then `on_ready`, children first and once in an element's life, before the call returns.
// `free` takes an element out at once; it is destroyed at the end of the frame, so it may free
// itself inside its own signals. Keep pointers to elements that may go as Weak<T>.
//
// Every setter answers the element as what it really is, so that a screen reads like its
// description:
//
//   auto* title = box->add<Label>("Troops"_t)->look("SectionTitle")->draw_order(2);
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/geometry.h"
#include "core/owner.h"
#include "core/signal.h"
#include "core/value.h"
#include "draw/texture.h"

namespace kelbrin {

class Canvas;
struct InputEvent;
class Material;
class Tree;

// What an element is, for quick tests of everything that enters the tree. Use `as<T>()` otherwise.
enum class Kind : uint32_t {
  CONTROL = 1 << 0,
  LABEL = 1 << 1,
  BUTTON = 1 << 2,  // with caption or icon, check boxes included; text links are none
  TEXT_FIELD = 1 << 3,
  PANEL = 1 << 4,      // draws a box of its look, whether or not it lays out a child
  CONTAINER = 1 << 5,  // lays out its children
  BOX = 1 << 6,        // column or row
  SCROLL_AREA = 1 << 7,
  SCROLL_BAR = 1 << 8,
  RANGE = 1 << 9,    // progress bar, slider, scroll bar
  SLIDER = 1 << 10,  // horizontal
  LAYER = 1 << 11,
  CAMERA = 1 << 12,
  SPRITE = 1 << 13,
};

// What a stopped tree means for an element.
enum class Pause : uint8_t { INHERIT, STOPS, RUNS };

class Element : public Owner {
 public:
  Element();
  ~Element() override;

  // ── Kind and name ─────────────────────────────────────────────────────────────────────────────
  virtual std::string_view kind() const { return "Element"; }
  bool is(Kind kind) const { return kinds_ & static_cast<uint32_t>(kind); }
  template <class T>
  T* as() {
    return dynamic_cast<T*>(this);
  }
  template <class T>
  const T* as() const {
    return dynamic_cast<const T*>(this);
  }
  // The given name, or the kind with "#" and the serial number. Given names have no "#".
  std::string name() const;
  bool has_name() const { return !name_.empty(); }
  bool is_named(std::string_view name) const { return name_ == name; }
  auto* name(this auto& self, std::string_view name) { return self.set_name(name), &self; }

  // ── Tree ──────────────────────────────────────────────────────────────────────────────────────
  Element* parent() const { return parent_; }
  std::span<Element* const> children() const { return children_; }
  size_t child_count() const { return children_.size(); }
  // Position among the parent's children, all of them counted.
  int index() const { return index_; }
  // All elements of the program, those outside the tree too.
  static uint32_t alive() { return alive_; }
  // The tree while this element is in it, else null.
  Tree* tree() const { return tree_; }
  bool in_tree() const { return tree_ != nullptr; }
  bool is_freed() const { return freed_; }
  bool is_inside(const Element& ancestor) const;

  // Makes a child, or takes one over, and answers it.
  template <class T, class... Args>
  T* add(Args&&... args) {
    return add(std::make_unique<T>(std::forward<Args>(args)...));
  }
  template <class T>
  T* add(std::unique_ptr<T> child, int index = -1) {
    T* added = child.get();
    insert(std::move(child), index);
    return added;
  }
  // Leaves the tree at once and answers the element to its new owner.
  std::unique_ptr<Element> take_out();
  // Leaves the tree at once, is gone for every weak pointer, and is destroyed at the end of the
  // frame. An element without a parent stays with whoever holds it.
  void free();
  // Frees all children but the element's own parts (the bars of a scroll area).
  void clear();
  // Keeps a taken-out element until nothing that is running can still touch it.
  static void bury(std::unique_ptr<Element> element);

  // Changes the place among the siblings; drawing follows. Negative positions count from the end.
  void move_to(int index);
  void move_behind(const Element& sibling);
  // Changes the parent without leaving and entering; keeps the place on the canvas unless told
  // otherwise.
  void move_under(Element& parent, bool keep_place = true);

  // ── Finding others ────────────────────────────────────────────────────────────────────────────
  Element* child(std::string_view name) const;
  // Steps by child names: "Objects/Units"; from the root: "/root/Sound"; ".." is the parent.
  Element* at(std::string_view path) const;
  // The first of that name anywhere below, depth first.
  Element* find(std::string_view name) const;
  template <class T>
  T* child(std::string_view name) const {
    return dynamic_cast<T*>(child(name));
  }
  template <class T>
  T* at(std::string_view path) const {
    return dynamic_cast<T*>(at(path));
  }
  template <class T>
  T* find(std::string_view name) const {
    return dynamic_cast<T*>(find(name));
  }
  // The nearest ancestor of a class.
  template <class T>
  T* above() const {
    for (Element* e = parent_; e; e = e->parent_) {
      if (T* found = dynamic_cast<T*>(e)) return found;
    }
    return nullptr;
  }
  // Everything below of a class, depth first.
  template <class T>
  std::vector<T*> all_below() const {
    std::vector<T*> found;
    for (Element* e = next_below(nullptr); e; e = next_below(e)) {
      if (T* match = dynamic_cast<T*>(e)) found.push_back(match);
    }
    return found;
  }

  // ── Marks and groups ──────────────────────────────────────────────────────────────────────────
  // Small notes that any code may leave on any element.
  const Value& mark(std::string_view key) const;
  bool has_mark(std::string_view key) const { return !mark(key).is_nothing(); }
  auto* mark(this auto& self, std::string_view key, Value value) {
    return self.set_mark(key, std::move(value)), &self;
  }
  // Members are reached through `Tree::group` while they are in the tree.
  auto* join(this auto& self, std::string_view group) { return self.set_join(group), &self; }
  bool is_in(std::string_view group) const;

  // ── Visibility ────────────────────────────────────────────────────────────────────────────────
  bool visible() const { return visible_; }
  auto* visible(this auto& self, bool on) { return self.set_visible(on), &self; }
  // Off: no pointer finds it or anything below it. For what is on its way out and still shows.
  bool reachable() const { return reachable_; }
  auto* reachable(this auto& self, bool on) { return self.reachable_ = on, &self; }
  // In the tree, and neither this element nor anything above it is hidden.
  bool seen() const { return seen_; }

  // ── Place on the canvas ───────────────────────────────────────────────────────────────────────
  Vec2 position() const { return position_; }
  auto* position(this auto& self, Vec2 position) { return self.set_position(position), &self; }
  double rotation() const { return rotation_; }
  auto* rotation(this auto& self, double angle) { return self.set_rotation(angle), &self; }
  Vec2 scale() const { return scale_; }
  auto* scale(this auto& self, Vec2 scale) { return self.set_scale(scale), &self; }
  auto* scale(this auto& self, double scale) { return self.scale(Vec2{scale, scale}), &self; }
  // The point that stays put under scale and rotation.
  Vec2 pivot() const { return pivot_; }
  auto* pivot(this auto& self, Vec2 pivot) { return self.set_pivot(pivot), &self; }
  // Replaces position, rotation and scale by any affine map, with shear too.
  auto* transform(this auto& self, const Transform& transform) {
    return self.set_transform(transform), &self;
  }
  Transform local_transform() const;
  // Own coordinates → canvas (the field, or the overlay layer that holds the element).
  Transform canvas_transform() const;
  // Own coordinates → the view, in view units, camera and layer included.
  Transform view_transform() const;
  // This element's coordinates → another's; both must be in the tree.
  Transform transform_to(const Element& other) const;
  Vec2 to_view(Vec2 own) const { return view_transform() * own; }
  Vec2 from_view(Vec2 point) const { return view_transform().inverse() * point; }
  Vec2 canvas_position() const { return canvas_transform().origin; }
  auto* canvas_position(this auto& self, Vec2 point) {
    return self.set_canvas_position(point), &self;
  }

  // ── Drawing ───────────────────────────────────────────────────────────────────────────────────
  // Has `on_draw` record this element's drawing anew, at most once this frame.
  void redraw();
  // Multiplied into everything this element and its children draw; its opacity is `opacity`.
  const Color& tint() const { return tint_; }
  auto* tint(this auto& self, const Color& tint) { return self.set_tint(tint), &self; }
  float opacity() const { return tint_.a; }
  auto* opacity(this auto& self, float opacity) { return self.set_opacity(opacity), &self; }
  // Multiplied into this element's own drawing only.
  const Color& own_tint() const { return own_tint_; }
  auto* own_tint(this auto& self, const Color& tint) { return self.set_own_tint(tint), &self; }
  // Higher numbers are drawn later, whatever the order of the tree; added to the parent's.
  int draw_order() const { return draw_order_; }
  auto* draw_order(this auto& self, int number) { return self.set_draw_order(number), &self; }
  // Drawn before the parent's own drawing.
  bool behind_parent() const { return behind_parent_; }
  auto* behind_parent(this auto& self, bool on) { return self.set_behind_parent(on), &self; }
  // Draws its children by the y of their position; one inside another dissolves into the same
  // order.
  bool depth_sorted() const { return depth_sorted_; }
  auto* depth_sorted(this auto& self, bool on) { return self.set_depth_sorted(on), &self; }
  // Shows nothing of its children outside its own rectangle, and lets no pointer reach them there.
  bool clips() const { return clips_; }
  auto* clips(this auto& self, bool on) { return self.set_clips(on), &self; }
  // Null: drawn like the parent, in the end by the standard shader.
  const std::shared_ptr<Material>& material() const { return material_; }
  auto* material(this auto& self, std::shared_ptr<Material> material) {
    return self.set_material(std::move(material)), &self;
  }
  // For this element's own drawing only: its children are drawn as if it had none.
  const std::shared_ptr<Material>& own_material() const;
  auto* own_material(this auto& self, std::shared_ptr<Material> material) {
    return self.set_own_material(std::move(material)), &self;
  }
  // How pictures are read here and below, unless the drawing says otherwise.
  const Sampling* sampling() const { return has_sampling_ ? &sampling_ : nullptr; }
  auto* sampling(this auto& self, Sampling sampling) { return self.set_sampling(sampling), &self; }
  // What `on_draw` recorded; null when it drew nothing.
  const Canvas* record() const { return record_.get(); }

  // ── Steps and input ───────────────────────────────────────────────────────────────────────────
  // Switches for the calls below; all are off at first.
  bool frame_steps() const { return stepping_[FRAME]; }
  auto* frame_steps(this auto& self, bool on) { return self.listen(FRAME, on), &self; }
  bool fixed_steps() const { return stepping_[FIXED]; }
  auto* fixed_steps(this auto& self, bool on) { return self.listen(FIXED, on), &self; }
  bool early_input() const { return stepping_[EARLY]; }
  auto* early_input(this auto& self, bool on) { return self.listen(EARLY, on), &self; }
  bool unhandled_input() const { return stepping_[UNHANDLED]; }
  auto* unhandled_input(this auto& self, bool on) { return self.listen(UNHANDLED, on), &self; }
  // Steps only while `seen`.
  auto* steps_when_seen(this auto& self, bool on) { return self.set_steps_when_seen(on), &self; }
  // Lower numbers step first; the tree's order decides between equal ones.
  auto* frame_order(this auto& self, int number) { return self.set_frame_order(number), &self; }
  auto* fixed_order(this auto& self, int number) { return self.set_fixed_order(number), &self; }
  auto* pause(this auto& self, Pause pause) { return self.set_pause(pause), &self; }
  // Does the tree's pause stop this element now?
  bool is_paused() const;

  // ── Later ─────────────────────────────────────────────────────────────────────────────────────
  // Runs at the end of this frame, unless this element is gone by then.
  void later(std::function<void()> call);
  // Runs after that time, again and again when it repeats, until this element leaves the tree. The
  // time stands still while the tree is paused.
  void after(double seconds, std::function<void()> call);
  void every(double seconds, std::function<void()> call);

  Signal<> children_changed;    // added, removed or put in another order
  Signal<> visibility_changed;  // `visible` or `seen`, also through an ancestor
  Signal<> left;                // after leaving the tree

 protected:
  // The element's own part in the tree's life.
  virtual void on_enter() {}
  virtual void on_ready() {}
  virtual void on_leave() {}
  virtual void on_frame(double /*seconds*/) {}
  virtual void on_fixed_step(double /*seconds*/) {}
  // Early: before the controls, last and deepest element first. Unhandled: what no control
  // consumed.
  virtual void on_early_input(InputEvent&) {}
  virtual void on_unhandled_input(InputEvent&) {}
  // Records the drawing in own coordinates. The tree must not change here.
  virtual void on_draw(Canvas&) {}

  // Makes a child that belongs to this element's make-up: it stays as long as the element.
  template <class T, class... Args>
  T* add_part(Args&&... args) {
    T* part = add<T>(std::forward<Args>(args)...);
    static_cast<Element*>(part)->part_ = true;
    return part;
  }
  void add_kind(Kind kind) { kinds_ |= static_cast<uint32_t>(kind); }

  // Places the child controls. Those that lie in no control belong to the whole view.
  virtual void arrange_children();
  void ask_arranging();

 private:
  // What the setters do.
  void set_name(std::string_view name);
  void set_mark(std::string_view key, Value value);
  void set_join(std::string_view group);
  void set_visible(bool on);
  void set_position(Vec2 position);
  void set_rotation(double angle);
  void set_scale(Vec2 scale);
  void set_pivot(Vec2 pivot);
  void set_transform(const Transform& transform);
  void set_canvas_position(Vec2 point);
  void set_tint(const Color& tint);
  void set_opacity(float opacity);
  void set_own_tint(const Color& tint);
  void set_draw_order(int number);
  void set_behind_parent(bool on);
  void set_depth_sorted(bool on);
  void set_clips(bool on);
  void set_material(std::shared_ptr<Material> material);
  void set_own_material(std::shared_ptr<Material> material);
  void set_sampling(Sampling sampling);
  void set_steps_when_seen(bool on);
  void set_frame_order(int number);
  void set_fixed_order(int number);
  void set_pause(Pause pause);

  friend class Control;
  friend class Input;
  friend class Painter;
  friend class StepList;
  friend class Tree;
  enum Step : uint8_t { FRAME, FIXED, EARLY, UNHANDLED, STEP_KINDS };

  struct Extras {
    Dict marks;
    std::vector<std::string> groups;
    Transform transform;
    bool free_transform = false;
    std::shared_ptr<Material> own_material;
  };
  Extras& extras();

  void insert(std::unique_ptr<Element> child, int index);
  void enter_tree(Tree& tree);
  void become_ready();
  void leave_tree();
  void detach();
  void end_lives();
  void put_child(Element& child, int index);
  void drop_child(Element& child);
  void renumber(size_t from, size_t to);
  void children_altered();
  void update_seen(std::vector<Weak<Element>>& changed);
  void listen(Step step, bool on);
  Element* next_below(Element* last) const;
  bool comes_before(const Element& other) const;
  Vec2 into(Vec2 parent_point) const;  // the parent's coordinates → own
  // Neither turned nor scaled.
  bool only_moved() const {
    return rotation_ == 0 && scale_ == Vec2{1, 1} && !(extras_ && extras_->free_transform);
  }
  // Has the processor load what drawing reads.
  void fetch_ahead() const {
    constexpr size_t LINE = 64;
    const char* from = reinterpret_cast<const char*>(&parent_);
    const char* end = reinterpret_cast<const char*>(&name_) + 2 * LINE;
    for (; from < end; from += LINE) __builtin_prefetch(from);
  }

  static inline uint32_t alive_ = 0;
  Element* parent_ = nullptr;
  Tree* tree_ = nullptr;
  std::vector<Element*> children_;
  int index_ = 0;
  int controls_ = 0;  // controls in this subtree, so that hit tests skip all others
  uint32_t kinds_ = 0;

  bool visible_ = true, seen_ = false, ready_ = false, freed_ = false, leaving_ = false;
  bool taken_ = false, free_wanted_ = false, part_ = false, reachable_ = true;
  bool behind_parent_ = false, depth_sorted_ = false, clips_ = false, has_sampling_ = false;
  bool wants_drawing_ = true, arrange_self_ = true, arrange_below_ = true;
  bool stepping_[STEP_KINDS] = {}, when_seen_ = false;
  Pause pause_ = Pause::INHERIT;
  int draw_order_ = 0;
  int step_order_[2] = {0, 0};
  Sampling sampling_;

  Vec2 position_, scale_{1, 1}, pivot_;
  double rotation_ = 0;
  Color tint_, own_tint_;
  std::shared_ptr<Material> material_;
  std::unique_ptr<Canvas> record_;
  std::unique_ptr<Extras> extras_;
  std::string name_;
};

}  // namespace kelbrin
