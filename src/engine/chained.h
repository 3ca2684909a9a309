// Settings that chain. Every setter of an element answers the element; through these two templates
// it answers it as what it really is, so that a screen reads like its description:
//
//   auto* title = box->add<Label>("Troops"_t)->look("SectionTitle")->align(TextAlign::CENTRE);
//
// A new kind of control derives from Chained<Kind, Base>.
#pragma once

#include "engine/control.h"

namespace kelbrin {

// Passes each setter on to the base class and answers with the receiver as its concrete type, so
// that a chain can go on with setters only the derived class has. ChainedElement covers the
// settings of elements and Chained lays those of controls on top, with both using the one cast in
// self(). A setter declared here hides the base's functions of the same name, which is why the
// using declarations bring the getters back. No state is kept here: what a setter changes lives in
// Base.
template <class Self, class Base = Element>
class ChainedElement : public Base {
 public:
  using Base::Base;
  using Base::behind_parent, Base::clips, Base::depth_sorted, Base::draw_order, Base::fixed_steps,
      Base::frame_steps, Base::mark, Base::material, Base::name, Base::opacity, Base::own_material,
      Base::own_tint, Base::pivot, Base::position, Base::rotation, Base::sampling, Base::scale,
      Base::tint, Base::visible;

  // The comma runs the base setter first and then yields self(); what the base setter returns is
  // dropped.
  Self* name(std::string_view name) { return Base::name(name), self(); }
  Self* mark(std::string_view key, Value value) {
    return Base::mark(key, std::move(value)), self();
  }
  Self* join(std::string_view group) { return Base::join(group), self(); }
  Self* visible(bool on) { return Base::visible(on), self(); }
  Self* position(Vec2 position) { return Base::position(position), self(); }
  Self* rotation(double angle) { return Base::rotation(angle), self(); }
  Self* scale(Vec2 scale) { return Base::scale(scale), self(); }
  // Each parameter type needs its own forwarder: an overload reached only through the using
  // declaration would answer with the base's return type and so lose Self.
  Self* scale(double scale) { return Base::scale(scale), self(); }
  Self* pivot(Vec2 pivot) { return Base::pivot(pivot), self(); }
  Self* transform(const Transform& transform) { return Base::transform(transform), self(); }
  Self* tint(const Color& tint) { return Base::tint(tint), self(); }
  Self* own_tint(const Color& tint) { return Base::own_tint(tint), self(); }
  Self* opacity(float opacity) { return Base::opacity(opacity), self(); }
  Self* draw_order(int number) { return Base::draw_order(number), self(); }
  Self* behind_parent(bool on) { return Base::behind_parent(on), self(); }
  Self* depth_sorted(bool on) { return Base::depth_sorted(on), self(); }
  Self* clips(bool on) { return Base::clips(on), self(); }
  Self* material(std::shared_ptr<Material> material) {
    return Base::material(std::move(material)), self();
  }
  Self* own_material(std::shared_ptr<Material> material) {
    return Base::own_material(std::move(material)), self();
  }
  Self* sampling(Sampling sampling) { return Base::sampling(sampling), self(); }
  Self* frame_steps(bool on) { return Base::frame_steps(on), self(); }
  Self* fixed_steps(bool on) { return Base::fixed_steps(on), self(); }
  Self* pause(Pause pause) { return Base::pause(pause), self(); }

 protected:
  // The cast is not checked. It holds only if Self derives from this very instantiation, as in a
  // class Kind that derives from Chained<Kind>; with another class named there the pointer would
  // have the wrong type.
  Self* self() { return static_cast<Self*>(this); }
};

// Self is handed down to ChainedElement too, so both sets of setters mix in any order: position()
// answers Self*, on which anchors() can follow.
template <class Self, class Base = Control>
class Chained : public ChainedElement<Self, Base> {
 public:
  using ChainedElement<Self, Base>::ChainedElement;
  using Base::anchors, Base::fit_x, Base::fit_y, Base::look, Base::offsets, Base::pointer,
      Base::pointer_shape, Base::tooltip;

  // The this-> is needed: self() sits in a base that depends on the template parameters, where an
  // unqualified name is not looked up.
  Self* anchors(const Edges& anchors) { return Base::anchors(anchors), this->self(); }
  Self* offsets(const Edges& offsets) { return Base::offsets(offsets), this->self(); }
  Self* fill(const Edges& insets = {}) { return Base::fill(insets), this->self(); }
  Self* pin(Vec2 point, Vec2 size = {}, Vec2 shift = {}) {
    return Base::pin(point, size, shift), this->self();
  }
  Self* place(const Rect& rect) { return Base::place(rect), this->self(); }
  Self* growth(Vec2 share) { return Base::growth(share), this->self(); }
  Self* least(Vec2 size) { return Base::least(size), this->self(); }
  Self* fit_x(Fit fit) { return Base::fit_x(fit), this->self(); }
  Self* fit_y(Fit fit) { return Base::fit_y(fit), this->self(); }
  Self* fit(Fit both) { return Base::fit(both), this->self(); }
  // The default of 1 gives neighbours equal claims. Beside it, expand_x(2) claims twice as much of
  // the room left over.
  Self* expand_x(double share = 1) { return Base::expand_x(share), this->self(); }
  Self* expand_y(double share = 1) { return Base::expand_y(share), this->self(); }
  Self* laid_out(bool on) { return Base::laid_out(on), this->self(); }
  Self* look(std::string_view name) { return Base::look(name), this->self(); }
  Self* own(ItemName item, LookItems::Item value) {
    return Base::own(item, std::move(value)), this->self();
  }
  Self* font_size(int size) { return Base::font_size(size), this->self(); }
  Self* font(const Font& font) { return Base::font(font), this->self(); }
  Self* pointer(Pointer filter) { return Base::pointer(filter), this->self(); }
  Self* pointer_shape(PointerShape shape) { return Base::pointer_shape(shape), this->self(); }
  Self* tooltip(Text text) { return Base::tooltip(std::move(text)), this->self(); }
};

}  // namespace kelbrin
