// The walk over the tree that makes the picture.
#include "engine/painter.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/control.h"
#include "engine/layer.h"
#include "engine/sprite.h"
#include "engine/tree.h"

namespace kelbrin {

void Painter::paint(Tree& tree, Renderer& renderer) {
  renderer_ = &renderer;
  const Transform view = Transform::scale({tree.pixels(), tree.pixels()}),
                  field = view * tree.camera_transform();
  renderer.place_field(field);
  const Ground ground = find_ground(tree);
  ground_ = ground.element;
  const std::vector<Layer*>& layers = tree.layers();
  if (ground.layer < 0) canvas(tree.root(), {.transform = field});
  for (size_t i = size_t(std::max(ground.layer, 0)); i < layers.size(); ++i) {
    if (layers[i]->seen()) canvas(*layers[i], {.transform = view});
  }
}

Painter::Ground Painter::find_ground(Tree& tree) {
  constexpr double TOLERANCE = 0.2;  // view units; less than half a pixel
  const Rect view = Rect{0, 0, tree.view_size().x, tree.view_size().y}.grown(-TOLERANCE);
  const std::vector<Layer*>& layers = tree.layers();
  Ground found;
  for (const Element* element : tree.group(OPAQUE)) {
    if (!element->is(Kind::CONTROL) || !element->seen()) continue;
    float opacity = element->own_tint_.a;
    int layer = -1;
    for (const Element* e = element; e && layer < 0; e = e->parent_) {
      opacity *= e->tint_.a;
      if (e->is(Kind::LAYER)) layer = int(std::ranges::find(layers, e) - layers.begin());
    }
    if (opacity >= 1 && layer >= found.layer &&
        static_cast<const Control*>(element)->shown_rect().encloses(view)) {
      found = {element, layer};
    }
  }
  return found;
}

Pixels Painter::picture(Element& field, const Rect& part, double scale, const Filter& shown,
                        Renderer& renderer) {
  const RenderTarget target(int(std::ceil(part.w * scale)), int(std::ceil(part.h * scale)));
  const Transform to_target = Transform::scale({scale, scale}) * Transform::move(-part.position());
  renderer_ = &renderer;
  filter_ = &shown;
  renderer.begin(&target, target.width(), target.height());
  renderer.place_field(to_target * field.canvas_transform().inverse());
  canvas(field, {.transform = to_target * field.local_transform().inverse()});
  renderer.end();
  filter_ = nullptr;
  return target.read();
}

void Painter::canvas(Element& root, const Place& place) {
  held_back_.clear();
  if (root.is(Kind::LAYER)) {
    Place inner = place;
    inner.transform = place.transform * root.local_transform();
    inner.state.tint = place.state.tint * root.tint();
    for (Element* child : root.children_) walk(*child, inner);
  } else {
    walk(root, place);
  }
  // Drawing one may hold back others inside it, with higher numbers.
  while (!held_back_.empty()) {
    const auto next = std::ranges::min_element(
        held_back_, {}, [](const HeldBack& waiting) { return waiting.place.order; });
    const HeldBack item = *next;
    held_back_.erase(next);
    draw(*item.element, item.place);
  }
}

void Painter::Place::enter(const Place& outer, const Element& element) {
  if (element.only_moved()) {
    transform = {outer.transform.x, outer.transform.y, outer.transform * element.position_};
  } else {
    transform = outer.transform * element.local_transform();
  }
  state.tint = outer.state.tint * element.tint_;
  state.material = element.material_ ? element.material_.get() : outer.state.material;
  sampling = element.has_sampling_ ? element.sampling_ : outer.sampling;
}

void Painter::walk(Element& element, const Place& outer) {
  if (!element.visible_ || element.is(Kind::LAYER) || !passes(element)) return;
  Place place = outer;
  place.enter(outer, element);
  if (element.draw_order_ != 0) {
    place.order += element.draw_order_;
    held_back_.push_back({&element, place});
  } else {
    draw(element, place);
  }
}

void Painter::draw(Element& element, const Place& place) {
  if (place.state.tint.a == 0) return;
  if (element.children_.empty() && !element.clips_) return replay(element, place);

  Place inner = place;
  if (element.clips_ && element.is(Kind::CONTROL)) {
    const Rect own = place.transform.bounds(static_cast<const Control&>(element).own_rect());
    DrawState& state = inner.state;
    state.clip = state.clipped ? state.clip.clipped(own) : own;
    state.clipped = true;
    if (state.clip.empty()) return;
  }
  for (Element* child : element.children_) {
    if (child->behind_parent_) walk(*child, inner);
  }
  replay(element, inner);
  if (element.depth_sorted_) {
    renderer_->begin_sorted();
    sorted(element, inner, {});
    renderer_->end_sorted();
    return;
  }
  for (Element* child : element.children_) {
    if (!child->behind_parent_) walk(*child, inner);
  }
}

void Painter::replay(Element& element, const Place& place) {
  if (ground_) [[unlikely]] {
    if (&element != ground_) return;
    ground_ = nullptr;
  }
  const bool recorded = element.record_ && !element.record_->empty();
  if (!recorded && !element.is(Kind::SPRITE)) return;
  const Material* own_material = element.extras_ ? element.extras_->own_material.get() : nullptr;
  std::optional<DrawState> own;  // few elements need one
  if (own_material || element.own_tint_ != Color{}) {
    own = place.state;
    own->tint = own->tint * element.own_tint_;
    if (own_material) own->material = own_material;
  }
  const DrawState& state = own ? *own : place.state;
  if (element.is(Kind::SPRITE)) {
    static_cast<Sprite&>(element).draw(*renderer_, place.transform, state, place.sampling);
  }
  if (!recorded) return;
  // After a zoom, a growing panel or a change of the window the next frame has sharp edges again.
  if (!filter_ && element.record_->outgrown(place.transform)) element.redraw();
  renderer_->draw(*element.record_, place.transform, state);
}

// Every child is one unit in the order of its y. A sorted container inside dissolves: its children
// become units of the same order, by their places in the outermost one.
void Painter::sorted(Element& container, const Place& place, const Transform& to_sorter) {
  constexpr size_t AHEAD = 4;
  const std::vector<Element*>& children = container.children_;
  Place inner = place;
  for (size_t i = 0; i < children.size(); ++i) {
    // Fields have thousands of children, far apart in memory.
    if (i + AHEAD < children.size()) children[i + AHEAD]->fetch_ahead();
    Element* child = children[i];
    if (!child->visible_ || child->behind_parent_ || !passes(*child)) continue;
    renderer_->sort_key((to_sorter * child->position_).y);
    const bool leaf = child->children_.empty() && !child->clips_;
    if (child->draw_order_ != 0 || !(leaf || child->depth_sorted_)) {
      walk(*child, place);
      continue;
    }
    inner.enter(place, *child);
    for (Element* below : child->children_) {
      if (below->behind_parent_) walk(*below, inner);
    }
    replay(*child, inner);
    if (!leaf) sorted(*child, inner, to_sorter * child->local_transform());
  }
}

}  // namespace kelbrin
