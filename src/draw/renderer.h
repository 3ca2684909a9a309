// Draws records into the window or into off-screen pictures. Everything of a frame flows into one
// vertex buffer; a new draw call starts only where texture or material change.
//
//   renderer.begin(nullptr, size, background);
//   renderer.draw(canvas, to_screen, {.tint = tint});
//   renderer.begin_sorted(); renderer.sort_key(y); renderer.draw(…); … renderer.end_sorted();
//   renderer.end();
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "draw/canvas.h"
#include "draw/render_target.h"

namespace kelbrin {

struct DrawKey;
struct TintBits;

// What an element adds to its record when it is replayed.
struct DrawState {
  Color tint;                          // may exceed 1; limited only in the picture
  const Material* material = nullptr;  // for commands without one of their own
  bool clipped = false;
  Rect clip;  // in px of the target
};

class Renderer {
 public:
  // Of the target last drawn.
  struct Counts {
    uint32_t draw_calls = 0, vertices = 0, records = 0, hidden = 0;
    size_t bytes = 0;  // sent to the graphics card, without new textures and meshes
  };
  // How much a draw call paints: 1 is all of the target once.
  struct Painted {
    std::string by;  // its shader and its picture
    double screens = 0;
  };

  // There is one, made with the graphics context.
  Renderer();
  ~Renderer();

  // Everything between begin and end goes to one target: the window (null) or an off-screen
  // picture. Sizes are px of the target. Targets may not be nested.
  void begin(const RenderTarget* target, int width, int height,
             const Color& background = {0, 0, 0, 0});
  void end();
  // The same, unless the target shows this very picture already: false, and nothing is drawn.
  bool end_if_changed();
  // What the target shows is lost.
  void forget_shown() { shown_ = 0; }
  // How the field lies in the target: shaders ask for the point of it that they paint. Without a
  // call it lies there px for px.
  void place_field(const Transform& to_target) { field_ = to_target; }

  // Textures, materials and meshes of the record must live until `end`.
  void draw(const Canvas& canvas, const Transform& to_screen, const DrawState& state = {});
  // The short way for one picture: `rect` in the element's units, `region` in logical px of the
  // texture.
  void draw(const TextureRef& texture, const Rect& rect, const Rect& region,
            const Transform& to_screen, const DrawState& state = {}, const Sampling& sampling = {});

  // Between the two, what follows a key up to the next one is one unit; units are drawn by
  // ascending key, equal ones in the order of adding. A sorted container inside a sorted one just
  // adds units of its own; inside a unit it sorts for itself.
  void begin_sorted();
  void sort_key(double y);
  void end_sorted();

  // What the target last drawn shows, from the top. Valid until the window is presented.
  Pixels read(int x, int y, int width, int height) const;

  const Counts& counts() const { return counts_; }
  // The calls of the target last drawn. For measuring: it walks over every triangle.
  std::vector<Painted> painted() const;
  // Seconds that the graphics card works on a frame of the window, see `CardClock`.
  double card_time() const;

 private:
  struct Stream;
  struct Card;

  void join();
  void submit();
  uint64_t digest() const;
  bool visible(const Rect& bounds, const Transform& to_screen, const DrawState& state) const;
  void draw_text(const Canvas& canvas, const Canvas::Text& text, const Transform& to_screen,
                 DrawKey key, const TintBits& tint);

  Counts counts_;
  const RenderTarget* target_ = nullptr;
  int width_ = 0, height_ = 0;
  Transform field_;
  std::unique_ptr<Stream> stream_;  // what is to be drawn
  std::unique_ptr<Card> card_;      // the graphics card's side
  Color background_;
  uint64_t shown_ = 0;  // digest of what the last target shows; 0: it has to be drawn
};

}  // namespace kelbrin
