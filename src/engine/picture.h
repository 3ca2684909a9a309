// Controls that show pictures, colours, or whatever a function draws.
#pragma once

#include "engine/control.h"

namespace kelbrin {

// How a picture fills its control.
enum class PictureFit : uint8_t {
  KEEP,      // whole, keeping its proportions, in the middle
  KEEP_TOP,  // the same at the top
  COVER,     // fills the control, what reaches beyond is cut off
  STRETCH,
};

class Picture : public Control {
 public:
  explicit Picture(TextureRef texture = nullptr, double least_side = 0);
  std::string_view kind() const override { return "Picture"; }

  const TextureRef& texture() const { return texture_; }
  Picture* texture(TextureRef texture);
  PictureFit picture_fit() const { return fit_; }
  Picture* picture_fit(PictureFit fit);
  // Where the whole picture is drawn.
  Rect drawn_rect() const;

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  TextureRef texture_;
  PictureFit fit_ = PictureFit::KEEP;
};

class ColorRect : public Control {
 public:
  explicit ColorRect(const Color& color) : color_(color) { pointer(Pointer::IGNORE); }
  std::string_view kind() const override { return "ColorRect"; }
  const Color& color() const { return color_; }
  ColorRect* color(const Color& color);

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  Color color_;
};

// A picture whose corners keep their size.
class NinePatch : public Control {
 public:
  NinePatch(TextureRef texture, const Edges& corners, bool middle = true);
  std::string_view kind() const override { return "NinePatch"; }

 protected:
  void on_draw(Canvas& canvas) override;

 private:
  TextureRef texture_;
  Edges corners_;
  bool middle_;
};

// Drawn by a function, on request and when its size changes.
class Drawing : public Control {
 public:
  using Draw = std::function<void(Canvas& canvas, Vec2 size)>;
  explicit Drawing(Draw draw) : draw_(std::move(draw)) { pointer(Pointer::IGNORE); }
  std::string_view kind() const override { return "Drawing"; }

 protected:
  void on_draw(Canvas& canvas) override { draw_(canvas, size()); }

 private:
  Draw draw_;
};

}  // namespace kelbrin
