// Draws the tree: walks it in drawing order and hands every element's record to the renderer.
//
// Nothing is painted that a full screen hides: drawing begins at the topmost control that fills the
// view and lets nothing through.
//
// Overlay layers lie above the scene. Within a canvas the draw number decides, then the tree: an
// element, then its children. Depth-sorted containers draw their children by y.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "draw/renderer.h"
#include "engine/element.h"

namespace kelbrin {

class Material;

class Painter {
 public:
  // Controls that join this group paint every pixel of their rectangle, as long as they are not
  // faded.
  static constexpr std::string_view OPAQUE = "opaque";

  // The whole view, into the target that the renderer has begun.
  void paint(Tree& tree, Renderer& renderer);

  // Is an element drawn, with all that lies in it?
  using Filter = std::function<bool(const Element&)>;
  // A picture of a part of a field, in the field's own px, as far as the filter lets it through.
  // Not while the renderer draws something else.
  Pixels picture(Element& field, const Rect& part, double scale, const Filter& shown,
                 Renderer& renderer);

 private:
  // How an element's surroundings reach it.
  struct Place {
    Transform transform;  // own coordinates → pixels of the target
    DrawState state;
    Sampling sampling;
    int order = 0;
    // Becomes the place of an element that lies in another one; clip and order are those of `outer`
    // already.
    void enter(const Place& outer, const Element& element);
  };
  struct HeldBack {
    Element* element;
    Place place;
  };
  // The topmost opaque control that fills the view.
  struct Ground {
    const Element* element = nullptr;
    int layer = -1;  // its place among the tree's layers; -1: it lies in the scene
  };
  static Ground find_ground(Tree& tree);
  void canvas(Element& root, const Place& place);
  void walk(Element& element, const Place& outer);
  void draw(Element& element, const Place& place);
  void replay(Element& element, const Place& place);
  void sorted(Element& container, const Place& place, const Transform& to_sorter);

  bool passes(const Element& element) const { return !filter_ || (*filter_)(element); }

  Renderer* renderer_ = nullptr;
  const Filter* filter_ = nullptr;   // only for pictures
  const Element* ground_ = nullptr;  // what comes before it is not drawn; null from then on
  // Elements with draw numbers wait here until the rest of their canvas is drawn.
  std::vector<HeldBack> held_back_;
};

}  // namespace kelbrin
