// Elements: their place in the tree, coming and going.
#include "engine/element.h"

#include <algorithm>
#include <cassert>

#include "draw/canvas.h"
#include "engine/control.h"
#include "engine/layer.h"
#include "engine/tree.h"
#include "engine/waits.h"

namespace kelbrin {

Element::Element() {
  ++alive_;
}

Element::~Element() {
  --alive_;
  for (Element* child : children_) delete child;
}

std::string Element::name() const {
  if (!name_.empty()) return name_;
  return std::string(kind()) + "#" + std::to_string(serial());
}

void Element::set_name(std::string_view name) {
  assert(name.find('#') == name.npos);
  name_ = name;
}

bool Element::is_inside(const Element& ancestor) const {
  const Element* e = parent_;
  while (e && e != &ancestor) e = e->parent_;
  return e != nullptr;
}

// ── Coming and going ────────────────────────────────────────────────────────────────────────────

void Element::insert(std::unique_ptr<Element> child, int index) {
  assert(child && !child->parent_);
  Element& added = *child.release();
  put_child(added, index);
  if (tree_ && !leaving_) {
    added.enter_tree(*tree_);
    if (added.tree_) added.become_ready();
  }
  children_changed();
}

void Element::put_child(Element& child, int index) {
  assert(!child.freed_);
  const int count = static_cast<int>(children_.size());
  if (index < 0) index += count + 1;
  index = std::clamp(index, 0, count);
  children_.insert(children_.begin() + index, &child);
  child.parent_ = this;
  renumber(index, children_.size());
  for (Element* e = this; child.controls_ && e; e = e->parent_) e->controls_ += child.controls_;
  children_altered();
}

void Element::drop_child(Element& child) {
  children_.erase(children_.begin() + child.index_);
  renumber(child.index_, children_.size());
  for (Element* e = this; child.controls_ && e; e = e->parent_) e->controls_ -= child.controls_;
  child.parent_ = nullptr;
  child.index_ = 0;
  children_altered();
}

void Element::renumber(size_t from, size_t to) {
  for (size_t i = from; i < to; ++i) children_[i]->index_ = static_cast<int>(i);
}

void Element::children_altered() {
  if (is(Kind::CONTROL)) {
    static_cast<Control*>(this)->content_changed();
  } else {
    ask_arranging();
  }
}

void Element::enter_tree(Tree& tree) {
  if (freed_ || taken_) return;  // just being removed from its parent
  tree_ = &tree;
  ++tree.counts_.elements;
  for (int step = 0; step < STEP_KINDS; ++step) {
    if (stepping_[step]) tree.steps_[step].add(*this);
  }
  if (extras_) {
    for (const std::string& group : extras_->groups) tree.groups_[group].push_back(this);
  }
  seen_ = visible_ && (!parent_ || parent_->seen_);
  if (is(Kind::LAYER)) tree.enter_layer(static_cast<Layer&>(*this));
  if (seen_ && wants_drawing_) tree.to_record_.emplace_back(this);

  // Each call may take this element, or any other, out of the tree again.
  on_enter();
  if (tree_ != &tree) return;
  if (seen_) visibility_changed();
  if (tree_ != &tree) return;
  tree.element_added(*this);
  for (size_t i = 0; tree_ == &tree && i < children_.size();) {
    Element* child = children_[i];
    if (!child->tree_) child->enter_tree(tree);
    // When the list has changed, look again for children that have not entered yet.
    i = i < children_.size() && children_[i] == child ? i + 1 : 0;
  }
}

void Element::become_ready() {
  Tree* tree = tree_;
  for (size_t i = 0; tree_ && tree_ == tree && i < children_.size();) {
    Element* child = children_[i];
    child->become_ready();
    i = i < children_.size() && children_[i] == child ? i + 1 : 0;
  }
  if (ready_ || !tree_ || tree_ != tree) return;
  ready_ = true;
  on_ready();
}

void Element::leave_tree() {
  if (leaving_ || !tree_) return;
  leaving_ = true;
  // Nothing enters under an element that leaves, but each call may put the children into another
  // order.
  for (bool again = true; again;) {
    again = false;
    for (size_t i = children_.size(); i-- > 0;) {
      if (i >= children_.size() || !children_[i]->tree_ || children_[i]->leaving_) continue;
      children_[i]->leave_tree();
      again = true;
    }
  }
  on_leave();

  Tree& tree = *tree_;
  for (int step = 0; step < STEP_KINDS; ++step) {
    if (stepping_[step]) tree.steps_[step].remove(*this);
  }
  if (extras_) {
    for (const std::string& group : extras_->groups) std::erase(tree.groups_[group], this);
  }
  if (is(Kind::LAYER)) std::erase(tree.layers_, static_cast<Layer*>(this));
  if (tree.input_.focus() == this) tree.input_.set_focus(nullptr);
  drop_tasks();
  const bool was_seen = std::exchange(seen_, false);
  tree_ = nullptr;
  --tree.counts_.elements;
  leaving_ = false;
  if (was_seen) visibility_changed();
  left();
  if (free_wanted_ && !taken_) {
    free_wanted_ = false;
    free();
  }
}

void Element::detach() {
  leave_tree();
  if (Element* parent = parent_) {
    parent->drop_child(*this);
    parent->children_changed();
  }
}

std::unique_ptr<Element> Element::take_out() {
  if (!parent_ || freed_ || leaving_ || taken_ || part_) return nullptr;
  taken_ = true;
  detach();
  taken_ = false;
  std::unique_ptr<Element> self(this);
  if (!free_wanted_ && !freed_) return self;
  // Somebody freed it, or an ancestor, while it was leaving.
  end_lives();
  bury(std::move(self));
  return nullptr;
}

void Element::free() {
  if (freed_ || part_) return;
  if (leaving_ || taken_) {
    free_wanted_ = true;
    return;
  }
  freed_ = true;
  const bool owned = parent_ != nullptr;
  if (owned) detach();
  end_lives();
  if (owned) bury(std::unique_ptr<Element>(this));
}

void Element::end_lives() {
  freed_ = true;
  end_life();
  for (Element* child : children_) child->end_lives();
}

void Element::clear() {
  // Others may come and go meanwhile.
  for (size_t i = children_.size(); i-- > 0;) {
    if (i < children_.size()) children_[i]->free();
  }
}

void Element::bury(std::unique_ptr<Element> element) {
  if (Tree::running()) Tree::current().buried_.push_back(std::move(element));
}

void Element::move_to(int index) {
  if (!parent_) return;
  auto& siblings = parent_->children_;
  const int count = static_cast<int>(siblings.size());
  if (index < 0) index += count;
  index = std::clamp(index, 0, count - 1);
  if (index == index_) return;
  const int from = index_;
  siblings.erase(siblings.begin() + from);
  siblings.insert(siblings.begin() + index, this);
  parent_->renumber(std::min(from, index), std::max(from, index) + 1);
  if (tree_) tree_->order_changed();
  parent_->children_altered();
  parent_->children_changed();
}

void Element::move_behind(const Element& sibling) {
  if (sibling.parent_ != parent_ || &sibling == this) return;
  move_to(sibling.index_ > index_ ? sibling.index_ : sibling.index_ + 1);
}

void Element::move_under(Element& parent, bool keep_place) {
  if (&parent == parent_ || &parent == this || parent.is_inside(*this) || freed_ || part_) return;
  if (!parent_ || parent.tree_ != tree_ || parent.leaving_ || leaving_) {
    // Into or out of the tree: that is an ordinary coming or going.
    if (auto self = take_out()) parent.insert(std::move(self), -1);
    return;
  }
  const Vec2 place = canvas_position();
  Element* old = parent_;
  old->drop_child(*this);
  parent.put_child(*this, -1);
  if (keep_place) canvas_position(place);
  if (tree_) {
    tree_->order_changed();
    std::vector<Weak<Element>> changed;
    update_seen(changed);
    for (auto& element : changed) {
      if (element) element->visibility_changed();
    }
  }
  old->children_changed();
  parent.children_changed();
}

// ── Finding others ──────────────────────────────────────────────────────────────────────────────

Element* Element::child(std::string_view name) const {
  for (Element* child : children_) {
    if (child->name_ == name) return child;
  }
  return nullptr;
}

Element* Element::at(std::string_view path) const {
  const Element* place = this;
  if (path.starts_with('/')) {
    while (place->parent_) place = place->parent_;
    path.remove_prefix(1);
    const size_t end = std::min(path.find('/'), path.size());
    if (place->name_ != path.substr(0, end)) return nullptr;
    path.remove_prefix(std::min(end + 1, path.size()));
  }
  while (place && !path.empty()) {
    const size_t end = std::min(path.find('/'), path.size());
    const std::string_view step = path.substr(0, end);
    place = step == ".." ? place->parent_ : place->child(step);
    path.remove_prefix(std::min(end + 1, path.size()));
  }
  return const_cast<Element*>(place);
}

Element* Element::find(std::string_view name) const {
  for (Element* e = next_below(nullptr); e; e = next_below(e)) {
    if (e->name_ == name) return e;
  }
  return nullptr;
}

Element* Element::next_below(Element* last) const {
  const Element* from = last ? last : this;
  if (!from->children_.empty()) return from->children_.front();
  for (; from != this; from = from->parent_) {
    const auto& siblings = from->parent_->children_;
    const size_t next = from->index_ + 1;
    if (next < siblings.size()) return siblings[next];
  }
  return nullptr;
}

bool Element::comes_before(const Element& other) const {
  const auto depth_of = [](const Element* e) {
    int depth = 0;
    while ((e = e->parent_)) ++depth;
    return depth;
  };
  const int depth = depth_of(this), other_depth = depth_of(&other);
  const Element *a = this, *b = &other;
  for (int i = depth; i > other_depth; --i) a = a->parent_;
  for (int i = other_depth; i > depth; --i) b = b->parent_;
  if (a == b) return depth < other_depth;
  while (a->parent_ != b->parent_) a = a->parent_, b = b->parent_;
  return a->index_ < b->index_;
}

// ── Marks and groups ────────────────────────────────────────────────────────────────────────────

Element::Extras& Element::extras() {
  if (!extras_) extras_ = std::make_unique<Extras>();
  return *extras_;
}

const Value& Element::mark(std::string_view key) const {
  return extras_ ? std::as_const(extras_->marks)[key] : NOTHING;
}

void Element::set_mark(std::string_view key, Value value) {
  if (!value.is_nothing()) {
    extras().marks.set(key, std::move(value));
  } else if (extras_) {
    extras_->marks.remove(key);
  }
}

void Element::set_join(std::string_view group) {
  if (is_in(group)) return;
  extras().groups.emplace_back(group);
  if (tree_) tree_->groups_[std::string(group)].push_back(this);
}

bool Element::is_in(std::string_view group) const {
  return extras_ && std::ranges::find(extras_->groups, group) != extras_->groups.end();
}

// ── Visibility ──────────────────────────────────────────────────────────────────────────────────

void Element::set_visible(bool on) {
  if (visible_ == on) return;
  visible_ = on;
  if (parent_) parent_->children_altered();
  std::vector<Weak<Element>> changed;
  Tree* tree = tree_;
  if (tree) update_seen(changed);
  if (changed.empty() || changed.front().get() != this) visibility_changed();
  for (auto& element : changed) {
    if (element) element->visibility_changed();
  }
  if (tree && !on) tree->input_.drop_hidden_focus();
}

// Brings `seen_` up to date here and below, first all of it and then the signals, since their
// receivers may change the tree. Notes whoever has receivers.
void Element::update_seen(std::vector<Weak<Element>>& changed) {
  const bool seen = tree_ && visible_ && (!parent_ || parent_->seen_);
  if (seen == seen_) return;
  seen_ = seen;
  if (seen && wants_drawing_) tree_->to_record_.emplace_back(this);
  if (seen && is(Kind::LAYER)) tree_->show_layer(static_cast<Layer&>(*this));
  if (visibility_changed.receivers()) changed.emplace_back(this);
  for (Element* child : children_) child->update_seen(changed);
}

// ── Place ───────────────────────────────────────────────────────────────────────────────────────

void Element::set_position(Vec2 position) {
  if (is(Kind::CONTROL)) static_cast<Control*>(this)->shift_offsets(position - position_);
  position_ = position;
  if (extras_) extras_->free_transform = false;
}

void Element::set_rotation(double angle) {
  rotation_ = angle;
}

void Element::set_scale(Vec2 scale) {
  scale_ = scale;
}

void Element::set_pivot(Vec2 pivot) {
  pivot_ = pivot;
}

void Element::set_transform(const Transform& transform) {
  position_ = transform.origin;
  extras().transform = transform;
  extras_->free_transform = true;
}

Transform Element::local_transform() const {
  if (extras_ && extras_->free_transform) return extras_->transform;
  if (rotation_ == 0) {
    if (scale_ == Vec2{1, 1}) return Transform::move(position_);
    return {{scale_.x, 0}, {0, scale_.y}, position_ + pivot_ - pivot_ * scale_};
  }
  Transform turned = Transform::rotate(rotation_) * Transform::scale(scale_);
  turned.origin = position_ + pivot_ - turned.direction(pivot_);
  return turned;
}

Vec2 Element::into(Vec2 point) const {
  if (only_moved()) return point - position_;
  return local_transform().inverse() * point;
}

Transform Element::canvas_transform() const {
  Transform result;
  for (const Element* e = this; e && !e->is(Kind::LAYER); e = e->parent_) {
    result = e->local_transform() * result;
  }
  return result;
}

Transform Element::view_transform() const {
  const Element* layer = this;
  while (layer && !layer->is(Kind::LAYER)) layer = layer->parent_;
  if (layer) return layer->local_transform() * canvas_transform();
  return tree_ ? tree_->camera_transform() * canvas_transform() : canvas_transform();
}

Transform Element::transform_to(const Element& other) const {
  return other.view_transform().inverse() * view_transform();
}

void Element::set_canvas_position(Vec2 point) {
  position(parent_ ? parent_->canvas_transform().inverse() * point : point);
}

// ── Drawing ─────────────────────────────────────────────────────────────────────────────────────

void Element::redraw() {
  if (wants_drawing_) return;
  wants_drawing_ = true;
  if (seen_) tree_->to_record_.emplace_back(this);
}

void Element::set_tint(const Color& tint) {
  tint_ = tint;
}

void Element::set_opacity(float opacity) {
  tint_.a = opacity;
}

void Element::set_own_tint(const Color& tint) {
  own_tint_ = tint;
}

void Element::set_draw_order(int number) {
  draw_order_ = number;
}

void Element::set_behind_parent(bool on) {
  behind_parent_ = on;
}

void Element::set_depth_sorted(bool on) {
  depth_sorted_ = on;
}

void Element::set_clips(bool on) {
  clips_ = on;
}

void Element::set_material(std::shared_ptr<Material> material) {
  material_ = std::move(material);
}

const std::shared_ptr<Material>& Element::own_material() const {
  static const std::shared_ptr<Material> NONE;
  return extras_ ? extras_->own_material : NONE;
}

void Element::set_own_material(std::shared_ptr<Material> material) {
  if (material || extras_) extras().own_material = std::move(material);
}

void Element::set_sampling(Sampling sampling) {
  sampling_ = sampling;
  has_sampling_ = true;
  for (Element* e = this; e; e = next_below(e == this ? nullptr : e)) e->redraw();
}

// ── Steps and late calls ────────────────────────────────────────────────────────────────────────

void Element::listen(Step step, bool on) {
  if (stepping_[step] == on) return;
  stepping_[step] = on;
  if (!tree_) return;
  if (on) {
    tree_->steps_[step].add(*this);
  } else {
    tree_->steps_[step].remove(*this);
  }
}

void Element::set_steps_when_seen(bool on) {
  when_seen_ = on;
}

void Element::set_frame_order(int number) {
  step_order_[FRAME] = number;
  if (tree_) tree_->order_changed();
}

void Element::set_fixed_order(int number) {
  step_order_[FIXED] = number;
  if (tree_) tree_->order_changed();
}

void Element::set_pause(Pause pause) {
  pause_ = pause;
}

bool Element::is_paused() const {
  if (!tree_ || !tree_->paused()) return false;
  for (const Element* e = this; e; e = e->parent_) {
    if (e->pause_ != Pause::INHERIT) return e->pause_ == Pause::STOPS;
  }
  return true;
}

void Element::later(std::function<void()> call) {
  Tree::current().later(*this, std::move(call));
}

namespace {
Task<void> call_after(double time, std::function<void()> call, bool repeat) {
  do {
    co_await seconds(time);
    call();
  } while (repeat);
}
}  // namespace

void Element::after(double seconds, std::function<void()> call) {
  start(call_after(seconds, std::move(call), false));
}

void Element::every(double seconds, std::function<void()> call) {
  start(call_after(seconds, std::move(call), true));
}

void Element::ask_arranging() {
  arrange_self_ = true;
  for (Element* e = this; e && !e->arrange_below_; e = e->parent_) e->arrange_below_ = true;
}

void Element::arrange_children() {
  const Vec2 view = tree_ ? tree_->view_size() : Vec2{};
  for (Element* child : children_) {
    if (child->is(Kind::CONTROL)) static_cast<Control*>(child)->anchor_in(view);
  }
}

}  // namespace kelbrin
