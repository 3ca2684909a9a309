// Coloured, optionally textured triangles collected from many small drawing operations and handed
// over in one piece. Its strokes, arcs and discs carry their own smoothing: a ramp of vertex
// opacity along every outer edge. All smooth lines of the program are made here.
#pragma once

#include <span>

#include "draw/mesh.h"
#include "draw/texture.h"

namespace kelbrin {

class Canvas;

class IsoV2CanvasBatch {
 public:
  static constexpr double FEATHER = 1.25;  // width of the ramp in px
  // A join reaches at most 1 / this times as far as the straight line.
  static constexpr double MITER_MIN = 0.5;
  static constexpr int DISC_MIN_SIDES = 12;

  // `pixel` is the size of a screen pixel in canvas units: the ramp keeps its width on zoomed maps.
  explicit IsoV2CanvasBatch(double pixel = 1) : pixel_(pixel) {}
  void set_pixel(double pixel) { pixel_ = pixel; }

  // Simple outlines of any winding. One that cannot be triangulated adds nothing.
  void polygon(std::span<const Vec2> points, const Color& color);
  void shaded(std::span<const Vec2> points, std::span<const Color> colors,
              std::span<const Vec2> uvs = {});
  void line(Vec2 a, Vec2 b, const Color& color, double width);  // hard edges
  // Closed when its first and last points coincide.
  void stroke(std::span<const Vec2> points, const Color& color, double width);
  void segment(Vec2 a, Vec2 b, const Color& color, double width);
  // `count` is a number of points; angles run clockwise on the screen.
  void arc(Vec2 centre, double radius, double from, double to, int count, const Color& color,
           double width);
  // As many sides as the radius has px, unless told otherwise.
  void disc(Vec2 centre, double radius, const Color& color, int sides = 0);

  // Hands everything over as one triangle list and is empty afterwards. Texture coordinates count
  // only when every vertex came with one.
  void draw(Canvas& canvas, const TextureRef& texture = nullptr);

  const Triangles& triangles() const { return triangles_; }
  bool empty() const { return triangles_.empty(); }

 private:
  uint32_t add(Vec2 point, const Color& color);

  double pixel_;
  Triangles triangles_;
  size_t uv_count_ = 0;
};

}  // namespace kelbrin
